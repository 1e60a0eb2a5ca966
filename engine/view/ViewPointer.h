#pragma once

#include "engine/interaction/ClickCounter.h"
#include "engine/interaction/CopyAndPaste.h"
#include "engine/interaction/LinkUnderPointer.h"
#include "engine/interaction/PointerPress.h"
#include "engine/interaction/PointerWheel.h"
#include "engine/reports/MousePointerShape.h"
#include "engine/view/PointerSettings.h"
#include "engine/view/TerminalView.h"

#include <QMouseEvent>
#include <QPointF>
#include <QWheelEvent>
#include <memory>
#include <optional>

namespace cobaltine {

/// A view's mouse: brings Qt's events to the rules, and what the rules want to the view.
class ViewPointer final : public QObject, PointerHost {
  public:
    explicit ViewPointer(TerminalView::Parts& parts);

    CopyAndPaste clipboard{*this};

    PointerSettings settings() const;
    void setSettings(const PointerSettings& settings);

    // Events. Those that are left alone go to the view's parent.
    void pressed(QMouseEvent& event);
    void released(QMouseEvent& event);
    void moved(const QMouseEvent& event);
    void turned(QWheelEvent& event);
    void left();
    /// Whether the program got the press that asks for a menu.
    bool keepsMenuAway() const { return programHasRightButton_; }
    void modifiersChanged(platform::KeyModifiers modifiers);
    void windowLost();
    void changePressure(std::int64_t stage, float pressure) { press_.changePressure(stage, pressure); }
    void shutDown() { press_.cancel(); }

    /// A frame has brought other text, perhaps under the pointer.
    void textChanged() {
        if (links_.followsMotion(modifiers_)) refreshPointer();
    }
    /// Looks again what the pointer points at.
    void refreshPointer() override;
    /// That of the whole view, whatever links there are.
    MousePointerShape shape(platform::KeyModifiers modifiers) const;

  private:
    /// Of the whole program: the view doesn't hear when the pointer goes on to what lies over it, nor of keys
    /// that are pressed elsewhere.
    bool eventFilter(QObject* receiver, QEvent* event) override;

    Terminal& terminal() override;
    SelectionService& selection() override;
    PointerGrid grid() const override;
    void type(std::string_view keys) override;
    void paste(std::string_view text) override;
    bool sendPasteEvent(KittyClipboardLocation location) override;
    void report(std::string_view bytes) override;
    void scrollBy(std::int64_t rows) override;
    void selectionFinished() override;

    PointerPlace place(QPointF inWindow) const;
    PointerEvent read(const QMouseEvent& event);
    bool programHearsMotions() const;

    TerminalView::Parts& parts_;
    LinkUnderPointer& links_;
    PointerReports reports_{*this};
    PointerPress press_{*this, reports_, links_};
    PointerWheel wheel_;
    ClickCounter clicks_;

    std::optional<QPointF> at_; ///< in the window; none while the pointer is elsewhere
    platform::KeyModifiers modifiers_;
    MousePointerShape shown_ = MousePointerShape::text;
    bool programHasRightButton_ = false;
};

} // namespace cobaltine
