#include "engine/reports/OscServices.h"
#include "engine/reports/Payload.h"
#include "engine/terminal/Terminal.h"

namespace cobaltine {

namespace {

using DefaultColors = TerminalDelegate::DefaultColors;

enum DynamicColor { foreground, background, cursor };

void answer(Terminal& terminal, std::int64_t code, const Color& color) {
    terminal.sendOsc(std::to_string(code) + ";" + color.formatted());
}

void changePalette(Terminal& terminal, std::int64_t index, const Color& color, bool isProgramsOwn) {
    terminal.colors.palette[static_cast<std::size_t>(index)] = color;
    terminal.colors.changed[static_cast<std::size_t>(index)] = isProgramsOwn;
    if (terminal.delegate()) terminal.delegate()->colorChanged(terminal, static_cast<int>(index));
}

/// Remembers the host's colour, so that it can come back.
void setDefaultColor(Terminal& terminal, DynamicColor which, const Color& current, const Color& color) {
    auto& override =
        which == foreground ? terminal.colors.foregroundOverride : terminal.colors.backgroundOverride;
    const bool isProgramsOwn = override && override->program == current;
    override = {.host = isProgramsOwn ? override->host : current, .program = color};

    // The delegate hears of it twice: the terminal keeps silent when it is just being told of another change.
    terminal.colors.isProgramsTurn = true;
    if (which == foreground) {
        terminal.setForegroundColor(color);
        if (terminal.delegate()) terminal.delegate()->setForegroundColor(terminal, color);
    } else {
        terminal.setBackgroundColor(color);
        if (terminal.delegate()) terminal.delegate()->setBackgroundColor(terminal, color);
    }
    terminal.colors.isProgramsTurn = false;
}

DefaultColors currentColors(Terminal& terminal) {
    return terminal.delegate() ? terminal.delegate()->getColors(terminal)
                               : DefaultColors{terminal.colors.foreground, terminal.colors.background};
}

/// Without a colour of its own, a caret looks like text.
Color shownColor(Terminal& terminal, DynamicColor which) {
    const DefaultColors current = currentColors(terminal);
    if (which != cursor) return which == background ? current.background : current.foreground;
    const Color& text = terminal.modes.reverseColors ? current.background : current.foreground;
    return terminal.colors.cursor.value_or(terminal.colors.hostCursor.value_or(text));
}

void changeOrQuery(Terminal& terminal, DynamicColor which, std::string_view item) {
    const Color shown = shownColor(terminal, which);
    if (item.starts_with('?')) return answer(terminal, 10 + which, shown);
    const std::optional<Color> color = Color::parseLenient(item);
    if (!color) return;
    if (which == cursor) return terminal.setCursorColor(color);
    setDefaultColor(terminal, which, shown, *color);
}

} // namespace

void oscChangeOrQueryColorIndex(Terminal& terminal, Bytes payload) {
    std::optional<std::string_view> rest = textOf(payload);
    while (rest) {
        const auto index = naturalNumber(takeField(rest, ';'));
        if (!index || *index > 255 || !rest) return;
        if (rest->starts_with('?')) {
            terminal.sendOsc("4;" + std::to_string(*index) + ";" +
                             terminal.colors.palette[static_cast<std::size_t>(*index)].formatted());
            rest->remove_prefix(rest->starts_with("?;") ? 2 : 1);
        } else if (const auto color = Color::parseLenient(takeField(rest, ';'))) {
            changePalette(terminal, *index, *color, true);
        }
    }
}

void oscSetColors(Terminal& terminal, Bytes payload, int startAt) {
    std::optional<std::string_view> rest = textOf(payload);
    for (int which = startAt; rest && which <= cursor;) {
        const std::string_view item = takeField(rest, ';');
        if (!item.empty()) changeOrQuery(terminal, static_cast<DynamicColor>(which++), item);
    }
}

void resetDynamicColor(Terminal& terminal, bool isForeground) {
    TerminalColors& colors = terminal.colors;
    const auto override =
        std::exchange(isForeground ? colors.foregroundOverride : colors.backgroundOverride, {});
    if (!override || override->program != (isForeground ? colors.foreground : colors.background)) return;
    colors.isProgramsTurn = true;
    if (isForeground) {
        terminal.setForegroundColor(override->host);
    } else {
        terminal.setBackgroundColor(override->host);
    }
    colors.isProgramsTurn = false;
}

void oscResetColor(Terminal& terminal, Bytes payload) {
    if (payload.empty()) return resetAllColors(terminal);
    std::optional<std::string_view> rest = textOf(payload);
    if (!isAscii(*rest)) return;
    while (rest)
        if (const auto index = wholeNumber(takeField(rest, ';'))) resetColor(terminal, *index);
}

void resetColor(Terminal& terminal, std::int64_t index) {
    const std::vector<Color>& defaults = terminal.colors.defaults;
    if (index < 0 || index >= std::ssize(defaults)) return;
    changePalette(terminal, index, defaults[static_cast<std::size_t>(index)], false);
}

void resetAllColors(Terminal& terminal) {
    terminal.colors.palette = terminal.colors.defaults;
    terminal.colors.changed.reset();
    if (terminal.delegate()) terminal.delegate()->colorChanged(terminal, {});
}

void reportColorScheme(Terminal& terminal) {
    terminal.sendCsi(terminal.colors.scheme == TerminalColorScheme::dark ? "?997;1n" : "?997;2n");
}

void notifyColorScheme(Terminal& terminal) {
    if (terminal.modes.colorSchemeUpdates) reportColorScheme(terminal);
}

void updateColorScheme(Terminal& terminal, TerminalColorScheme scheme, bool notify) {
    terminal.colors.scheme = scheme;
    if (notify) notifyColorScheme(terminal);
}

} // namespace cobaltine
