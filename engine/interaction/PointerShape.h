#pragma once

#include "engine/interaction/PointerPress.h"
#include "engine/reports/MousePointerShape.h"

#include <QCursor>
#include <optional>

namespace cobaltine {

/// What decides the pointer's shape over text that is no link.
struct PointerSituation {
    std::optional<PointerPress::Selecting> selecting = {};
    bool isPrograms = false; ///< clicks are reported
    bool programClaimsShift = false;
    std::optional<MousePointerShape> programsShape = {};
    platform::KeyModifiers modifiers = {};
};

MousePointerShape pointerShape(const PointerSituation& situation);

/// Made once for each shape. On the main thread.
const QCursor& cursorOf(MousePointerShape shape);

} // namespace cobaltine
