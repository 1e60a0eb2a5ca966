/*
 * Applies SGR sequences to the pen and turns the pen's attribute into the style ID that cells
 * carry. cmdCsiM handles the two commonest forms directly and sends the rest through
 * AttributeChange, which walks the parameters and edits the pen in place. Afterwards
 * applyPenAttribute interns the result in the arena, with nearby colours as a fallback when the
 * arena is full. The ready-made cells for erasing depend on the background alone and are renewed
 * when it changes.
 */
#include "engine/model/CommonColors.h"
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Dispatch.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

using AttributeColor = Attribute::Color;

// Larger values are capped, since the bare cast would wrap around and turn 256 into 0.
std::uint8_t component(std::int64_t value) {
    return static_cast<std::uint8_t>(std::min<std::int64_t>(value, 255));
}

AttributeColor paletteColor(std::int64_t index) {
    return AttributeColor::ansi256(component(index));
}

// The caller must have checked that three values follow the pointer.
AttributeColor directColor(const std::int64_t* rgb) {
    return AttributeColor::trueColor(component(rgb[0]), component(rgb[1]), component(rgb[2]));
}

/// Walks through the parameters of one SGR sequence.
///
/// It changes the pen in place: a copy would read in one piece what was just written in parts, and wait until
/// that has left the processor's store buffer.
class AttributeChange {
  public:
    AttributeChange(Terminal& terminal, const CsiParameters& parameters)
        : terminal_(terminal), parameters_(parameters), attribute_(terminal.pen.attribute) {}

    // The index moves on before the code is applied, so that codes with arguments can take them by
    // advancing next_ further.
    void apply() {
        while (next_ < parameters_.size()) applyCode(next_++);
    }

  private:
    void applyCode(std::size_t at) {
        const std::int64_t code = parameters_[at];
        switch (code) {
        case 0: attribute_ = {}; break;
        case 1: attribute_.style.insert(CharacterStyle::bold); break;
        case 2: attribute_.style.insert(CharacterStyle::dim); break;
        case 3: attribute_.style.insert(CharacterStyle::italic); break;
        case 4: setUnderline(takeUnderlineStyle(at)); break;
        case 5: attribute_.style.insert(CharacterStyle::blink); break;
        case 7: attribute_.style.insert(CharacterStyle::inverse); break;
        case 8: attribute_.style.insert(CharacterStyle::invisible); break;
        case 9: attribute_.style.insert(CharacterStyle::crossedOut); break;
        case 21: setUnderline(UnderlineStyle::doubled); break;
        // One code ends both bold and dim; there is no separate one here for either.
        case 22: attribute_.style.remove({CharacterStyle::bold, CharacterStyle::dim}); break;
        case 23: attribute_.style.remove(CharacterStyle::italic); break;
        case 24: setUnderline(UnderlineStyle::none); break;
        case 25: attribute_.style.remove(CharacterStyle::blink); break;
        case 27: attribute_.style.remove(CharacterStyle::inverse); break;
        case 28: attribute_.style.remove(CharacterStyle::invisible); break;
        case 29: attribute_.style.remove(CharacterStyle::crossedOut); break;
        case 38:
        case 48:
        case 58:
            // A colour that cannot be read leaves the pen's colour as it was.
            if (const auto color = takeColor(at)) setColor(code, *color);
            break;
        case 39: setForeground({}); break;
        case 49: setBackground({}); break;
        case 59: attribute_.underlineColor.reset(); break;
        default: applyPaletteCode(code);
        }
    }

    void applyPaletteCode(std::int64_t code) {
        // The plain ranges reach palette entries 0 to 7 and the bright ones 8 to 15: code 31 gives
        // 1, 91 gives 91 - 82 = 9, and 107 gives 107 - 92 = 15.
        if (code >= 30 && code <= 37) return setForeground(paletteColor(code - 30));
        if (code >= 40 && code <= 47) return setBackground(paletteColor(code - 40));
        if (code >= 90 && code <= 97) return setForeground(paletteColor(code - 82));
        if (code >= 100 && code <= 107) return setBackground(paletteColor(code - 92));
        logUnknown(terminal_, code, parameters_);
    }

    // Building the message needs strings, so it is kept out of line and away from the path of
    // known codes.
    [[gnu::noinline, gnu::cold]] static void logUnknown(const Terminal& terminal, std::int64_t code,
                                                        const CsiParameters& parameters) {
        terminal.logInfo("Unknown SGR attribute: " + std::to_string(code) + " " + parameterList(parameters));
    }

    void setColor(std::int64_t code, AttributeColor color) {
        if (code == 38) return setForeground(color);
        if (code == 48) return setBackground(color);
        attribute_.underlineColor = color;
    }

    void setForeground(AttributeColor color) { attribute_.fg = color; }
    void setBackground(AttributeColor color) { attribute_.bg = color; }
    // The style flag and the kind of underline must change together, or one would contradict the
    // other.
    void setUnderline(UnderlineStyle style) {
        attribute_.style.set(CharacterStyle::underline, style != UnderlineStyle::none);
        attribute_.underlineStyle = style;
    }

    /// After "4": a style only behind a colon.
    UnderlineStyle takeUnderlineStyle(std::size_t at) {
        // "4:3" takes the 3 as the underline's style, while in "4;3" the 3 stays in place and is
        // read next as italic.
        if (!parameters_.hasSubparameter(at) || next_ >= parameters_.size()) return UnderlineStyle::single;
        const std::int64_t style = parameters_[next_++];
        // The check keeps numbers above 5 from being cast to the enum; they become a plain
        // underline.
        return style <= 5 ? static_cast<UnderlineStyle>(style) : UnderlineStyle::single;
    }

