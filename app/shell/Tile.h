#pragma once

#include <QColor>
#include <QPainter>
#include <QRectF>

class QWidget;

namespace tidewell {

/// How far the ring around the widget with the focus reaches out of it: a gap of 2 and a line of 2.
inline constexpr int focusRingMargin = 4;
/// The property of a widget that draws a ring of its own, where one around it would be cut off.
inline constexpr const char* ownRing = "ownRing";

/// A rounded face on an edge that shows below it, both within the place.
struct Tile {
    QColor face;
    QColor border;
    QColor edge;
    qreal edgeHeight;
    qreal radius;
};
void paintTile(QPainter& painter, const QRectF& place, const Tile& tile);

/// A tile that one presses.
struct PushTile {
    QColor face;
    QColor border;
    bool isEnabled = true;
    bool isDown = false;
    bool isUnderMouse = false;
};
/// It sinks when it is pressed. Returns the place of what stands on it.
QRect paintPushTile(QPainter& painter, const QRect& place, const PushTile& tile);

/// A line between two things, of the same thickness wherever it lies: at a scale of 1.25, plain rectangles
/// cover one row of pixels here and two there.
void paintLine(QPainter& painter, const QRect& place);

/// The ground of what is chosen in a menu or a list: water, and a short bar that stands out from it.
void paintChosen(QPainter& painter, const QRectF& place, qreal radius);

/// The ground of a menu.
void paintSheet(QPainter& painter, const QRectF& place);

/// The ring that a QFocusFrame draws around its widget.
void paintFocusRing(QPainter& painter, const QRectF& place, const QWidget* frame);

} // namespace tidewell
