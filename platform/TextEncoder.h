#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

struct UConverter;

namespace platform {

/// Writes text in one of the encodings that ICU knows.
class TextEncoder {
  public:
    /// None for an encoding that nobody knows.
    static std::optional<TextEncoder> open(std::string_view encoding);

    /// None when the encoding lacks one of the characters.
    std::optional<std::string> encode(std::string_view utf8);

  private:
    struct Close {
        void operator()(UConverter* converter) const;
    };
    explicit TextEncoder(UConverter* converter) : converter_(converter) {}

    std::unique_ptr<UConverter, Close> converter_;
};

} // namespace platform
