#pragma once

#include "engine/interaction/PointerHost.h"

#include <cstdint>

namespace cobaltine {

/// Tells when the user has selected something. What programs, searches and hosts select doesn't count.
class SelectionGesture {
  public:
    explicit SelectionGesture(PointerHost& host) : host_(host) {}

    /// The caller holds the terminal's lock.
    void begin();
    /// Says nothing when the gesture changed nothing.
    void end();

  private:
    PointerHost& host_;
    std::uint64_t revision_ = 0; ///< of the selection, when the gesture began
};

} // namespace cobaltine
