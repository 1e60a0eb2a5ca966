#pragma once

#include "engine/frames/PreparedFrame.h"
#include "engine/view/ScreenText.h"
#include "engine/view/TerminalView.h"

#include <QAccessible>
#include <functional>
#include <optional>

namespace cobaltine {

/// Lets screen readers read a view, and tells them what changes in it. As long as none listens, nothing is
/// done.
class ViewAccessibility final : QAccessible::ActivationObserver {
  public:
    explicit ViewAccessibility(TerminalView::Parts& parts);
    ~ViewAccessibility() override;

    /// Follows each frame.
    void frameShown(const MainFrameEffects& effects);

    const ScreenText& text();

    /// Brings an event to whoever listens.
    std::function<void(QAccessibleEvent&)> tell = [](QAccessibleEvent& event) {
        QAccessible::updateAccessibility(&event);
    };

  private:
    void accessibilityActiveChanged(bool active) override;
    ScreenText read() const;

    TerminalView::Parts& parts_;
    bool isActive_ = QAccessible::isActive();
    std::optional<ScreenText> text_; ///< as told last
    SnapshotSelectionState selection_;
};

} // namespace cobaltine
