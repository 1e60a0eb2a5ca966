#include "engine/view/ViewAccessibility.h"

#include "engine/selection/SelectionService.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/qt/AccessibleText.h"

#include <QAccessibleWidget>
#include <algorithm>
#include <utility>

namespace cobaltine {

namespace {

/// What a screen reader holds of a view.
class AccessibleTerminal final : public QAccessibleWidget, public platform::AccessibleText {
  public:
    explicit AccessibleTerminal(TerminalView& view) : QAccessibleWidget(&view, QAccessible::Terminal) {}

  private:
    TerminalView& view() const { return *static_cast<TerminalView*>(widget()); }
    const ScreenText& screen() const { return view().parts().accessibility.text(); }

    void* interface_cast(QAccessible::InterfaceType type) override {
        if (type == QAccessible::TextInterface) return static_cast<QAccessibleTextInterface*>(this);
        return QAccessibleWidget::interface_cast(type);
    }
    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        state.multiLine = state.selectableText = true;
        return state;
    }

    QString text(QAccessible::Text kind) const override { return QAccessibleWidget::text(kind); }
    QString text(int start, int end) const override {
        start = std::max(start, 0);
        return screen().text().mid(start, std::max(end - start, 0));
    }
    int characterCount() const override { return int(screen().text().size()); }
    QString attributes(int, int* start, int* end) const override {
        *start = 0;
        *end = characterCount();
        return {};
    }

    int cursorPosition() const override { return std::max(screen().caret(), 0); }
    void setCursorPosition(int) override {} // it is the program's

    int selectionCount() const override { return int(screen().selection().size()); }
    void selection(int index, int* start, int* end) const override {
        const std::vector<ScreenText::Range>& all = screen().selection();
        const bool exists = index >= 0 && index < std::ssize(all);
        const ScreenText::Range range = exists ? all[std::size_t(index)] : ScreenText::Range();
        *start = range.start;
        *end = range.end;
    }
    void setSelection(int, int start, int end) override {
        const Position from = screen().position(start);
        const Position to = screen().position(end);
        view().parts().locked([&](Terminal&) { view().selection().selectExactly(from, to); });
    }
    void addSelection(int start, int end) override { setSelection(0, start, end); }
    void removeSelection(int) override { view().operations().selectNone(); }

    QRect characterRect(int offset) const override {
        const QRect place = view().parts().frames.picture.inWidget(screen().cells(offset)).boundingRect();
        return {view().mapToGlobal(place.topLeft()), place.size()};
    }
    int offsetAtPoint(const QPoint& point) const override {
        return screen().offsetAt(
            (view().mapFromGlobal(QPointF(point)) * view().devicePixelRatioF()).toPoint());
    }
    void scrollToSubstring(int, int) override {} // all of it is in view
};

QAccessibleInterface* makeInterface(const QString& className, QObject* object) {
    if (className != QLatin1String("QWidget")) return nullptr;
    auto* view = dynamic_cast<TerminalView*>(object);
    return view ? new AccessibleTerminal(*view) : nullptr;
}

} // namespace

ViewAccessibility::ViewAccessibility(TerminalView::Parts& parts) : parts_(parts) {
    [[maybe_unused]] static const bool isInstalled = (QAccessible::installFactory(makeInterface), true);
    QAccessible::installActivationObserver(this);
    pause_.setSingleShot(true);
    pause_.callOnTimeout([this] { tellChanges(); });
}

ViewAccessibility::~ViewAccessibility() {
    QAccessible::removeActivationObserver(this);
}

void ViewAccessibility::accessibilityActiveChanged(bool active) {
    isActive_ = active;
    text_.reset();
    untold_.reset();
}

ScreenText ViewAccessibility::read() const {
    ScreenText text;
    parts_.renderOwner->withSnapshot([&](const TerminalSnapshot& snapshot) { text = ScreenText(snapshot); });
    return text;
}

const ScreenText& ViewAccessibility::text() {
    if (!isActive_ || !text_) text_ = read(); // otherwise it is as told last
    return *text_;
}

void ViewAccessibility::frameShown(const MainFrameEffects& effects) {
    if (!isActive_) return;
    const bool hadText = untold_ && untold_->hasText;
    untold_ = Untold{.hasText = hadText || effects.notifyAccessibility, .selection = effects.selection};
    if (!pause_.isActive()) tellChanges();
}

void ViewAccessibility::keyPressed() {
    tellChanges();
    pause_.stop();
}

void ViewAccessibility::tellChanges() {
    if (!untold_) return;
    const Untold news = *std::exchange(untold_, std::nullopt);
    pause_.start(pauseLength);
    const std::optional<ScreenText> before = std::exchange(text_, read());
    if (!before) return; // whoever begins to listen asks for all of it
    if (news.hasText) {
        for (const ScreenText::Change& change : text_->changesSince(*before)) {
            QAccessibleTextUpdateEvent event(&parts_.view, change.offset, change.removed, change.inserted);
            tell(event);
        }
    }
    if (text_->caret() >= 0 && text_->caret() != before->caret()) {
        QAccessibleTextCursorEvent event(&parts_.view, text_->caret());
        tell(event);
    }
    if (std::exchange(selection_, news.selection) != news.selection) {
        const auto range = text_->selection().empty() ? ScreenText::Range() : text_->selection().front();
        QAccessibleTextSelectionEvent event(&parts_.view, range.start, range.end);
        tell(event);
    }
}

} // namespace cobaltine