    /// After "38", "48" or "58": what belongs to the colour is used up, whether it makes sense or not.
    std::optional<AttributeColor> takeColor(std::size_t at) {
        if (next_ >= parameters_.size()) return std::nullopt;
        return parameters_.hasSubparameter(at) ? takeColonColor() : takeSemicolonColor();
    }

    std::optional<AttributeColor> takeColonColor() {
        const std::int64_t* first = parameters_.begin() + next_;
        // Follows the colons to the end of the group. For "38:5:196" next_ is 1 and last stops at
        // 2, so count is 2 and the walk goes on at 3. The whole group is skipped even if no colour
        // comes of it.
        std::size_t last = next_;
        while (last + 1 < parameters_.size() && parameters_.hasSubparameter(last)) ++last;
        const std::size_t count = last - next_ + 1;
        next_ = last + 1;
        if (first[0] == 5 && count >= 2) return paletteColor(first[1]);
        if (first[0] == 2 && count >= 5) return directColor(first + 2); // the colour space comes before
        // Without a colour space the components follow at once: "2:10:20:30" has four values,
        // "2:0:10:20:30" has five and its components start one place later.
        if (first[0] == 2 && count == 4) return directColor(first + 1);
        return std::nullopt;
    }

    // Semicolons do not show where the colour ends, so the kind decides how many values are taken:
    // one for 5, three for 2.
    std::optional<AttributeColor> takeSemicolonColor() {
        const std::int64_t kind = parameters_[next_++];
        const std::size_t left = parameters_.size() - next_;
        const std::size_t needed = kind == 5 ? 1 : 3;
        // Checked before the pointer is formed, so that neither colour function reads past the
        // last parameter.
        if ((kind != 5 && kind != 2) || left < needed) return std::nullopt;
        const std::int64_t* values = parameters_.begin() + next_;
        next_ += needed;
        return kind == 5 ? paletteColor(values[0]) : directColor(values);
    }

    const Terminal& terminal_;
    const CsiParameters& parameters_;
    std::size_t next_ = 0;
    // Refers to the pen itself, so changes show there at once, but the style ID is stale until
    // applyPenAttribute has run.
    Attribute& attribute_;
};

/// "38;5;n" alone. Pictures send it with every cell, and are drawn a seventh faster without the walk.
bool isPaletteForeground(const CsiParameters& parameters) {
    return parameters.size() == 3 && parameters[0] == 38 && parameters[1] == 5 &&
           !parameters.hasSubparameter(0);
}

/// "0" alone, or nothing: it stands behind each coloured word.
bool isReset(const CsiParameters& parameters) {
    return parameters.size() == 1 && parameters[0] == 0;
}

/// Apart, so that the changes above need no stack frame.
[[gnu::noinline]] void changeAttribute(Terminal& terminal, const CsiParameters& parameters) {
    AttributeChange(terminal, parameters).apply();
    // Interning waits until all codes are applied, so the intermediate combinations take no room
    // in the arena.
    terminal.applyPenAttribute();
}

} // namespace

void cmdCsiM(Terminal& terminal, const CsiParameters& parameters, std::string_view collect) {
    // With a private marker or intermediate characters the sequence is not an SGR, and the pen
    // must stay as it is.
    if (!collect.empty()) return;
    Pen& pen = terminal.pen;
    if (isPaletteForeground(parameters)) {
        pen.attribute.fg = paletteColor(parameters[2]);
        return terminal.applyPenAttribute();
    }
    if (!isReset(parameters)) return changeAttribute(terminal, parameters);
    pen.attribute = {};
    // ID 0 stands for the default attribute, so a reset needs no lookup in the arena.
    pen.styleID = 0;
    // The erase cells hold nothing but the background; if that is already the default one, they
    // are still right.
    if (pen.eraseAttribute.bg != AttributeColor{}) terminal.applyPenAttribute();
}

void Terminal::setCurrentAttribute(const Attribute& attribute) {
    pen.attribute = attribute;
    applyPenAttribute();
}

// Must follow a change to pen.attribute, because printing and erasing rely on the style ID and
// erase cells derived here.
void Terminal::applyPenAttribute() {
    const std::optional<std::uint16_t> id = arena_->internAttribute(pen.attribute);
    if (!id) return applyPenInFullArena();
    pen.styleID = *id;
    // Changes of style or foreground leave the erase cells valid, so the common case stops after
    // one lookup.
    if (pen.attribute.bg != pen.eraseAttribute.bg) renewEraseCells();
}

/// Where no room can be made, text gets nearly the colours that it asked for, and at worst the default ones.
void Terminal::applyPenInFullArena() {
    std::optional<std::uint16_t> id = internStyle(pen.attribute);
    if (!id) id = arena_->internAttribute(inCommonColors(pen.attribute));
    // Nothing could be interned, so the attribute itself goes back to the default to agree with ID
    // 0 below.
    if (!id) pen.attribute = {};
    pen.styleID = id.value_or(0);
    renewEraseCells();
}

void Terminal::renewEraseCells() {
    // Starting from an empty attribute keeps underline, inverse and the like out of erased cells.
    pen.eraseAttribute = {};
    pen.eraseAttribute.bg = pen.attribute.bg;
    std::optional<std::uint16_t> eraseID = arena_->internAttribute(pen.eraseAttribute);
    if (!eraseID) eraseID = arena_->internAttribute(inCommonColors(pen.eraseAttribute));
    // If even the common colours find no room, erased cells use ID 0, the default look.
    pen.eraseBlank = PackedCell::decorated({.attribute = eraseID.value_or(0)});
    // Derived from the blank cell, so both share one attribute and differ in holding a space or no
    // text.
    pen.eraseSpace = pen.eraseBlank.withText(PackedCell::Kind::scalar, ' ', WidthState::narrow);
}

} // namespace cobaltine
