#include "engine/view/TerminalViewParts.h"

#include "engine/glyphs/FontCascade.h"
#include "engine/selection/SearchService.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/ViewTerminal.h"

namespace cobaltine {

TerminalView::Parts::Parts(TerminalView& widget, Options options)
    : view(widget),
      font{.primary = options.font, .fallback = {}},
      token(std::make_shared<ViewToken>()),
      frameSignal(std::make_shared<FrameDriverSignal>(viewFrameQueue())),
      renderOwner(std::make_shared<TerminalRenderOwner>()),
      counters(std::make_shared<ViewCounters>()),
      output(std::make_shared<ViewOutput>(renderOwner, frameSignal, counters)),
      delegate(token, frameSignal),
      frames(*this),
      size(*this),
      focus(*this),
      keyboard(*this),
      input(viewCallQueue(), [this](Bytes bytes) { takeInput(bytes); }),
      links(*this),
      pointer(*this),
      find(*this) {
    delegate.events.configure(
        [weak = std::weak_ptr<const ViewToken>(token)](TerminalEvent event) {
            const auto held = weak.lock();
            if (held && held->view) held->view->parts().terminalEvent(event);
        },
        [weak = std::weak_ptr<const ViewToken>(token)] {
            const auto held = weak.lock();
            if (!held || !held->view) return false;
            const std::shared_ptr<Terminal>& terminal = held->view->terminal();
            return terminal && !terminal->terminalLock.isHeldByCurrentThread();
        });
    resolveFonts();
    size.measure();
    makeTerminal(std::move(options.terminal));
    focus.update();
}

TerminalView::Parts::~Parts() {
    owner.set(nullptr);
    disconnect();
    shutDown();
}

void TerminalView::Parts::disconnect() {
    locked([](Terminal& left) { left.setDelegate(nullptr); });
    token->view = nullptr;
}

void TerminalView::Parts::makeTerminal(TerminalOptions options) {
    const bool hasSize = view.testAttribute(Qt::WA_Resized);
    if (hasSize) {
        const FrameTerminalSize grid = size.geometry().grid(
            {.width = static_cast<double>(view.width()), .height = static_cast<double>(view.height())});
        options.cols = grid.cols;
        options.rows = grid.rows;
    }
    // The terminal may outlive the view.
    const auto scrollHandler = [scrolled = frames.scrolled, signal = frameSignal](Terminal&) {
        scrolled->store(true);
        signal->signal(FrameEvent::dirty);
    };
    const auto watchdogHandler = [updates = renderOwner->watchdogUpdates()](bool active,
                                                                            std::uint64_t generation) {
        updates->store(active, generation);
    };
    terminal = std::make_shared<ViewTerminal>(scrollHandler, watchdogHandler, &delegate, std::move(options));
    locked([&](Terminal& made) {
        selection = std::make_shared<SelectionService>(made);
        search = std::make_shared<SearchService>(made);
        made.updatePixelGeometry(size.geometry().cellPixels);
    });
    renderOwner->attach(terminal, selection, search);
}

void TerminalView::Parts::resolveFonts() {
    frames.look.fonts = FontCascade::resolve(font.primary, font.fallback);
}

void TerminalView::Parts::setFont(const platform::Font& primary) {
    font.primary = primary;
    resolveFonts();
    size.update();
}

bool TerminalView::Parts::shutDown() {
    if (shutdown == Shutdown::stopped) return true;
    shutdown = Shutdown::stopping;
    pointer.shutDown();
    progress.end();
    scroller.rest();
    blink.update();
    if (!gpu.shutDown()) return false;
    frames.shutDown();
    shutdown = Shutdown::stopped;
    return true;
}

void TerminalView::Parts::updateMovement() {
    if (!token->view || !isActive()) return; // the frames ask while the view is still being made
    scroller.timePassed();
    progress.timePassed();
    blink.update();
}

// ---- What the user types

/// On the main thread, for each key or paste.
void TerminalView::Parts::takeInput(Bytes bytes) {
    if (!ownerRegistersInput) renderOwner->scanUserInput(bytes);
    // With a modifier held the user selects and opens links, also in what has scrolled by.
    const KeyInDelivery* key = input.keyInDelivery();
    if (!key || key->isPress) view.ensureCaretIsVisible();
    frames.caret.inputCame();
    gpu.inputCame();
    output->inputCame();
    if (owner) owner->send(view, bytes);
}

// ---- What the terminal tells

void TerminalView::Parts::terminalEvent(TerminalEvent event) {
    switch (event) {
    case TerminalEvent::bufferActivated: return frames.requestScroller();
    case TerminalEvent::bell: return bell.ring();
    case TerminalEvent::programStatusChanged:
        if (owner)
            owner->programStatusChanged(
                view, delegate.programStatus.withLock([](const auto& records) { return records; }));
        return;
    case TerminalEvent::mouseModeChanged:
    case TerminalEvent::mousePointerShapeChanged: return pointer.refreshPointer();
    }
}

void TerminalView::Parts::gridChanged(FrameTerminalSize grid) {
    frames.requestScroller();
    if (owner) owner->sizeChanged(view, grid.cols, grid.rows);
}

} // namespace cobaltine
