#pragma once

#include "engine/model/Locked.h"

#include <any>
#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace cobaltine {

/// A short code that cells carry in place of a payload, such as the address of a link. 0 is no payload.
///
/// Equal payloads get codes of their own: whoever took a code releases it, and nobody else's goes with it.
struct TinyAtom {
    class State;

    std::uint16_t code = 0;

    /// A new code for the value, or none when the table is full.
    static std::optional<TinyAtom> lookup(std::any value);
    static void release(std::uint16_t code);
    void release() const { release(code); }

    /// The payload; without a value when there is none.
    std::any target() const;

    /// The one table of the process, for callers that do several things with it at once.
    static Locked<State>& state();

    bool operator==(const TinyAtom&) const = default;
};

class TinyAtom::State {
  public:
    std::optional<TinyAtom> intern(std::any value);
    std::optional<TinyAtom> internString(std::string value) { return intern(std::any(std::move(value))); }
    /// Codes that are free already don't matter.
    void release(std::span<const std::uint16_t> codes);
    std::any target(std::uint16_t of) const;

  private:
    static constexpr std::size_t highestCode = 0xFFFE;
    static constexpr std::size_t mostTextBytes = 32 << 20; ///< ordinary addresses run out of codes first

    std::vector<std::any> map_ = std::vector<std::any>(1); ///< by code; nothing stands at 0
    std::deque<std::uint16_t> free_;                       ///< in the order in which they were released
    std::size_t textBytes_ = 0;
};

} // namespace cobaltine
