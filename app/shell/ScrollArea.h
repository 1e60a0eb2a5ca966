#pragma once

#include <QScrollArea>

namespace tidewell {

/// A scroll area that is seen only by what it scrolls: up and down, without a frame or a ground.
inline void makePlain(QScrollArea& area, QWidget* content) {
    area.setWidget(content);
    area.setWidgetResizable(true);
    area.setFrameShape(QFrame::NoFrame);
    area.setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area.setFocusPolicy(Qt::NoFocus);
    area.viewport()->setAutoFillBackground(false);
    content->setAutoFillBackground(false); // setWidget has switched it on
}

} // namespace tidewell
