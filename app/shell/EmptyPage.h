#pragma once

#include "app/shell/Button.h"

#include <QWidget>

class QHBoxLayout;

namespace tidewell {

/// What a page shows while it has nothing: what belongs here, and how to begin.
class EmptyPage final : public QWidget {
  public:
    EmptyPage(Icon icon, const QString& title, const QString& text);

    Button& addButton(Button::Kind kind, const QString& text, Icon icon);

  private:
    QHBoxLayout* buttons_;
};

} // namespace tidewell
