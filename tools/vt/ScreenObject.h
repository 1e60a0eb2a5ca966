#pragma once

#include "engine/terminal/Terminal.h"
#include "tools/vt/Options.h"

#include <QJsonArray>
#include <QJsonObject>
#include <string>
#include <string_view>
#include <variant>

namespace vt {

/// The text of a row of the screen. Empty cells are blanks; blanks at the end are cut.
std::string rowText(cobaltine::Terminal& terminal, std::int64_t row);

/// What a program heard, and what it asked of its terminal's host.
struct Conversation {
    std::string replies;
    QJsonArray events;
};

/// Everything there is to see of a terminal. The caller holds its lock.
QJsonObject screenObject(cobaltine::Terminal& terminal, const Conversation& conversation, bool withCells);

/// A screen in the form that was asked for. The caller holds the terminal's lock.
using Picture = std::variant<QJsonObject, std::string>;
Picture picture(cobaltine::Terminal& terminal, const Conversation& conversation,
                const ScreenOptions& options);
void print(const Picture& picture);

QString utf8Text(std::string_view text);
QJsonValue optionalText(std::optional<std::string_view> text);
/// One character from U+0000 to U+00FF for each byte.
QString byteText(std::string_view bytes);

/// Prints the object with one line for each of its values, and one for each row.
void printObject(const QJsonObject& object);

} // namespace vt
