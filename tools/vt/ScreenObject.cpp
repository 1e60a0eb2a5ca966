#include "tools/vt/ScreenObject.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <cstdio>

namespace vt {

namespace {

using namespace cobaltine;

QString text(std::string_view utf8) {
    return QString::fromUtf8(utf8.data(), static_cast<qsizetype>(utf8.size()));
}

QJsonValue colorValue(Attribute::Color color) {
    switch (color.kind()) {
    case Attribute::Color::Kind::ansi256: return color.index();
    case Attribute::Color::Kind::trueColor:
        return QString::asprintf("#%02x%02x%02x", color.red(), color.green(), color.blue());
    default: return QJsonValue::Null;
    }
}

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

const char* underlineName(UnderlineStyle style) {
    constexpr const char* names[] = {"none", "single", "double", "curly", "dotted", "dashed"};
    return names[static_cast<std::size_t>(style)];
}

/// A link is kept with its parameters, which end at the first semicolon.
QJsonValue linkAddress(std::uint16_t payload) {
    const std::any target = TinyAtom{payload}.target();
    const auto* link = std::any_cast<std::string>(&target);
    if (!link) return QJsonValue::Null;
    return text(std::string_view(*link).substr(link->find(';') + 1));
}

QJsonObject cellObject(const BufferLine& line, std::int64_t column) {
    const PackedCell cell = line[column];
    const Attribute attribute = line.arena()->attribute(cell);
    return {
        {"col", static_cast<qint64>(column)},
        {"text", cell.hasCharacter() ? text(line.arena()->text(cell)) : QString("")},
        {"width", cell.columns()},
        {"fg", colorValue(attribute.fg)},
        {"bg", colorValue(attribute.bg)},
        {"style", styleNames(attribute.style)},
        {"underline", underlineName(attribute.underlineStyle)},
        {"underlineColor", attribute.underlineColor ? colorValue(*attribute.underlineColor) : QJsonValue()},
        {"protected", cell.isProtected()},
        {"link", linkAddress(cell.payload())}};
}

bool isPlainBlank(const BufferLine& line, PackedCell cell) {
    return !cell.hasCharacter() && !cell.isProtected() && cell.payload() == 0 &&
           line.arena()->attribute(cell) == Attribute();
}

const char* wrapName(BufferLine::WrapCause cause) {
    constexpr const char* names[] = {"none", "soft", "screenEdge"};
    return names[static_cast<std::size_t>(cause)];
}

BufferLine& screenLine(Terminal& terminal, std::int64_t row) {
    Buffer& buffer = terminal.buffer();
    return buffer.lines()[buffer.yBase() + row];
}

QJsonObject rowObject(Terminal& terminal, std::int64_t row, bool withCells) {
    const BufferLine& line = screenLine(terminal, row);
    QJsonObject object{{"text", text(rowText(terminal, row))}, {"continues", wrapName(line.wrapCause())}};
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
        if (cell.isSpacerTail()) continue;
        result += cell.hasCharacter() ? line.arena()->text(cell) : " ";
    }
    result.erase(result.find_last_not_of(' ') + 1);
    return result;
}

QJsonObject screenObject(Terminal& terminal, std::string_view replies, bool withCells) {
    const Buffer& buffer = terminal.buffer();
    QJsonArray rows;
    for (std::int64_t row = 0; row < terminal.rows(); ++row) rows.append(rowObject(terminal, row, withCells));
    return {{"size", QJsonObject{{"cols", static_cast<qint64>(terminal.cols())},
                                 {"rows", static_cast<qint64>(terminal.rows())}}},
            {"alternate", terminal.isCurrentBufferAlternate()},
            {"cursor", QJsonObject{{"row", static_cast<qint64>(buffer.y())},
                                   {"col", static_cast<qint64>(buffer.x())},
                                   {"visible", !terminal.modes.cursorHidden},
                                   {"waitsToWrap", buffer.pendingWrap()}}},
            {"title", text(*terminal.titles.window)},
            {"iconTitle", text(*terminal.titles.icon)},
            {"rows", rows},
            {"scrollback", static_cast<qint64>(buffer.yBase())},
            {"replies", byteText(replies)}};
}

QString byteText(std::string_view bytes) {
    return QString::fromLatin1(bytes.data(), static_cast<qsizetype>(bytes.size()));
}

void printObject(const QJsonObject& object) {
    // Qt writes whole documents only, so a value comes in an array of its own.
    const auto compact = [](const QJsonValue& value) {
        const QByteArray document = QJsonDocument(QJsonArray{value}).toJson(QJsonDocument::Compact);
        return document.mid(1, document.size() - 2);
    };
    const char* separator = "{\n";
    for (auto entry = object.begin(); entry != object.end(); ++entry) {
        std::printf("%s  %s: ", separator, compact(entry.key()).constData());
        separator = ",\n";
        const QJsonArray items = entry.value().toArray();
        if (items.isEmpty()) {
            std::fputs(compact(entry.value()).constData(), stdout);
            continue;
        }
        const char* itemSeparator = "[\n";
        for (const QJsonValue& item : items) {
            std::printf("%s    %s", itemSeparator, compact(item).constData());
            itemSeparator = ",\n";
        }
        std::fputs("\n  ]", stdout);
    }
    std::puts("\n}");
}

} // namespace vt
