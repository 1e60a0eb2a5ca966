#pragma once

#include "tools/vt/Command.h"

#include <QJsonObject>

namespace vt {

/// Shows what a view is given to paint, and how its frames are paced.
extern const Command frame;

/// What it prints.
QJsonObject framesObject(Arguments arguments);

} // namespace vt
