#pragma once

#include "engine/model/Bytes.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

namespace cobaltine {

/// What an OSC string asks for.
struct OscCommand {
    std::int64_t code;
    Bytes payload;
    std::uint8_t terminator; ///< BEL, ESC or the 8-bit ST, for an answer in the same manner
};

/// The bytes of a string that a program sends, kept up to a limit.
///
/// A cleared string keeps its memory for the next one, unless that was uncommonly long.
class ControlString {
  public:
    void clear();
    void append(Bytes bytes, std::size_t limit);

    Bytes bytes() const { return bytes_; }
    /// With what was not kept.
    std::size_t length() const { return length_; }

  private:
    std::vector<std::uint8_t> bytes_;
    std::size_t length_ = 0;
};

/// Collects one application program command at a time. It has no 8-bit end: 0x9C is data.
class ApcString {
  public:
    void clear() { string_.clear(); }

    /// Takes text up to the next C0 control and returns where that stands.
    std::size_t collect(Bytes bytes, std::size_t from);

    /// Nothing when the string is empty or was too long.
    std::optional<Bytes> command() const;

  private:
    ControlString string_;
};

/// Collects one operating system command at a time.
///
/// Its text is UTF-8, whose characters may hold the byte 0x9C, which is also the 8-bit end of a string: it
/// ends the string only where no character is under way. The codes 7501 and 7577 have low limits and strict
/// ends, so that stray output is not taken for one of them.
class OscString {
  public:
    explicit OscString(std::int64_t maximumBytes);

    void begin(bool byC1);
    void clear() { string_.clear(); }

    struct Run {
        std::size_t end;
        bool isTerminated; ///< by the 0x9C that stands at `end`
    };
    /// Takes text up to the next C0 control or the 8-bit end.
    Run collect(Bytes bytes, std::size_t from);

    /// A C0 control in the middle: the strict codes take it as text, the others drop it.
    bool takeControl(std::uint8_t byte);

    /// Whether an ESC ends the string only together with a following backslash.
    bool needsWholeTerminator() const;

    /// Nothing when the string is malformed, was too long or has an end that its code doesn't accept.
    std::optional<OscCommand> command(std::uint8_t terminator) const;

    std::int64_t maximumBytes() const { return static_cast<std::int64_t>(maximumBytes_); }

  private:
    enum class Kind { ordinary, programStatus, forObservers };

    Kind kind() const;
    std::size_t limit() const;
    bool isTooLong() const { return string_.length() > limit(); }
    bool isSkipped() const { return kind() == Kind::ordinary && string_.length() > maximumBytes_; }
    bool endsInsideCharacter() const;
    void append(Bytes bytes);

    std::size_t maximumBytes_;
    ControlString string_;
    std::uint32_t lastBytes_ = 0; ///< the newest lowest
    bool beganWithC1_ = false;
    bool hasDroppedControls_ = false;
};

} // namespace cobaltine
