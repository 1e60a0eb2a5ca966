#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Terminal.h"
#include "platform/Text.h"

namespace cobaltine {

namespace {

constexpr std::size_t maximumDepth = 16;

KittyKeyboardFlags knownFlags(std::int64_t value) {
    return KittyKeyboardFlags::fromRaw(static_cast<std::uint8_t>(value & 0x1F));
}

void push(KeyboardModes& modes, KittyKeyboardFlags flags) {
    if (modes.stack.size() == maximumDepth) modes.stack.erase(modes.stack.begin());
    modes.stack.push_back(std::exchange(modes.flags, flags));
}

/// More than there is leaves nothing.
void pop(KeyboardModes& modes, std::size_t count) {
    if (count > modes.stack.size()) {
        modes = {};
        return;
    }
    modes.flags = modes.stack[modes.stack.size() - count];
    modes.stack.resize(modes.stack.size() - count);
}

void change(KittyKeyboardFlags& flags, KittyKeyboardFlags by, std::int64_t how) {
    switch (how) {
    case 1: flags = by; break;
    case 2: flags.insert(by); break;
    case 3: flags.remove(by); break;
    default: break;
    }
}

} // namespace

void cmdCsiU(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    if (collect.empty()) return cmdRestoreCursor(terminal, parameters, collect);
    if (collect.size() != 1) return;

    KeyboardModes& modes =
        terminal.isCurrentBufferAlternate() ? terminal.altKeyboard : terminal.normalKeyboard;
    const std::int64_t first = parameters.empty() ? 0 : parameters[0];
    switch (collect[0]) {
    case '>': push(modes, knownFlags(first)); break;
    case '<': pop(modes, static_cast<std::size_t>(std::max<std::int64_t>(first, 1))); break;
    case '=': change(modes.flags, knownFlags(first), parameters.size() > 1 ? parameters[1] : 1); break;
    case '?': terminal.sendCsi(platform::formatted("?%du", modes.flags.raw())); break;
    default: break;
    }
}

} // namespace cobaltine
