#include "app/shell/Tile.h"

#include "app/shell/AppTheme.h"

#include <QFocusFrame>
#include <algorithm>
#include <cmath>

namespace tidewell {

void paintTile(QPainter& painter, const QRectF& place, const Tile& tile) {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(tile.edge);
    painter.drawRoundedRect(
        place.adjusted(0, std::min(place.height() / 2, 2 * tile.radius) - tile.radius, 0, 0), tile.radius,
        tile.radius);

    const QRectF face = place.adjusted(0, 0, 0, -tile.edgeHeight);
    painter.setBrush(tile.border);
    painter.drawRoundedRect(face, tile.radius, tile.radius);
    painter.setBrush(tile.face);
    painter.drawRoundedRect(face.adjusted(1, 1, -1, 0), tile.radius - 1, tile.radius - 1);
    painter.restore();
}

QRect paintPushTile(QPainter& painter, const QRect& place, const PushTile& tile) {
    constexpr int edge = 3;
    const ThemeColors& colors = AppTheme::colors();
    if (!tile.isEnabled) {
        paintTile(painter, place, {colors.panel, colors.line, colors.line, 1, size::radius});
        return place.adjusted(0, 0, 0, -1);
    }
    QColor face = tile.face;
    if (tile.isUnderMouse && !tile.isDown)
        face = AppTheme::isDark() ? face.lighter(112) : face.darker(face == colors.panel ? 102 : 108);
    const int sunk = tile.isDown ? 2 : 0;
    paintTile(painter, place.adjusted(0, sunk, 0, 0),
              {face, tile.border, tile.border, qreal(edge - sunk), size::radius});
    return place.adjusted(0, sunk, 0, tile.isDown ? -1 : -edge + 1);
}

void paintLine(QPainter& painter, const QRect& place) {
    const QTransform toScreen = painter.deviceTransform();
    QRectF line = toScreen.mapRect(QRectF(place));
    const double thickness = std::max(1.0, std::round(toScreen.m22()));
    line.moveTo(std::round(line.left()), std::round(line.top()));
    place.height() == 1 ? line.setHeight(thickness) : line.setWidth(thickness);
    painter.fillRect(toScreen.inverted().mapRect(line), AppTheme::colors().line);
}

void paintChosen(QPainter& painter, const QRectF& place, qreal radius) {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(AppTheme::colors().water);
    painter.drawRoundedRect(place, radius, radius);
    painter.setBrush(AppTheme::colors().accent);
    painter.drawRoundedRect(QRectF(place.left() + 4, place.center().y() - 8, 3, 16), 1.5, 1.5);
    painter.restore();
}

void paintSheet(QPainter& painter, const QRectF& place) {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(AppTheme::colors().edge);
    painter.setBrush(AppTheme::colors().panel);
    painter.drawRoundedRect(place.adjusted(0.5, 0.5, -0.5, -0.5), size::radius, size::radius);
    painter.restore();
}

void paintFocusRing(QPainter& painter, const QRectF& place, const QWidget* frame) {
    const auto* ring = qobject_cast<const QFocusFrame*>(frame);
    const QVariant radius = ring && ring->widget() ? ring->widget()->property("radius") : QVariant();
    const qreal corner = (radius.isValid() ? radius.toReal() : size::radius) + focusRingMargin - 1;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(AppTheme::colors().accent, 2));
    painter.drawRoundedRect(place.adjusted(1, 1, -1, -1), corner, corner);
    painter.restore();
}

} // namespace tidewell
