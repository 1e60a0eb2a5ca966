#include "engine/view/ViewFrames.h"

#include "engine/model/Profiling.h"
#include "engine/view/PaletteColor.h"
#include "engine/view/TerminalDebugView.h"
#include "engine/view/TerminalViewParts.h"

#include <QPainter>
#include <QTimer>

namespace cobaltine {

using When = ViewPicture::When;

ViewFrames::ViewFrames(TerminalView::Parts& parts)
    : picture(parts.view),
      caret(picture),
      parts_(parts),
      driver_(parts.frameSignal),
      window_(std::make_shared<ViewWindow>(parts.view)) {
    driver_.setOnTick([this] { tick(); });
    driver_.setOnVisibilityChanged([this](bool isVisible) {
        parts_.renderOwner->setVisibility(isVisible ? TerminalVisibility::potentiallyVisible
                                                    : TerminalVisibility::notVisible);
        if (parts_.token->view) parts_.updateMovement(); // its rooms are there
    });
    driver_.attach(window_);
}

void ViewFrames::request() {
    parts_.frameSignal->signal(FrameEvent::dirty);
}

void ViewFrames::requestScroller() {
    parts_.renderOwner->mailbox.state.withLock([](auto& state) { state.updateScroller = true; });
    request();
}

void ViewFrames::shutDown() {
    caret.rest();
    parts_.frameSignal->requestShutdown();
    driver_.drainPendingEvents();
}

FrameViewState ViewFrames::capture() const {
    const QSize size = parts_.view.size();
    FrameViewState state = look;
    parts_.size.geometry().fill(
        state, {.width = static_cast<double>(size.width()), .height = static_cast<double>(size.height())});
    state.cursorHasFocus = parts_.focus.hasFocus() || !caret.tracksFocus;
    parts_.colors.fill(state.appearance);
    parts_.gpu.fill(state);
    return state;
}

std::optional<PreparedFrame> ViewFrames::prepare() {
    parts_.output->frameBegins(window_->refreshPeriod());
    const auto request = parts_.renderOwner->mailbox.takeRequest(capture());
    return request ? parts_.renderOwner->prepare(*request) : std::nullopt;
}

void ViewFrames::tick() {
    const ProfilingInterval interval = ProfilingInterval::begin(ProfilingEvent::frameTick);
    if (parts_.gpu.isUsingRenderLoop()) {
        parts_.output->frameBegins(window_->refreshPeriod());
        parts_.gpu.leaveToRenderLoop(capture());
    } else {
        const std::optional<PreparedFrame> frame = prepare();
        const bool isShown = frame && apply(frame->mainEffects) && parts_.view.isVisible();
        if (!frame && parts_.gpu.hasSurface() && parts_.renderOwner->hasPreparedRendererSnapshot())
            parts_.gpu.display(); // it found the GPU busy, and now its program holds back what follows
        else if (isShown && frame->needsGpuDisplay)
            parts_.gpu.display();
        else if (isShown)
            picture.show(paint(frame->region), When::now);
        if (isShown) picture.frameShown();
        if (isShown && frame->region) parts_.pointer.textChanged();
    }
    interval.end();
}

/// Returns what has to be shown anew.
QRegion ViewFrames::paint(const std::optional<platform::Rect>& region) {
    QRegion changed;
    const bool isDrawn = parts_.gpu.hasSurface();
    if (isDrawn) changed = picture.inWidget(parts_.gpu.showNewest(capture()));
    // A thread that draws may hold the snapshot for a while, so it is asked for only when it is needed: for
    // composed text, and for the place of the caret, which an input method follows.
    const bool hasInputMethod = parts_.view.testAttribute(Qt::WA_InputMethodEnabled);
    if (isDrawn && !hasInputMethod && !parts_.inputMethod.isComposing()) return changed;
    parts_.renderOwner->withSnapshot([&](const TerminalSnapshot& snapshot) {
        if (!isDrawn) {
            changed = picture.inWidget(picture.picture.paint(snapshot, region));
            if (!changed.isEmpty()) parts_.counters->countRender();
            changed += picture.inWidget(caret.paint(snapshot));
        }
        changed += parts_.inputMethod.paint(snapshot);
    });
    parts_.inputMethod.framePainted();
    return changed;
}

void ViewFrames::newSize() {
    request();
    if (!parts_.view.isVisible() || picture.isEmpty()) return;
    const FrameViewState state = capture();
    if (!parts_.gpu.hasSurface()) parts_.renderOwner->updateSnapshot(state);
    picture.show(paint(state.viewBounds), When::soon);
}

/// The first one after the view was hidden makes the picture; what else the frame brings follows in a later
/// turn.
void ViewFrames::paintEvent(const QPaintEvent& event) {
    if (parts_.size.geometry().scale != parts_.view.devicePixelRatioF())
        QTimer::singleShot(0, &parts_.view, [this] { parts_.size.checkScale(); });
    if (picture.isEmpty() && parts_.gpu.hasSurface()) {
        paint({});
        request();
    } else if (picture.isEmpty()) {
        auto frame = prepare();
        paint(capture().viewBounds);
        if (frame) applyLater(std::move(frame->mainEffects));
    }
    if (picture.isEmpty()) { // a program has held its screen back since before the first frame
        QPainter(&parts_.view).fillRect(event.rect(), qColor(capture().appearance.effectiveBackgroundColor));
        return;
    }
    picture.paintEvent(event);
    presented().invoke();
}

LockedVoidCallback& ViewFrames::presented() {
    static LockedVoidCallback callback;
    return callback;
}

void ViewFrames::hidden() {
    caret.rest();
    parts_.scroller.rest();
    parts_.gpu.hidden();
    picture.discard();
}

void ViewFrames::showDrawn() {
    if (!parts_.view.isVisible()) return;
    picture.show(paint({}), When::now);
}

void ViewFrames::applyDrawn(MainFrameEffects effects) {
    if (!parts_.isActive()) return;
    if (effects.resizedTo != parts_.renderOwner->terminalDimensions()) effects.resizedTo.reset();
    if (apply(effects)) parts_.pointer.textChanged();
}

/// The order is a promise to the view's owner.
bool ViewFrames::apply(const MainFrameEffects& effects) {
    const auto isOpen = [this, token = parts_.token] { return token->view && parts_.isActive(); };
    if (parts_.debug) parts_.debug->refresh();
    if (effects.resizedTo) parts_.gridChanged(*effects.resizedTo);
    if (!isOpen()) return false;
    if (effects.searchRetryDelay)
        QTimer::singleShot(static_cast<int>(*effects.searchRetryDelay * 1000), &parts_.view,
                           [this] { request(); });
    if (parts_.owner && effects.rangeChanged)
        parts_.owner->rangeChanged(parts_.view, effects.rangeChanged->start, effects.rangeChanged->end);
    if (!isOpen()) return false;
    parts_.accessibility.frameShown(effects);
    parts_.blink.apply(!effects.blinkRows.empty());
    if (effects.scroller) parts_.scroller.apply(*effects.scroller);
    if (!scrolled->exchange(false)) return true;
    requestScroller();
    if (parts_.owner) parts_.owner->scrolled(parts_.view, effects.scrollPosition);
    return isOpen();
}

void ViewFrames::applyLater(MainFrameEffects effects) {
    QTimer::singleShot(0, &parts_.view, [this, effects = std::move(effects)]() mutable {
        if (!parts_.isActive()) return;
        if (effects.resizedTo != parts_.renderOwner->terminalDimensions()) effects.resizedTo.reset();
        effects.scrollPosition = parts_.view.scrollPosition();
        effects.blinkRows =
            parts_.renderOwner->mailbox.state.withLock([](const auto& state) { return state.blinkRows; });
        apply(effects);
    });
}

bool ViewFrames::caretRowReadsRightToLeft() {
    bool result = false;
    parts_.renderOwner->withSnapshot([&](const TerminalSnapshot& snapshot) {
        const auto* row = snapshot.cursor ? snapshot.row(snapshot.cursor->absoluteRow) : nullptr;
        result = row && row->bidiLayout && row->bidiLayout->baseDirection == BidiDirection::rightToLeft;
    });
    return result && look.bidiHostPolicy == BidiHostPolicy::respectTerminal;
}

} // namespace cobaltine
