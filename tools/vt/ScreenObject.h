#pragma once

#include "engine/terminal/Terminal.h"

#include <QJsonObject>
#include <string>
#include <string_view>

namespace vt {

/// The text of a row of the screen. Empty cells are blanks; blanks at the end are cut.
std::string rowText(cobaltine::Terminal& terminal, std::int64_t row);

/// Everything there is to see of a terminal. The caller holds its lock.
QJsonObject screenObject(cobaltine::Terminal& terminal, std::string_view replies, bool withCells);

/// One character from U+0000 to U+00FF for each byte.
QString byteText(std::string_view bytes);

/// Prints the object with one line for each of its values, and one for each row.
void printObject(const QJsonObject& object);

} // namespace vt
