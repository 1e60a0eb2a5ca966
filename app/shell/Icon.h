#pragma once

#include <QColor>
#include <QIcon>
#include <QRectF>

class QPainter;

namespace tidewell {

/// The program's signs: lines on a grid of 20 by 20.
enum class Icon {
    server,
    key,
    snippet,
    terminal,
    search,
    plus,
    import,
    more,
    connect,
    jump,
    update,
    sync,
    reconnect,
    lock,
    settings,
    close,
    check,
    down,
    copy,
    insert,
    caution,
    danger,
};

void paintIcon(QPainter& painter, Icon icon, const QRectF& place, const QColor& color);
/// For Qt's own widgets, such as menus.
QIcon qIcon(Icon icon, const QColor& color);

/// The program's own icon.
QIcon applicationIcon();

} // namespace tidewell
