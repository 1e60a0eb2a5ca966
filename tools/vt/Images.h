#pragma once

#include "engine/terminal/Terminal.h"

#include <QJsonObject>
#include <string>

namespace vt {

/// Adds what a screen has of pictures. The caller holds the terminal's lock.
void addImages(QJsonObject& screen, cobaltine::Terminal& terminal);

/// Writes their pixels into a folder, which it makes if need be.
void writeImages(cobaltine::Terminal& terminal, const std::string& folder);

} // namespace vt
