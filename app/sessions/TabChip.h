#pragma once

#include "app/sessions/SessionState.h"
#include "platform/Uuid.h"

#include <QAbstractButton>

namespace tidewell {

/// One tab in the strip: its state as a dot, its name, and a cross that closes it.
class TabChip final : public QAbstractButton {
  public:
    TabChip(const platform::Uuid& id, const QString& name, QWidget* parent);

    const platform::Uuid id;

    void setName(const QString& name);
    void showTab(const SessionState& state, bool isSelected);
    QAbstractButton& cross() const { return *cross_; }

    QSize sizeHint() const override;

  protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool event(QEvent* event) override;

  private:
    QAbstractButton* cross_;
    QColor dot_;
};

} // namespace tidewell
