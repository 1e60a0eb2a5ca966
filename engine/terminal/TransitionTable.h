#pragma once

#include <array>
#include <cstdint>

namespace cobaltine {

/// Where a parser stands between two bytes.
enum class ParserState : std::uint8_t {
    ground,
    escape,
    escapeIntermediate,
    csiEntry,
    csiParam,
    csiIntermediate,
    csiIgnore,
    sosPmApcString,
    oscString,
    apcString,
    dcsEntry,
    dcsParam,
    dcsIgnore,
    dcsIntermediate,
    dcsPassthrough,
    strictOscEscape, ///< behind the ESC of a string that only ESC \ may end
};

enum class ParserAction : std::uint8_t {
    ignore,
    error,
    execute,
    stringStart,
    stringPut,
    stringEnd,
    csiDispatch,
    param,
    collect,
    escDispatch,
    clear,
    dcsHook,
    dcsPut,
    dcsUnhook,
};

/// What each byte does inside a sequence or string, in the manner of DEC's VT500 series. In the ground state
/// the parser needs no table: below 0x20 are controls, and all the rest is text.
class TransitionTable {
  public:
    struct Transition {
        ParserAction action : 4;
        ParserState next : 4;
    };

    constexpr TransitionTable();

    constexpr Transition operator()(ParserState state, std::uint8_t byte) const {
        return transitions_[static_cast<std::size_t>(state)][byte];
    }

  private:
    /// Bytes in one state; a later rule holds over an earlier one.
    struct Rule {
        ParserState state;
        std::uint8_t first;
        std::uint8_t last;
        ParserAction action;
        ParserState next;
    };

    constexpr void set(const Rule& rule) {
        for (unsigned byte = rule.first; byte <= rule.last; ++byte)
            transitions_[static_cast<std::size_t>(rule.state)][byte] = {rule.action, rule.next};
    }
    /// C0 without CAN, SUB and ESC, which end whatever goes on.
    constexpr void setControls(ParserState state, ParserAction action) {
        set({state, 0x00, 0x17, action, state});
        set({state, 0x19, 0x19, action, state});
        set({state, 0x1C, 0x1F, action, state});
    }
    constexpr void setWhatStatesShare(ParserState state);

