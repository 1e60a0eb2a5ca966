#pragma once

#include "platform/KeyEvent.h"

#include <Qt>

namespace platform {

inline KeyModifiers keyModifiers(Qt::KeyboardModifiers held) {
    KeyModifiers result;
    result.set(KeyModifier::shift, held.testFlag(Qt::ShiftModifier));
    result.set(KeyModifier::control, held.testFlag(Qt::ControlModifier));
    result.set(KeyModifier::option, held.testFlag(Qt::AltModifier));
    result.set(KeyModifier::command, held.testFlag(Qt::MetaModifier));
    return result;
}

} // namespace platform
