/*
 * Decides whether a scalar belongs to the character before the cursor, and if so rewrites that
 * character's cell. joinScalar first judges by the last scalar and the new one, and only in
 * doubtful cases runs a breaker over the whole text of the cell. The joined text can change the
 * width of the cell, which also moves the cursor. The table of ordinary scalars and
 * mayContinueCharacter are cheaper tests for text that needs none of this.
 */
#include "engine/terminal/GraphemeJoining.h"

#include "engine/model/GraphemeBreaker.h"
#include "engine/terminal/Printing.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <array>

namespace cobaltine {

namespace {

using UnicodeUtil::ConjunctClass;
using UnicodeUtil::GraphemeProperties;
using UnicodeUtil::graphemeProperties;
using UnicodeUtil::isRegionalIndicator;

constexpr char32_t zeroWidthJoiner = 0x200D;
constexpr char32_t textSelector = 0xFE0E;
constexpr char32_t emojiSelector = 0xFE0F;

bool isEmojiModifier(char32_t scalar) {
    return scalar >= 0x1F3FB && scalar <= 0x1F3FF;
}

// joinIfOneCharacter is only a provisional yes: joinScalar still has to ask isOneCharacter.
enum class Decision { separate, join, joinIfOneCharacter };

/// Judges by two scalars alone. Where that is not enough, the whole character has to be looked at.
Decision decide(char32_t previous, char32_t next, int columns) {
    const auto oneCharacterIf = [](bool condition) {
        return condition ? Decision::joinIfOneCharacter : Decision::separate;
    };
    const auto joinIf = [](bool condition) { return condition ? Decision::join : Decision::separate; };
    const GraphemeProperties before = graphemeProperties(previous);
    const GraphemeProperties after = graphemeProperties(next);

    // Unicode counts these modifiers as extending marks, so they have to be handled before the
    // marks below. U+1F3FD joins the thumb U+1F44D but not the letter a, which would otherwise
    // take it.
    if (isEmojiModifier(next))
        return joinIf(UnicodeUtil::tableContains(previous, UnicodeUtil::emojiModifierBases));
    if (before.isControl() || after.isControl()) return Decision::separate;
    if (after.isExtend() || after.isSpacingMark() || before.isPrepend()) return Decision::join;
    if (after.isHangul()) return joinIf(after.continuesSyllable(before));
    // What stands before the joiner matters here, and two scalars don't show it.
    if (previous == zeroWidthJoiner) return Decision::joinIfOneCharacter;
    // Flags are pairs: a second indicator joins the first, but a third must start a new cell,
    // which only the whole text can tell.
    if (isRegionalIndicator(next)) return oneCharacterIf(isRegionalIndicator(previous));
    if (after.conjunct() == ConjunctClass::consonant)
        return oneCharacterIf(before.conjunct() == ConjunctClass::linker ||
                              before.conjunct() == ConjunctClass::extend);
    return oneCharacterIf(columns == 0);
}

/// The text of a cell and one scalar more, without the heap.
class Scalars {
  public:
    // The cell's text may have at most maximumClusterLength scalars; the array has one place more
    // for the added one. The result can therefore be too long for a cell, which joinScalar checks.
    Scalars(std::u32string_view cell, char32_t added) : size_(cell.size() + 1) {
        std::ranges::copy(cell, scalars_.begin());
        scalars_[cell.size()] = added;
    }
    std::u32string_view all() const { return {scalars_.data(), size_}; }
    std::u32string_view before() const { return all().substr(0, size_ - 1); }

