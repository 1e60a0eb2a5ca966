#pragma once

namespace cobaltine {

/// A raster image that stands on a line. Lines only keep it, copy it and drop it.
class TerminalImage {
  public:
    virtual ~TerminalImage() = default;
};

} // namespace cobaltine
