#pragma once

#include "app/shell/Button.h"
#include "app/shell/UIState.h"

#include <QWidget>

class QHBoxLayout;

namespace tidewell {

/// The line over a page: its title, the way to any server, and what the page can do.
class PageHeader final : public QWidget {
  public:
    PageHeader(const QString& title, UIState& ui);

    /// The main one comes last.
    Button& addButton(Button::Kind kind, const QString& text, Icon icon);
    /// Keeps only its sign while the page is narrow.
    Button& addYielding(const QString& text, Icon icon);

  protected:
    void resizeEvent(QResizeEvent* event) override;

  private:
    QHBoxLayout* row_;
    Button* yielding_ = nullptr;
};

} // namespace tidewell