    std::array<std::array<Transition, 256>, 16> transitions_{};
};

constexpr TransitionTable::TransitionTable() {
    using enum ParserState;
    using enum ParserAction;

    for (std::uint8_t state = 1; state < transitions_.size(); ++state)
        setWhatStatesShare(static_cast<ParserState>(state));

    for (const ParserState state :
         {escape, escapeIntermediate, csiEntry, csiParam, csiIntermediate, csiIgnore})
        setControls(state, execute);
    for (const ParserState state :
         {sosPmApcString, oscString, apcString, dcsEntry, dcsParam, dcsIgnore, dcsIntermediate})
        setControls(state, ignore);
    setControls(dcsPassthrough, dcsPut);

    const Rule rules[] = {
        {escape, 0x20, 0x2F, collect, escapeIntermediate},
        {escape, 0x30, 0x7E, escDispatch, ground},
        {escape, 'P', 'P', clear, dcsEntry},
        {escape, 'X', 'X', ignore, sosPmApcString},
        {escape, '[', '[', clear, csiEntry},
        {escape, ']', ']', stringStart, oscString},
        {escape, '^', '^', ignore, sosPmApcString},
        {escape, '_', '_', stringStart, apcString},

        {escapeIntermediate, 0x20, 0x2F, collect, escapeIntermediate},
        {escapeIntermediate, 0x30, 0x7E, escDispatch, ground},

        {csiEntry, 0x20, 0x2F, collect, csiIntermediate},
        {csiEntry, '0', ';', param, csiParam},
        {csiEntry, ':', ':', error, ground},
        {csiEntry, '<', '?', collect, csiParam},
        {csiEntry, 0x40, 0x7E, csiDispatch, ground},

        {csiParam, 0x20, 0x2F, collect, csiIntermediate},
        {csiParam, '0', ';', param, csiParam},
        {csiParam, '<', '?', ignore, csiIgnore},
        {csiParam, 0x40, 0x7E, csiDispatch, ground},

        {csiIntermediate, 0x20, 0x2F, collect, csiIntermediate},
        {csiIntermediate, 0x30, 0x3F, ignore, csiIgnore},
        {csiIntermediate, 0x40, 0x7E, csiDispatch, ground},

        {csiIgnore, 0x20, 0x3F, ignore, csiIgnore},
        {csiIgnore, 0x40, 0x7E, ignore, ground},
        {csiIgnore, 0xA0, 0xFF, ignore, csiIgnore},

        {sosPmApcString, 0x20, 0x7E, ignore, sosPmApcString},

        {dcsEntry, 0x20, 0x2F, collect, dcsIntermediate},
        {dcsEntry, '0', ';', param, dcsParam},
        {dcsEntry, ':', ':', ignore, dcsIgnore},
        {dcsEntry, '<', '?', collect, dcsParam},
        {dcsEntry, 0x40, 0x7E, dcsHook, dcsPassthrough},

        {dcsParam, 0x20, 0x2F, collect, dcsIntermediate},
        {dcsParam, '0', ';', param, dcsParam},
        {dcsParam, ':', ':', ignore, dcsIgnore},
        {dcsParam, '<', '?', ignore, dcsIgnore},
        {dcsParam, 0x40, 0x7E, dcsHook, dcsPassthrough},

        {dcsIgnore, 0x20, 0x7E, ignore, dcsIgnore},
        {dcsIgnore, 0xA0, 0xFF, ignore, dcsIgnore},

        {dcsIntermediate, 0x20, 0x2F, collect, dcsIntermediate},
        {dcsIntermediate, 0x30, 0x3F, ignore, dcsIgnore},
        {dcsIntermediate, 0x40, 0x7E, dcsHook, dcsPassthrough},

        {dcsPassthrough, 0x1B, 0x1B, dcsUnhook, escape},
        {dcsPassthrough, 0x20, 0x7E, dcsPut, dcsPassthrough},
        {dcsPassthrough, 0x9C, 0x9C, dcsUnhook, ground},
        {dcsPassthrough, 0xA0, 0xFF, dcsPut, dcsPassthrough},
    };
    for (const Rule& rule : rules) set(rule);

    for (const ParserState state : {oscString, apcString}) {
        for (const std::uint8_t end : {0x07, 0x18, 0x1A}) set({state, end, end, stringEnd, ground});
        set({state, 0x1B, 0x1B, stringEnd, escape});
        set({state, 0x20, 0x7F, stringPut, state});
        set({state, 0x9C, 0x9C, stringPut, state});
        set({state, 0xA0, 0xFF, stringPut, state});
    }
    transitions_[static_cast<std::size_t>(strictOscEscape)] = transitions_[static_cast<std::size_t>(escape)];
    set({strictOscEscape, '\\', '\\', stringEnd, ground});
}

constexpr void TransitionTable::setWhatStatesShare(ParserState state) {
    using enum ParserState;
    using enum ParserAction;

    set({state, 0x18, 0x18, execute, ground});
    set({state, 0x1A, 0x1A, execute, ground});
    set({state, 0x1B, 0x1B, clear, escape});
    set({state, 0x7F, 0x7F, ignore, state});
    set({state, 0x80, 0x9A, execute, ground});
    set({state, 0x90, 0x90, clear, dcsEntry});
    set({state, 0x98, 0x98, ignore, sosPmApcString});
    set({state, 0x9B, 0x9B, clear, csiEntry});
    set({state, 0x9C, 0x9C, ignore, ground});
    set({state, 0x9D, 0x9D, stringStart, oscString});
    set({state, 0x9E, 0x9E, ignore, sosPmApcString});
    set({state, 0x9F, 0x9F, stringStart, apcString});
    set({state, 0xA0, 0xFF, error, ground});
}

inline constexpr TransitionTable transitionTable;

} // namespace cobaltine
