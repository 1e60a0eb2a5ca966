#pragma once

#include "platform/qt/FingerMove.h"
#include "platform/qt/WidgetRole.h"

#include <QCoreApplication>
#include <QLayout>
#include <QScrollArea>
#include <QScrollBar>
#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <vector>

namespace tidewell {

/// Lets the content of a scroll area go with the fingers on a touchpad. Qt would make turns of a wheel of
/// them, and go six times as far.
class FingerScrolling final : public QObject {
  public:
    explicit FingerScrolling(QScrollArea& area) : QObject(&area), bar_(*area.verticalScrollBar()) {
        area.viewport()->installEventFilter(this);
    }

  private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::Wheel) return false;
        const int points = platform::fingerMove(*static_cast<QWheelEvent*>(event)).y();
        bar_.setValue(bar_.value() - points);
        return points != 0;
    }

    QScrollBar& bar_;
};

/// A scroll area that is seen only by what it scrolls: up and down, without a frame or a ground.
inline void makePlain(QScrollArea& area, QWidget* content) {
    area.setWidget(content);
    area.setWidgetResizable(true);
    area.setFrameShape(QFrame::NoFrame);
    area.setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area.setFocusPolicy(Qt::NoFocus);
    area.viewport()->setAutoFillBackground(false);
    new FingerScrolling(area);
    // Qt's own object for screen readers reads beyond its children once a scroll bar has gone.
    platform::setRole(area, QAccessible::Client);
    content->setAutoFillBackground(false); // setWidget has switched it on
}

/// Scrolls to a part of the content that may only just have come into its layout.
inline void scrollTo(QScrollArea& area, const QWidget& part, int margin = 0) {
    QWidget& content = *area.widget();
    if (QLayout* layout = content.layout()) layout->activate();
    QEvent change(QEvent::LayoutRequest); // which the area would hear of later
    QCoreApplication::sendEvent(&area, &change);
    // The area's own way to show a widget shows of a field only the line with the cursor.
    const QSize middle = (part.size() + QSize(1, 1)) / 2;
    const QPoint center = part.mapTo(&content, QPoint(middle.width(), middle.height()));
    const QSize room = area.viewport()->size();
    const QSize half = (middle + QSize(margin, margin)).boundedTo(room / 2);
    area.ensureVisible(center.x(), center.y(), half.width(), half.height());
}

/// With its name or its error, where it lies in something that scrolls.
inline void bringIntoView(const QWidget& widget) {
    for (QWidget* around = widget.parentWidget(); around; around = around->parentWidget())
        if (auto* area = qobject_cast<QScrollArea*>(around)) return scrollTo(*area, widget, 28);
}

/// Gives the keyboard to a widget, and shows where it is.
inline void leadTo(QWidget& widget) {
    widget.setFocus(Qt::OtherFocusReason);
    bringIntoView(widget);
}

/// The one of the entries that has the keyboard, or on which something has it.
template <typename Entry>
auto entryWithKeyboard(const std::vector<Entry*>& entries) {
    return std::ranges::find_if(entries, [](const Entry* entry) {
        const QWidget* focus = entry->window()->focusWidget();
        return entry == focus || entry->isAncestorOf(focus);
    });
}

/// Where a key leads among entries that scroll: it stays at the last of its way. Null for all other keys.
template <typename Entry>
Entry* entryByKey(const std::vector<Entry*>& entries, int key) {
    const bool isPage = key == Qt::Key_PageUp || key == Qt::Key_PageDown;
    const bool isInOrder =
        key == Qt::Key_Home || key == Qt::Key_End || key == Qt::Key_Left || key == Qt::Key_Right;
    if (entries.empty() || !(isPage || isInOrder || key == Qt::Key_Up || key == Qt::Key_Down)) return nullptr;
    const auto from = entryWithKeyboard(entries);
    if (from == entries.end() || key == Qt::Key_Home) return entries.front();
    if (key == Qt::Key_End) return entries.back();
    if (key == Qt::Key_Left) return from == entries.begin() ? *from : from[-1];
    if (key == Qt::Key_Right) return entries.end() - from < 2 ? *from : from[1];

    // The nearest that lies there, or as far away as the area shows.
    const int way = key == Qt::Key_Down || key == Qt::Key_PageDown ? 1 : -1;
    const int length =
        isPage ? (*from)->parentWidget()->parentWidget()->height() - (*from)->size().height() : 0;
    const QPoint goal = (*from)->pos() + QPoint(0, way * length);
    const auto distance = [&](const Entry& entry) {
        return std::pair(std::abs(entry.y() - goal.y()), std::abs(entry.x() - goal.x()));
    };
    Entry* best = nullptr;
    for (Entry* entry : entries) {
        const bool liesThere = (entry->y() - (*from)->y()) * way > 0;
        if (liesThere && (!best || distance(*entry) < distance(*best))) best = entry;
    }
    return best ? best : *from;
}

/// Before entries go: the keyboard moves on from one of them to the next that stays, or to the last.
template <typename Entry, typename Stays>
void passKeyboardOn(const std::vector<Entry*>& entries, Stays stays) {
    const auto left = entryWithKeyboard(entries);
    if (left == entries.end() || stays(*left)) return;
    if (const auto next = std::find_if(left, entries.end(), stays); next != entries.end())
        return leadTo(**next);
    const auto last = std::find_if(std::reverse_iterator(left), entries.rend(), stays);
    if (last != entries.rend()) leadTo(**last);
}

} // namespace tidewell