  private:
    std::array<char32_t, CellArena::maximumClusterLength + 1> scalars_;
    std::size_t size_;
};

std::int64_t countCharacters(std::u32string_view scalars) {
    // The breaker carries state from one scalar to the next, so each count starts with a new one.
    // Two regional indicators count as 1, three as 2.
    GraphemeBreaker breaker;
    return std::ranges::count_if(scalars, [&](char32_t scalar) { return breaker.breaksBefore(scalar); });
}

/// A consonant after another one, with a linker among the marks between them.
bool endsConjunct(std::u32string_view before) {
    bool isLinked = false;
    // Goes backwards from the end. For U+0915 U+094D, the linker sets isLinked and the consonant
    // before it then gives true; without a linker the same consonant gives false.
    for (; !before.empty(); before.remove_suffix(1)) {
        const ConjunctClass type = graphemeProperties(before.back()).conjunct();
        if (type == ConjunctClass::linker) {
            isLinked = true;
        } else if (type != ConjunctClass::extend) {
            return isLinked && type == ConjunctClass::consonant;
        }
    }
    return false;
}

/// Whether a cell's text and one more scalar are one character to a reader.
bool isOneCharacter(const Scalars& scalars) {
    if (countCharacters(scalars.all()) == 1) return true;
    const ConjunctClass type = graphemeProperties(scalars.all().back()).conjunct();
    if (type == ConjunctClass::consonant) return endsConjunct(scalars.before());
    // A cell can already count as several characters, because endsConjunct let a consonant in. A
    // further mark must not be refused for that.
    return type != ConjunctClass::none && countCharacters(scalars.before()) > 1;
}

/// Changes the character that stands before the cursor.
class CharacterBeforeCursor {
  public:
    // With a wrap pending the cursor still stands on the last character, otherwise one column
    // after it. Spacer tails are stepped over: with a wide character in columns 4 and 5 and the
    // cursor in 6, column_ goes from 5 to 4. At the start of a line it is -1, and exists() must be
    // asked before the cell is read.
    explicit CharacterBeforeCursor(Terminal& terminal)
        : terminal_(terminal),
          buffer_(terminal.buffer()),
          line_(buffer_.cursorLine()),
          column_(buffer_.pendingWrap() ? buffer_.x() : buffer_.x() - 1) {
        while (column_ > 0 && line_[column_].isSpacerTail()) --column_;
    }

    /// Text never joins the line above.
    bool exists() const { return column_ >= 0 && cell().hasCharacter() && !cell().isSpacerTail(); }
    char32_t lastScalar() const { return line_.arena()->lastScalar(cell()); }
    Scalars scalarsWith(char32_t added) const {
        const char32_t single = line_.arena()->leadingScalar(cell());
        const std::u32string_view cluster = line_.arena()->clusterScalars(cell());
        // A cell with a single scalar has no cluster, so the view points to the local variable;
        // Scalars copies it before that goes away.
        return {cluster.empty() ? std::u32string_view(&single, 1) : cluster, added};
    }
    bool isWide() const { return cell().isWide(); }

    void setText(std::u32string_view scalars) { store(withText(scalars, cell().widthState())); }

    void narrow(std::u32string_view scalars) {
        const bool wasWide = isWide();
        store(withText(scalars, WidthState::narrow));
        if (!wasWide) return;
        if (column_ + 1 < buffer_.cols()) {
            PackedCell& tail = *line_.edit({column_ + 1, column_ + 2});
            tail = tail.withoutText();
        }
        // The cursor follows the freed column. After a wide character in 4 and 5 it goes from 6 to
        // 5; with a wrap pending it already stands on the freed column, and only the wrap is
        // dropped.
        if (buffer_.pendingWrap()) {
            buffer_.setPendingWrap(false);
        } else {
            buffer_.setX(buffer_.x() - 1);
        }
    }

    void widen(std::u32string_view scalars) {
        const PackedCell wide = withText(scalars, WidthState::wide);
        const std::int64_t edge = buffer_.marginMode ? buffer_.marginRight() : buffer_.cols() - 1;
        if (column_ < edge) {
            // The narrow character already had one column, so only one more is inserted.
            if (buffer_.insertMode) shiftForInsertion(buffer_, 1, wide);
            // The new tail covers column_ + 1; a wide character that began there would leave its
            // own tail behind.
            line_.clearWidePair(column_ + 2);
            PackedCell* cells = line_.edit({column_, column_ + 2});
            cells[0] = wide;
            cells[1] = wide.spacerTail();
            // With the edge at 79, widening in column 78 leaves the cursor at 79 with a wrap
            // pending; in column 77 it goes to 79 without one.
            buffer_.setX(std::min(edge, column_ + 2));
            buffer_.setPendingWrap(column_ + 1 == edge);
        } else if (column_ == edge && buffer_.wraparound) {
            // There is no room for the second half at the edge, so the cell is emptied and the
            // wide character printed anew.
            store(cell().withoutText());
            buffer_.setX(column_);
            printCell(terminal_, wide);
        } else {
            setText(scalars);
        }
    }

