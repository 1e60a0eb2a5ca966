#pragma once

#include <QAccessible>

namespace tidewell {

/// Makes what screen readers hold of a field of one line or a choice; nothing for all else.
///
/// Of a choice Qt tells them the name alone, and of a field's text, where the keyboard comes to it, all but
/// the last letter.
QAccessibleInterface* makeAccessibleLine(const QString& className, QObject* object);

} // namespace tidewell
