#include "engine/interaction/DrawnCursors.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QPixmap>

namespace cobaltine {

namespace {

constexpr int side = 18;
constexpr QPointF center(9, 9);

/// A black line, which gets its white edge when it is drawn.
struct Symbol {
    QPainterPath line;
    QPainterPath area; ///< is filled, too
    double width = 2;
};

Symbol magnifier(bool isPlus) {
    Symbol symbol;
    symbol.line.addEllipse(QPointF(7, 7), 5, 5);
    symbol.line.moveTo(11, 11);
    symbol.line.lineTo(15.5, 15.5);
    symbol.line.moveTo(5.5, 7);
    symbol.line.lineTo(8.5, 7);
    if (isPlus) {
        symbol.line.moveTo(7, 5.5);
        symbol.line.lineTo(7, 8.5);
    }
    return symbol;
}

/// An I-beam that lies down.
Symbol verticalBeam() {
    Symbol symbol;
    symbol.line.moveTo(2, 9);
    symbol.line.lineTo(16, 9);
    for (const double x : {2.0, 16.0}) {
        symbol.line.moveTo(x, 6);
        symbol.line.lineTo(x, 12);
    }
    return symbol;
}

/// An arrow with a little menu at its side.
Symbol arrowWithMenu() {
    Symbol symbol{.line = {}, .area = {}, .width = 1};
    symbol.area.addPolygon(
        QPolygonF({{1, 1}, {1, 12}, {3.8, 9.4}, {5.6, 13.4}, {7.4, 12.6}, {5.7, 8.8}, {9.4, 8.8}}));
    symbol.area.closeSubpath();
    symbol.line.addRect(QRectF(10.5, 9.5, 6, 7));
    for (const double y : {11.5, 14.5}) {
        symbol.line.moveTo(12.5, y);
        symbol.line.lineTo(14.5, y);
    }
    return symbol;
}

void drawOutlined(QPainter& painter, const Symbol& symbol) {
    painter.setRenderHint(QPainter::Antialiasing);
    const QPen edge(Qt::white, symbol.width + 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
    painter.strokePath(symbol.line, edge);
    painter.strokePath(symbol.area, edge);
    painter.strokePath(symbol.line,
                       QPen(Qt::black, symbol.width, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.fillPath(symbol.area, Qt::black);
}

void drawWhitePlus(QPainter& painter) {
    QPainterPath path;
    path.addPolygon(QPolygonF({{7.5, 2},
                               {10.5, 2},
                               {10.5, 7.5},
                               {16, 7.5},
                               {16, 10.5},
                               {10.5, 10.5},
                               {10.5, 16},
                               {7.5, 16},
                               {7.5, 10.5},
                               {2, 10.5},
                               {2, 7.5},
                               {7.5, 7.5}}));
    path.closeSubpath();
    painter.fillPath(path, Qt::white);
    painter.strokePath(path, QPen(Qt::black, 1, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
}

} // namespace

QCursor drawnCursor(DrawnCursor cursor) {
    const double scale = qGuiApp->devicePixelRatio();
    QPixmap picture(QSize(side, side) * scale);
    picture.setDevicePixelRatio(scale);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    QPointF hotSpot = center;
    switch (cursor) {
    case DrawnCursor::contextMenu:
        drawOutlined(painter, arrowWithMenu());
        hotSpot = {1, 1};
        break;
    case DrawnCursor::cell: drawWhitePlus(painter); break;
    case DrawnCursor::verticalText: drawOutlined(painter, verticalBeam()); break;
    case DrawnCursor::zoomIn: drawOutlined(painter, magnifier(true)); break;
    case DrawnCursor::zoomOut: drawOutlined(painter, magnifier(false)); break;
    }
    painter.end();
    return QCursor(picture, static_cast<int>(hotSpot.x()), static_cast<int>(hotSpot.y()));
}

} // namespace cobaltine
