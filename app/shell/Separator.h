#pragma once

#include "app/shell/Tile.h"

#include <QWidget>

namespace tidewell {

/// A thin line between two groups.
class Separator final : public QWidget {
  public:
    Separator() { setFixedHeight(1); }

  protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        paintLine(painter, rect());
    }
};

} // namespace tidewell
