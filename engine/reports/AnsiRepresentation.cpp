#include "engine/model/UnicodeUtil.h"
#include "engine/reports/TerminalContentSnapshot.h"
#include "engine/terminal/GraphemeJoining.h"
#include "platform/Text.h"

#include <algorithm>
#include <utility>

namespace cobaltine {

namespace {

constexpr CharacterStyles visibleOnBlanks{CharacterStyle::inverse, CharacterStyle::underline,
                                          CharacterStyle::crossedOut};

/// What is written at once for some columns of a row.
struct TerminalExportPiece {
    /// Most pieces follow one another. But some characters take more room when they are written than they had
    /// on the screen. They come before the others, and what they touched is put right.
    enum class Placement {
        inPlace,
        beforeOthers,
        fromLastColumn,    ///< where it cannot spread; it is then pulled to its column
        fromPreviousColumn ///< the last column has no room for it, until it has become narrow
    };

    std::int64_t column = 0;
    std::int64_t width = 1;
    Attribute attribute = {};
    std::string text = {};
    bool endsInCharacter = true; ///< which the next piece must not join
    Placement placement = Placement::inPlace;
};

std::string control(std::int64_t number, char final) {
    return "\x1B[" + std::to_string(number) + final;
}

/// Nothing but a background, unless the style shows without a character.
Attribute blankAttribute(const Attribute& attribute) {
    return attribute.style.intersects(visibleOnBlanks) ? attribute : Attribute{.bg = attribute.bg};
}

bool isInvisible(const TerminalCellSnapshot& cell) {
    const Attribute attribute = blankAttribute(cell.attribute);
    return cell.isBlank() && (attribute == Attribute() || attribute == Attribute::empty);
}

std::u32string scalarsOf(std::string_view text) {
    std::u32string scalars;
    while (!text.empty()) scalars += platform::takeScalar(text);
    return scalars;
}

TerminalExportPiece::Placement placement(const TerminalCellSnapshot& cell, bool isInLastColumn) {
    using Placement = TerminalExportPiece::Placement;
    if (cell.width != 1) return Placement::inPlace;
    const std::u32string scalars = scalarsOf(cell.text);
    // Takes two columns until the selector after it makes it narrow.
    if (UnicodeUtil::widthClass(scalars[0]) == UnicodeUtil::WidthClass::twoColumns)
        return isInLastColumn ? Placement::fromPreviousColumn : Placement::beforeOthers;
    const bool isWidened = std::ranges::adjacent_find(scalars, UnicodeUtil::isWideningPair) != scalars.end();
    return isWidened ? Placement::fromLastColumn : Placement::inPlace;
}

TerminalExportPiece blankPiece(std::int64_t column, std::int64_t width, const Attribute& attribute) {
    TerminalExportPiece piece{.column = column, .width = width, .attribute = attribute};
    if (attribute.style.intersects(visibleOnBlanks)) {
        piece.text.assign(static_cast<std::size_t>(width), ' ');
    } else {
        piece.text = control(width, 'X') + control(width, 'C');
        piece.endsInCharacter = false;
    }
    return piece;
}

std::vector<TerminalExportPiece> exportPieces(const std::vector<TerminalCellSnapshot>& cells,
                                              std::int64_t columns) {
    std::vector<TerminalExportPiece> pieces;
    for (std::int64_t column = 0; column < std::ssize(cells);) {
        const TerminalCellSnapshot& cell = cells[static_cast<std::size_t>(column)];
        const std::int64_t start = column++;
        const bool isCutOff = cell.width > 1 && start + cell.width > columns;
        if (cell.width == 0 || (isInvisible(cell) && !isCutOff)) continue;
        if (!cell.isBlank() && !isCutOff) {
            pieces.push_back({.column = start,
                              .width = cell.width,
                              .attribute = cell.attribute,
                              .text = cell.text,
                              .placement = placement(cell, start > 0 && column == columns)});
            continue;
        }
        const Attribute attribute = blankAttribute(cell.attribute);
        const auto goesOn = [&](const TerminalCellSnapshot& next) {
            return next.width > 0 && next.isBlank() && blankAttribute(next.attribute) == attribute;
        };
        while (column < std::ssize(cells) && goesOn(cells[static_cast<std::size_t>(column)])) ++column;
        pieces.push_back(blankPiece(start, column - start, attribute));
    }
    return pieces;
}

/// Writes rows for a terminal whose cursor stands at the start of a line.
class AnsiWriter {
  public:
    explicit AnsiWriter(std::int64_t columns) : columns_(columns) {}