  private:
    PackedCell cell() const { return line_[column_]; }
    void store(PackedCell cell) { *line_.edit({column_, column_ + 1}) = cell; }
    PackedCell withText(std::u32string_view scalars, WidthState width) const {
        // If the arena can't take the text, the cell stays as it was.
        return line_.arena()->replacingScalars(cell(), scalars, width).value_or(cell());
    }

    Terminal& terminal_;
    Buffer& buffer_;
    BufferLine& line_;
    std::int64_t column_;
};

} // namespace

const std::array<ScalarRow, 0x20000 / 64> scalarRows = [] {
    std::array<ScalarRow, 0x20000 / 64> rows;
    for (char32_t scalar = 0; ScalarRow & row : rows) {
        // Shifting ends the loop when the bit falls out after 64 scalars, while scalar runs on
        // through all rows. U+0041 is 65, so it is bit 1 of row 1.
        for (std::uint64_t bit = 1; bit != 0; bit <<= 1, ++scalar) {
            if (!isOrdinary(graphemeProperties(scalar)) || isRegionalIndicator(scalar)) continue;
            const UnicodeUtil::WidthClass width = UnicodeUtil::widthClass(scalar);
            row.narrow |= width == UnicodeUtil::WidthClass::oneColumn ? bit : 0;
            row.wide |= width == UnicodeUtil::WidthClass::twoColumns ? bit : 0;
        }
    }
    std::fill_n(rows.begin() + 0xD800 / 64, 0x800 / 64, ScalarRow{}); // surrogates are no text
    return rows;
}();

bool mayContinueCharacter(Terminal& terminal) {
    // The flag is only read here; joinScalar uses it up.
    if (terminal.cursorStartsNewGrapheme) return false;
    const CharacterBeforeCursor character(terminal);
    return character.exists() && !isOrdinary(graphemeProperties(character.lastScalar()));
}

bool mayJoin(char32_t previous, char32_t next) {
    return decide(previous, next, UnicodeUtil::columns(UnicodeUtil::widthClass(next))) != Decision::separate;
}

bool joinScalar(Terminal& terminal, char32_t scalar, int columns) {
    // A scalar that takes columns uses up the flag and gets its own cell. One without columns
    // leaves the flag set and may still join.
    if (columns > 0 && std::exchange(terminal.cursorStartsNewGrapheme, false)) return false;
    CharacterBeforeCursor character(terminal);
    if (!character.exists()) return false;
    const char32_t previous = character.lastScalar();
    const Decision decision = decide(previous, scalar, columns);
    if (decision == Decision::separate) return false;
    const Scalars scalars = character.scalarsWith(scalar);
    if (decision == Decision::joinIfOneCharacter && !isOneCharacter(scalars)) return false;
    // A full cell takes no more: a scalar without columns is dropped by claiming that it joined,
    // any other goes to a cell of its own.
    if (scalars.all().size() > CellArena::maximumClusterLength) return columns == 0;

    const bool selectsForm = scalar == textSelector || scalar == emojiSelector;
    // A selector after a character that has no such forms is swallowed, and the cell stays
    // unchanged.
    if (selectsForm && !UnicodeUtil::tableContains(previous, UnicodeUtil::emojiVariationBases)) return true;
    // Room has to be made before the cell is written, because withText would otherwise quietly
    // keep the old text.
    if (!terminal.buffer().cellArena()->internGrapheme(scalars.all()))
        terminal.makeRoomInArena(terminal.pen.attribute);
    if (scalar == textSelector) {
        character.narrow(scalars.all());
    } else if (!character.isWide() && UnicodeUtil::isWideningPair(previous, scalar)) {
        character.widen(scalars.all());
    } else {
        character.setText(scalars.all());
    }
    return true;
}

} // namespace cobaltine
