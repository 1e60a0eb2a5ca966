#pragma once

#include <QAccessible>

namespace platform {

/// A text that screen readers may ask for its words and sentences anywhere. Behind the last one, or where
/// there is none, Qt 6.4 looks for them forever, and the program stands still.
class AccessibleText : public QAccessibleTextInterface {
  public:
    QString textAtOffset(int offset, QAccessible::TextBoundaryType type, int* start, int* end) const override;
};

} // namespace platform