    void writeColors(const TerminalContentSnapshot& snapshot) {
        writeColor("10", snapshot.foregroundColor);
        writeColor("11", snapshot.backgroundColor);
        if (snapshot.palette.size() == 256)
            for (std::size_t i = 0; i < snapshot.palette.size(); ++i)
                writeColor("4;" + std::to_string(i), snapshot.palette[i]);
        output_ += current_.sgrSequence() + '\r';
    }

    void writeRow(const std::vector<TerminalExportPiece>& pieces) {
        using Placement = TerminalExportPiece::Placement;
        const auto isInPlace = [](const auto& piece) { return piece.placement == Placement::inPlace; };
        for (const TerminalExportPiece& piece : pieces) {
            switch (piece.placement) {
            case Placement::inPlace: break;
            case Placement::beforeOthers: writeAndClearAfter(piece); break;
            case Placement::fromLastColumn: pullFromLastColumn(piece); break;
            case Placement::fromPreviousColumn: pushToLastColumn(piece); break;
            }
        }

        bool isAtStart = std::ranges::all_of(pieces, isInPlace);
        const TerminalExportPiece* previous = nullptr;
        for (const TerminalExportPiece& piece : pieces) {
            if (!isInPlace(piece)) continue;
            if (!std::exchange(isAtStart, true)) output_ += '\r';
            const std::int64_t end = previous ? previous->column + previous->width : 0;
            if (end < piece.column) {
                output_ += control(piece.column - end, 'C');
            } else if (previous && wouldJoin(*previous, piece)) {
                output_ += control(piece.column + 1, 'G');
            }
            write(piece);
            previous = &piece;
        }
    }

    void endRow(bool nextIsWrapped) {
        switchAttribute(Attribute::empty);
        if (!nextIsWrapped) {
            output_ += "\r\n";
            return;
        }
        // A wide character finds no room in the last column. It wraps, and is erased where it comes to stand.
        output_ += control(columns_, 'G') + "\u3000\r" + control(2, 'X');
    }

    std::string finish() {
        switchAttribute(Attribute::empty);
        return std::move(output_);
    }

  private:
    void writeColor(std::string_view request, const Color& color) {
        output_ += "\x1B]" + std::string(request) + ';' + color.formatted() + '\a';
    }

    void writeAndClearAfter(const TerminalExportPiece& piece) {
        output_ += control(piece.column + 1, 'G');
        write(piece);
        switchAttribute(Attribute::empty);
        output_ += control(1, 'X');
    }

    void pullFromLastColumn(const TerminalExportPiece& piece) {
        output_ += control(columns_, 'G');
        switchAttribute(piece.attribute);
        output_ += "\x1B[?7l" + piece.text + "\x1B[?7h";
        const std::int64_t distance = columns_ - 1 - piece.column;
        if (distance == 0) return;
        switchAttribute(Attribute::empty);
        output_ += control(piece.column + 1, 'G') + control(distance, 'P');
    }

    void pushToLastColumn(const TerminalExportPiece& piece) {
        const std::string toPreviousColumn = control(columns_ - 1, 'G');
        output_ += toPreviousColumn;
        write(piece);
        switchAttribute(Attribute::empty);
        output_ += toPreviousColumn + "\x1B[@";
    }

    static bool wouldJoin(const TerminalExportPiece& previous, const TerminalExportPiece& next) {
        return previous.endsInCharacter && next.endsInCharacter &&
               mayJoin(scalarsOf(previous.text).back(), scalarsOf(next.text).front());
    }

    void write(const TerminalExportPiece& piece) {
        switchAttribute(piece.attribute);
        output_ += piece.text;
    }

    void switchAttribute(const Attribute& attribute) {
        if (attribute == current_) return;
        if (attribute.sgrParameters() != current_.sgrParameters()) output_ += attribute.sgrSequence();
        current_ = attribute;
    }

    const std::int64_t columns_;
    std::string output_;
    Attribute current_ = Attribute::empty;
};

} // namespace

std::string TerminalContentSnapshot::ansiRepresentation() const {
    AnsiWriter writer(dimensions.cols);
    writer.writeColors(*this);
    for (std::size_t i = 0; i < rows.size(); ++i) {
        if (i > 0) writer.endRow(rows[i].isWrapped);
        writer.writeRow(exportPieces(rows[i].cells, dimensions.cols));
    }
    return writer.finish();
}

} // namespace cobaltine
