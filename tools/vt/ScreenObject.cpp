/*
 * Turns a terminal's screen into a JSON object, plain text or text with escape sequences, and
 * prints it. The object is built from the top down: the screen collects its rows, a row its text,
 * marks and, on demand, its cells. Rows count from the top of the screen and are translated to
 * lines of the buffer in one place. All of this reads the live buffer, so it has to be finished
 * while the caller holds the lock; printing needs only the finished picture.
 */
#include "tools/vt/ScreenObject.h"

#include "engine/reports/LinkLookup.h"
#include "engine/reports/TextExport.h"
#include "tools/vt/Images.h"

#include <QJsonDocument>
#include <cstdio>

namespace vt {

namespace {

using namespace cobaltine;

// The type tells the kinds apart: a palette color is a number, a true color a string such as
// "#ff8000" for 255, 128, 0, and any other kind is null.
QJsonValue colorValue(Attribute::Color color) {
    switch (color.kind()) {
    case Attribute::Color::Kind::ansi256: return color.index();
    case Attribute::Color::Kind::trueColor:
        return QString::asprintf("#%02x%02x%02x", color.red(), color.green(), color.blue());
    default: return QJsonValue::Null;
    }
}

// The names come in the order of the table, not in the order in which styles were set, so equal
// styles give equal arrays.
QJsonArray styleNames(CharacterStyles style) {
    constexpr std::pair<CharacterStyle, const char*> names[] = {
        {CharacterStyle::bold, "bold"},           {CharacterStyle::underline, "underline"},
        {CharacterStyle::blink, "blink"},         {CharacterStyle::inverse, "inverse"},
        {CharacterStyle::invisible, "invisible"}, {CharacterStyle::dim, "dim"},
        {CharacterStyle::italic, "italic"},       {CharacterStyle::crossedOut, "crossedOut"},
    };
    QJsonArray set;
    for (const auto& [option, name] : names)
        if (style.contains(option)) set.append(name);
    return set;
}

// The value of the enum is the index, so the table must list the names in the enum's order and
// grow along with it. The same holds for the tables in wrapName() and marks().
const char* underlineName(UnderlineStyle style) {
    constexpr const char* names[] = {"none", "single", "double", "curly", "dotted", "dashed"};
    return names[static_cast<std::size_t>(style)];
}

QJsonObject cellObject(const BufferLine& line, std::int64_t column) {
    const PackedCell cell = line[column];
    // A cell is packed: its attribute and its text are kept in the arena of its line and have to
    // be looked up there, not in that of another line.
    const Attribute attribute = line.arena()->attribute(cell);
    return {
        {"col", static_cast<qint64>(column)},
        {"text", cell.hasCharacter() ? utf8Text(line.arena()->text(cell)) : QString("")},
        {"width", cell.columns()},
        {"fg", colorValue(attribute.fg)},
        {"bg", colorValue(attribute.bg)},
        {"style", styleNames(attribute.style)},
        {"underline", underlineName(attribute.underlineStyle)},
        {"underlineColor", attribute.underlineColor ? colorValue(*attribute.underlineColor) : QJsonValue()},
        {"protected", cell.isProtected()},
        {"link", optionalText(hyperlinkAddress(cell.payload()))}};
}

// Such cells are left out of "cells". A cell without a character still counts if it has a color or
// style of its own, is protected or carries a payload, as these would otherwise vanish from the
// output.
bool isPlainBlank(const BufferLine& line, PackedCell cell) {
    return !cell.hasCharacter() && !cell.isProtected() && cell.payload() == 0 &&
           line.arena()->attribute(cell) == Attribute();
}

const char* wrapName(BufferLine::WrapCause cause) {
    constexpr const char* names[] = {"none", "soft", "screenEdge"};
    return names[static_cast<std::size_t>(cause)];
}

QJsonArray marks(const BufferLine& line) {
    constexpr const char* names[] = {"initial", "right", "continuation", "secondary"};
    QJsonArray marks;
    for (const SemanticMark& mark : line.semanticMarks())
        marks.append(QJsonObject{{"kind", names[static_cast<std::size_t>(mark.kind)]},
                                 {"col", static_cast<qint64>(mark.column)}});
    return marks;
}

BufferLine& screenLine(Terminal& terminal, std::int64_t row) {
    Buffer& buffer = terminal.buffer();
    return buffer.lines()[buffer.yBase() + row];
}

QJsonObject rowObject(Terminal& terminal, std::int64_t row, bool withCells) {
    const BufferLine& line = screenLine(terminal, row);
    QJsonObject object{{"text", utf8Text(rowText(terminal, row))},
                       {"continues", wrapName(line.wrapCause())},
                       {"marks", marks(line)}};
    // Without cells the key is missing altogether, which differs from the empty array of a row
    // that has nothing but plain blanks.
    if (!withCells) return object;
    QJsonArray cells;
    for (std::int64_t column = 0; column < terminal.cols(); ++column)
        if (!line[column].isSpacerTail() && !isPlainBlank(line, line[column]))
            cells.append(cellObject(line, column));
    object["cells"] = cells;
    return object;
}

} // namespace

std::string rowText(Terminal& terminal, std::int64_t row) {
    const BufferLine& line = screenLine(terminal, row);
    std::string result;
    for (std::int64_t column = 0; column < terminal.cols(); ++column) {
        const PackedCell cell = line[column];
        // The tail of a wide character has no text of its own. Skipping it keeps a blank from
        // appearing after each such character, so an index into the text is not always a column.
        if (cell.isSpacerTail()) continue;
        result += cell.hasCharacter() ? line.arena()->text(cell) : " ";
    }
    // In a row of blanks only, nothing is found and npos + 1 wraps to 0, which erases the whole
    // text. Blanks that a program wrote at the end are cut like empty cells.
    result.erase(result.find_last_not_of(' ') + 1);
    return result;
}

QJsonObject screenObject(Terminal& terminal, const Conversation& conversation, bool withCells) {
    const Buffer& buffer = terminal.buffer();
    QJsonArray rows;
    // Only the rows of the screen are listed; of the lines above it the object tells no more than
    // their number, as "scrollback".
    for (std::int64_t row = 0; row < terminal.rows(); ++row) rows.append(rowObject(terminal, row, withCells));
    return {{"size", QJsonObject{{"cols", static_cast<qint64>(terminal.cols())},
                                 {"rows", static_cast<qint64>(terminal.rows())}}},
            {"alternate", terminal.isCurrentBufferAlternate()},
            {"cursor", QJsonObject{{"row", static_cast<qint64>(buffer.y())},
                                   {"col", static_cast<qint64>(buffer.x())},
                                   {"visible", !terminal.modes.cursorHidden},
                                   {"waitsToWrap", buffer.pendingWrap()}}},
            {"title", utf8Text(*terminal.titles.window)},
            {"iconTitle", utf8Text(*terminal.titles.icon)},
            {"rows", rows},
            {"scrollback", static_cast<qint64>(buffer.yBase())},
            {"replies", byteText(conversation.replies)},
            {"events", conversation.events}};
}

Picture picture(Terminal& terminal, const Conversation& conversation, const ScreenOptions& options) {
    // Images are written whatever the form is, and only if a folder was given.
    if (!options.images.empty()) writeImages(terminal, options.images);
    switch (options.form) {
    case ScreenOptions::Form::text: return getBufferAsData(terminal, BufferKind::active);
    case ScreenOptions::Form::ansi:
        return contentSnapshotLocked(terminal, region::All(), BufferKind::active).ansiRepresentation();
    // Only the object has room for the conversation and the images; the two texts return above
    // without them.
    case ScreenOptions::Form::object: break;
    }
    QJsonObject object = screenObject(terminal, conversation, options.cells);
    addImages(object, terminal);
    return object;
}

void print(const Picture& picture) {
    if (const auto* object = std::get_if<QJsonObject>(&picture)) return printObject(*object);
    const auto& text = std::get<std::string>(picture);
    // Written by its length and without a line end, so the output is the text byte for byte, even
    // with a zero byte in it.
    std::fwrite(text.data(), 1, text.size(), stdout);
}

QString utf8Text(std::string_view text) {
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
}

QJsonValue optionalText(std::optional<std::string_view> text) {
    // Null means that there is no text, which stays distinct from an empty one.
    return text ? utf8Text(*text) : QJsonValue();
}

QString byteText(std::string_view bytes) {
    // Replies are bytes and need not be valid UTF-8. Decoding them as such would replace the
    // invalid ones, whereas Latin-1 keeps every byte apart.
    return QString::fromLatin1(bytes.data(), static_cast<qsizetype>(bytes.size()));
}

void printObject(const QJsonObject& object) {
    // Qt writes whole documents only, so a value comes in an array of its own.
    const auto compact = [](const QJsonValue& value) {
        // The number 80 becomes the document "[80]", and cutting the first and the last byte
        // leaves "80".
        const QByteArray document = QJsonDocument(QJsonArray{value}).toJson(QJsonDocument::Compact);
        return document.mid(1, document.size() - 2);
    };
    const char* separator = "{\n";
    for (auto entry = object.begin(); entry != object.end(); ++entry) {
        std::printf("%s  %s: ", separator, compact(entry.key()).constData());
        separator = ",\n";
        // What is no array gives an empty one here, so plain values, objects and empty arrays all
        // take the short way on a single line.
        const QJsonArray items = entry.value().toArray();
        if (items.isEmpty()) {
            std::fputs(compact(entry.value()).constData(), stdout);
            continue;
        }
        const char* itemSeparator = "[\n";
        for (const QJsonValue& item : items) {
            // JSON escapes control characters, so no zero byte can end the text early for printf.
            std::printf("%s    %s", itemSeparator, compact(item).constData());
            itemSeparator = ",\n";
        }
        std::fputs("\n  ]", stdout);
    }
    std::puts("\n}");
}

} // namespace vt
