#pragma once

#include "app/shell/Button.h"
#include "app/shell/UIState.h"

#include <QWidget>

class QHBoxLayout;
class QScrollArea;

namespace tidewell {

struct Services;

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

/// A page from above: its header, a failure to save, and what it lists, or else the hint that there is
/// nothing.
void layOutPage(QWidget& page, QWidget& header, const Services& services, QScrollArea& scroll,
                QWidget& content, QWidget& empty);

} // namespace tidewell
