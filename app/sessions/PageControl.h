#pragma once

#include "app/shell/Icon.h"

#include <QAbstractButton>

class QMenu;

namespace tidewell {

/// A control beside the tabs: a sign that says in words what it does.
class PageControl final : public QAbstractButton {
  public:
    PageControl(Icon icon, const QString& name, const QString& help, QWidget* parent);

    /// The control opens the menu, which is its own from now on.
    void setMenu(QMenu* menu);

    QSize sizeHint() const override;

  protected:
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;

  private:
    Icon icon_;
    QMenu* menu_ = nullptr;
};

} // namespace tidewell
