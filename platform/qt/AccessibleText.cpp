#include "platform/qt/AccessibleText.h"

#include <QTextBoundaryFinder>
#include <algorithm>

namespace platform {

QString AccessibleText::textAtOffset(int offset, QAccessible::TextBoundaryType type, int* start,
                                     int* end) const {
    if (type == QAccessible::CharBoundary && offset == characterCount()) {
        *start = *end = offset; // from there readers look back at the letter that was typed; Qt says -1
        return {};
    }
    const bool isWord = type == QAccessible::WordBoundary;
    if (!isWord && type != QAccessible::SentenceBoundary)
        return QAccessibleTextInterface::textAtOffset(offset, type, start, end);
    *start = *end = -1;
    const QString all = text(0, characterCount());
    const int last = int(all.size()) - 1;
    if (offset < -1 || offset > last + 1 || last < 0) return {};
    QTextBoundaryFinder finder(isWord ? QTextBoundaryFinder::Word : QTextBoundaryFinder::Sentence, all);
    finder.setPosition(offset < 0 ? last : std::min(offset, last)); // -1 is the end
    *start = int(finder.isAtBoundary() ? finder.position() : finder.toPreviousBoundary());
    *end = int(finder.toNextBoundary());
    return text(*start, *end);
}

} // namespace platform
