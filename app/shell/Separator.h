#pragma once

#include "app/shell/AppTheme.h"

#include <QPainter>
#include <QWidget>

namespace tidewell {

/// A thin line between two groups.
class Separator final : public QWidget {
  public:
    Separator() { setFixedHeight(1); }

  protected:
    void paintEvent(QPaintEvent*) override { QPainter(this).fillRect(rect(), AppTheme::colors().line); }
};

} // namespace tidewell
