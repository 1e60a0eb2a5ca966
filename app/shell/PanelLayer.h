#pragma once

#include "app/shell/Panel.h"

#include <QPointer>
#include <memory>
#include <vector>

namespace tidewell {

/// Lays panels over the page, the latest on top. What is below can neither be reached nor pressed, and gets
/// the keyboard back afterwards.
class PanelLayer final : public QWidget {
  public:
    /// Covers the parent. The page is what gets disabled.
    PanelLayer(QWidget& page, QWidget* parent);

    void open(std::unique_ptr<Panel> panel);
    void closeAll();
    Panel* top() const { return open_.empty() ? nullptr : open_.back().panel; }

  protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent*) override {}
    bool eventFilter(QObject* watched, QEvent* event) override;

  private:
    struct Open {
        Panel* panel;
        QPointer<QWidget> focusBefore;
    };

    void remove(Panel* panel);
    QWidget& below() { return open_.empty() ? page_ : *open_.back().panel; }
    void place();

    QWidget& page_;
    std::vector<Open> open_;
};

} // namespace tidewell
