#pragma once

#include <QCoreApplication>
#include <QString>

namespace cobaltine {

/// What the user reads. The application may translate it.
inline QString engineText(const char* english) {
    return QCoreApplication::translate("cobaltine", english);
}

} // namespace cobaltine
