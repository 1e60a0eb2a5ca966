#include "engine/view/CaretPlace.h"
#include "engine/view/TerminalViewParts.h"

// What hosts and input methods decide and ask about the view's frames and its caret.

namespace cobaltine {

bool TerminalView::caretViewTracksFocus() const {
    return parts_->frames.caret.tracksFocus;
}
void TerminalView::setCaretViewTracksFocus(bool on) {
    parts_->frames.caret.tracksFocus = on;
    parts_->frames.caret.setFocus(parts_->focus.hasFocus());
    requestRedraw();
}

bool TerminalView::cursorBlinkResetsOnInput() const {
    return parts_->frames.caret.resetsOnInput;
}
void TerminalView::setCursorBlinkResetsOnInput(bool on) {
    parts_->frames.caret.resetsOnInput = on;
}

bool TerminalView::suspendsRenderingWhenNotVisible() const {
    return parts_->frames.driver().visibilitySuspensionEnabled();
}
void TerminalView::setSuspendsRenderingWhenNotVisible(bool on) {
    parts_->frames.driver().setVisibilitySuspensionEnabled(on);
}

bool TerminalView::notifyUpdateChanges() const {
    return parts_->frames.look.notifyUpdateChanges;
}
void TerminalView::setNotifyUpdateChanges(bool on) {
    parts_->frames.look.notifyUpdateChanges = on;
}

bool TerminalView::fontSmoothing() const {
    return parts_->frames.look.fontSmoothing;
}
void TerminalView::setFontSmoothing(bool on) {
    if (std::exchange(parts_->frames.look.fontSmoothing, on) == on) return;
    parts_->locked([](Terminal& terminal) { terminal.updateFullScreen(); });
    requestRedraw();
}

void TerminalView::requestRedraw() {
    parts_->frames.request();
}

void TerminalView::setOnFramePresented(std::function<void()> handler) {
    ViewFrames::presented().set(std::move(handler));
}

std::optional<platform::Rect> TerminalView::liveCaretRect() const {
    auto place = parts_->locked([](const Terminal& terminal) { return CaretPlace::of(terminal); });
    if (!place) return std::nullopt;
    if (place->isInView)
        place->column =
            parts_->renderOwner->visualColumn(place->bufferRow, place->column).value_or(place->column);
    const ViewGeometry& geometry = parts_->size.geometry();
    const platform::Size size{.width = static_cast<double>(width()), .height = static_cast<double>(height())};
    return place->rect(geometry.cell, geometry.bounds(size).height);
}

platform::Rect TerminalView::caretFrame() const {
    if (parts_->gpu.hasSurface())
        if (const auto live = liveCaretRect()) return *live;
    platform::Rect frame;
    parts_->renderOwner->withSnapshot([&](const TerminalSnapshot& snapshot) {
        const std::optional<SnapshotCursor>& cursor = snapshot.cursor;
        if (!cursor || cursor->hidden || cursor->screenRow < 0 || cursor->screenRow >= snapshot.rowCount)
            return;
        const CaretPlace place{.row = cursor->screenRow,
                               .column = cursor->visualCol,
                               .columns = cursor->columnWidth,
                               .isDoubled = cursor->renderMode != RenderLineMode::single};
        frame = place.rect(parts_->size.geometry().cell, snapshot.renderContext->viewBounds.height);
    });
    return frame;
}

} // namespace cobaltine
