#pragma once

#include <QAccessible>

class QComboBox;

namespace tidewell {

/// Makes what screen readers hold of a field of one line or a choice; nothing for all else.
///
/// Of a choice Qt tells them the name alone, and of a field's text, where the keyboard comes to it, all but
/// the last letter.
QAccessibleInterface* makeAccessibleLine(const QString& className, QObject* object);

/// Lets the list of a choice mark what is chosen. Qt does that when the list opens, but readers ask it at any
/// time for what the choice holds.
void markChosen(const QComboBox& choice);

} // namespace tidewell
