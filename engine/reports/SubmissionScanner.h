#pragma once

#include "engine/model/Bytes.h"

#include <cstdint>
#include <string>

namespace cobaltine {

/// Watches what the user sends for the keys that submit a command line.
class SubmissionScanner {
  public:
    /// Whether the bytes submit one. A key sequence may come in pieces.
    bool scan(Bytes bytes);
    void reset() { *this = {}; }

  private:
    enum class State : std::uint8_t { ground, escape, csi, ss3 };

    bool take(std::uint8_t byte);
    bool takeOfCsi(std::uint8_t byte);
    bool submits(std::uint8_t final);

    State state_ = State::ground;
    bool isInPaste_ = false;
    std::string parameters_; ///< of a control sequence, as far as they matter
};

} // namespace cobaltine
