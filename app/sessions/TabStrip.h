#pragma once

#include "app/sessions/TerminalSessions.h"

#include <QScrollArea>
#include <vector>

namespace tidewell {

class TabChip;

/// A chip for each open tab, in a row that scrolls sideways without bars. The chip of the tab in front is
/// always in view.
class TabStrip final : public QScrollArea {
  public:
    explicit TabStrip(TerminalSessions& sessions, QWidget* parent = nullptr);

  protected:
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

  private:
    void refresh();
    void showSelected();

    TerminalSessions& sessions_;
    std::vector<TabChip*> chips_; ///< in the order of their tabs
    platform::Subscription subscription_;
};

} // namespace tidewell
