#pragma once

#include "engine/frames/PreparedFrame.h"
#include "engine/view/ScreenText.h"
#include "engine/view/TerminalView.h"

#include <QAccessible>
#include <QTimer>
#include <chrono>
#include <functional>
#include <optional>

namespace cobaltine {

/// Lets screen readers read a view, and tells them what changes in it. As long as none listens, nothing is
/// done.
///
/// Readers need time for each change, and would fall far behind a chatty program. So after a change was told
/// there is a pause, and what changes meanwhile is told as one.
class ViewAccessibility final : QAccessible::ActivationObserver {
  public:
    explicit ViewAccessibility(TerminalView::Parts& parts);
    ~ViewAccessibility() override;

    /// Follows each frame.
    void frameShown(const MainFrameEffects& effects);
    /// What it does is told at once, and apart from what came before it.
    void keyPressed();

    const ScreenText& text();

    /// Brings an event to whoever listens.
    std::function<void(QAccessibleEvent&)> tell = [](QAccessibleEvent& event) {
        QAccessible::updateAccessibility(&event);
    };
    std::chrono::milliseconds pauseLength{100};

  private:
    void accessibilityActiveChanged(bool active) override;
    ScreenText read() const;
    void tellChanges();

    TerminalView::Parts& parts_;
    bool isActive_ = QAccessible::isActive();
    std::optional<ScreenText> text_; ///< as told last
    SnapshotSelectionState selection_;
    struct Untold {
        bool hasText = false;
        SnapshotSelectionState selection;
    };
    std::optional<Untold> untold_; ///< of the frames since
    QTimer pause_;
};

} // namespace cobaltine
