#include "engine/frames/TerminalRenderOwner.h"

#include "engine/frames/TerminalRenderSession.h"
#include "engine/gpu/GpuTerminalRenderer.h"
#include "engine/graphics/FeedingTurns.h"
#include "engine/reports/OscServices.h"
#include "engine/reports/PromptClicks.h"
#include "engine/reports/SynchronizedOutputWatchdog.h"
#include "engine/reports/TerminalContentSnapshot.h"
#include "engine/selection/SearchService.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/Terminal.h"
#include "platform/Check.h"
#include "platform/Thread.h"

#include <algorithm>
#include <atomic>
#include <mutex>

namespace cobaltine {

namespace {

/// The lock under which frames are prepared and painted. It comes before the terminal's, and isn't recursive.
class RenderStateLock {
  public:
    void lock(const Terminal* terminal) {
        CHECK(!terminal || !terminal->terminalLock.isHeldByCurrentThread());
        CHECK(holder_.load(std::memory_order_relaxed) != platform::currentThreadId());
        mutex_.lock();
        holder_.store(platform::currentThreadId(), std::memory_order_relaxed);
    }
    void unlock() {
        holder_.store({}, std::memory_order_relaxed);
        mutex_.unlock();
    }

  private:
    std::mutex mutex_;
    std::atomic<platform::ThreadId> holder_{};
};

std::string rowText(const Terminal& terminal, std::int64_t row) {
    return contentRowText(terminal.buffer(), row, terminal.cols());
}

TerminalVisibleRowSnapshot visibleRow(const Terminal& terminal, std::int64_t screenRow) {
    const std::int64_t row = screenRow + terminal.buffer().yDisp();
    const BufferLine& line = terminal.buffer().lines()[row];
    TerminalVisibleRowSnapshot snapshot{.row = screenRow,
                                        .text = rowText(terminal, row),
                                        .isWrapped = line.isWrapped(),
                                        .bidiState = line.bidiState(),
                                        .cellWidths = {}};
    for (std::int64_t column = 0; column < terminal.cols() && line.count() > 0; ++column)
        snapshot.cellWidths.push_back(line.getWidth(std::min(column, line.count() - 1)));
    return snapshot;
}

} // namespace

struct TerminalRenderOwner::State {
    using Session = TerminalRenderSession;

    Locked<std::shared_ptr<Session>> session;
    Locked<TerminalVisibility> visibility{TerminalVisibility::potentiallyVisible};
    RenderStateLock renderLock;
    std::shared_ptr<GpuTerminalRenderer> renderer; ///< under the lock above, like its surface
    RendererSurface rendererSurface = RendererSurface::display;
    SynchronizedOutputWatchdog watchdog;

    std::shared_ptr<Session> currentSession() {
        return session.withLock([](const auto& current) { return current; });
    }

    /// Runs the body with the terminal and its lock, or returns a default value without one.
    template <typename Body>
    auto withTerminal(Body&& body) -> std::invoke_result_t<Body&, Terminal&> {
        // A session that is replaced meanwhile dies here, after the lock is released.
        const std::shared_ptr<Session> current = currentSession();
        if (!current) return std::invoke_result_t<Body&, Terminal&>();
        return current->terminal->terminalLock.withLock([&] { return body(*current->terminal); });
    }

    /// Runs the body with the session, if there is one, under the render-state lock.
    template <typename Body>
    auto withRenderLock(Body&& body) -> std::invoke_result_t<Body&, Session*> {
        const std::shared_ptr<Session> before = currentSession();
        std::shared_ptr<Session> current; // if it is replaced meanwhile, it dies after the lock is released
        renderLock.lock(before ? before->terminal.get() : nullptr);
        const std::lock_guard guard(renderLock, std::adopt_lock);
        current = currentSession();
        return body(current.get());
    }
    /// The same, or a default value without a session.
    template <typename Body>
    auto withRenderState(Body&& body) -> std::invoke_result_t<Body&, Session&> {
        return withRenderLock([&](Session* current) {
            return current ? body(*current) : std::invoke_result_t<Body&, Session&>();
        });
    }

    bool replaceRenderer(std::shared_ptr<GpuTerminalRenderer> next, RendererSurface surface);
    bool handOver(const Session& current);
};

/// The former renderer dies after the lock is released.
bool TerminalRenderOwner::State::replaceRenderer(std::shared_ptr<GpuTerminalRenderer> next,
                                                 RendererSurface surface) {
    return withRenderLock([&](Session*) {
        if (renderer) {
            if (!renderer->frameSlot->try_acquire_for(std::chrono::seconds(5))) return false;
            renderer->frameSlot->release();
        }
        renderer.swap(next);
        rendererSurface = surface;
        return true;
    });
}

/// Gives the renderer its next frame. False without one.
bool TerminalRenderOwner::State::handOver(const Session& current) {
    if (!renderer || !current.snapshot().renderContext) return false;
    renderer->preparedSnapshot = current.sharedSnapshot();
    return true;
}

TerminalRenderOwner::TerminalRenderOwner()
    : watchdogUpdates_(std::make_shared<WatchdogUpdates>()), state_(std::make_unique<State>()) {}

TerminalRenderOwner::~TerminalRenderOwner() = default;

void TerminalRenderOwner::attach(std::shared_ptr<Terminal> terminal,
                                 std::shared_ptr<SelectionService> selection,
                                 std::shared_ptr<SearchService> search) {
    auto session = std::make_shared<TerminalRenderSession>(terminal, std::move(selection), std::move(search));
    state_->session.withLock([&](auto& current) { current.swap(session); });
    if (!session || session->terminal != terminal) watchdogUpdates_->take();
    state_->watchdog.bind(terminal);
    const TerminalVisibility visibility = state_->visibility.withLock([](auto current) { return current; });
    terminal->terminalLock.withLock([&] { terminal->setTerminalVisibility(visibility); });
}

// ---- Frames

std::optional<PreparedFrame> TerminalRenderOwner::prepare(const FramePreparationRequest& request) {
    return state_->withRenderState([&](TerminalRenderSession& session) {
        std::optional<PreparedFrame> frame = session.prepare(request, mailbox);
        if (frame) frame->needsGpuDisplay = state_->handOver(session);
        return frame;
    });
}

void TerminalRenderOwner::updateSnapshot(const FrameViewState& viewState) {
    state_->withRenderState([&](TerminalRenderSession& session) { session.updateSnapshot(viewState); });
}

bool TerminalRenderOwner::withSnapshot(const std::function<void(const TerminalSnapshot&)>& body) {
    return state_->withRenderState([&](TerminalRenderSession& session) {
        const bool hasSnapshot = session.snapshot().renderContext.has_value();
        if (hasSnapshot) body(session.snapshot());
        return hasSnapshot;
    });
}

std::optional<std::int64_t> TerminalRenderOwner::visualColumn(std::int64_t absoluteRow,
                                                              std::int64_t logicalColumn) {
    return state_->withRenderState([&](TerminalRenderSession& session) -> std::optional<std::int64_t> {
        const TerminalSnapshot::Row* row = session.snapshot().row(absoluteRow);
        if (!row || !row->bidiLayout) return std::nullopt;
        const std::vector<std::int64_t>& columns = row->bidiLayout->logicalToVisualCol;
        if (logicalColumn < 0 || logicalColumn >= std::ssize(columns)) return std::nullopt;
        return columns[static_cast<std::size_t>(logicalColumn)];
    });
}

std::shared_ptr<const BidiRowLayout> TerminalRenderOwner::rowLayout(std::int64_t absoluteRow) {
    return state_->withRenderState(
        [&](TerminalRenderSession& session) { return session.rowLayout(absoluteRow); });
}

// ---- The GPU renderer

bool TerminalRenderOwner::installRenderer(std::shared_ptr<GpuTerminalRenderer> renderer,
                                          RendererSurface surface) {
    return state_->replaceRenderer(std::move(renderer), surface);
}

bool TerminalRenderOwner::removeRenderer() {
    return state_->replaceRenderer(nullptr, RendererSurface::display);
}

bool TerminalRenderOwner::hasRenderer() {
    return state_->withRenderLock([&](auto*) { return state_->renderer != nullptr; });
}

void TerminalRenderOwner::drawWithRenderer(GpuDrawableFrame* drawable) {
    state_->withRenderLock([&](auto*) {
        if (state_->renderer) state_->renderer->draw(drawable);
    });
}

bool TerminalRenderOwner::prepareRendererSnapshot(const FrameViewState& viewState) {
    return state_->withRenderState([&](TerminalRenderSession& session) {
        if (state_->renderer) session.updateSnapshot(viewState);
        return state_->handOver(session);
    });
}

bool TerminalRenderOwner::hasPreparedRendererSnapshot() {
    return state_->withRenderLock(
        [&](auto*) { return state_->renderer && state_->renderer->preparedSnapshot != nullptr; });
}

void TerminalRenderOwner::discardRendererSnapshot() {
    state_->withRenderLock([&](auto*) {
        if (state_->renderer) state_->renderer->preparedSnapshot.reset();
    });
}

std::int64_t TerminalRenderOwner::completedRenderCount() {
    return state_->withRenderLock(
        [&](auto*) { return state_->renderer ? state_->renderer->completedRenderCount() : 0; });
}

std::optional<MainFrameEffects> TerminalRenderOwner::renderFrameOnRenderThread() {
    const std::optional<FramePreparationRequest> request = mailbox.takeRequest();
    if (!request) return std::nullopt;
    std::optional<PreparedFrame> frame = prepare(*request);
    // The frame before may still wait for the GPU, also when its program holds back what follows.
    state_->withRenderLock([&](auto*) {
        const bool isDrawnHere = state_->renderer && state_->rendererSurface == RendererSurface::layer;
        if (isDrawnHere && state_->renderer->preparedSnapshot) state_->renderer->draw(nullptr);
    });
    if (!frame) return std::nullopt;
    return std::move(frame->mainEffects);
}

// ---- Output

std::optional<bool> TerminalRenderOwner::feed(Bytes bytes, const std::function<void()>& whenPaused) {
    const std::shared_ptr<TerminalRenderSession> session = state_->currentSession();
    if (!session) return std::nullopt;
    FeedingTurns turns(*session->terminal, bytes);
    while (true) {
        const bool isHeldBack = takeTurn(*session, turns);
        if (turns.isDone()) return isHeldBack;
        if (whenPaused) whenPaused();
        turns.loadPicture();
        const auto current = state_->currentSession();
        if (!current || current->terminal != session->terminal) return isHeldBack;
    }
}

bool TerminalRenderOwner::takeTurn(TerminalRenderSession& session, FeedingTurns& turns) {
    Terminal& terminal = *session.terminal;
    std::unique_lock lock(terminal.terminalLock);
    session.search->invalidate();
    session.selection->keepWhileUnchanged([&] { turns.take(); });
    const bool isHeldBack = terminal.synchronizedOutput.active;
    const double timeout = terminal.synchronizedOutput.timeoutSeconds;
    const auto update = watchdogUpdates_->take();
    lock.unlock();
    if (update) state_->watchdog.update(update->active, update->generation, timeout);
    return isHeldBack;
}

void TerminalRenderOwner::scanUserInput(Bytes bytes) {
    state_->withTerminal([&](Terminal& terminal) { registerUserInput(terminal, bytes); });
}

// ---- Questions and orders of hosts

FrameTerminalSize TerminalRenderOwner::terminalDimensions() {
    return state_->withTerminal([](Terminal& terminal) {
        return FrameTerminalSize{.cols = terminal.cols(), .rows = terminal.rows()};
    });
}

std::vector<std::string> TerminalRenderOwner::visibleRowsText(std::int64_t start, std::int64_t end) {
    return state_->withTerminal([&](Terminal& terminal) {
        std::vector<std::string> texts;
        const std::int64_t top = terminal.buffer().yDisp();
        const std::int64_t last = std::min({end, terminal.rows(), terminal.buffer().lines().count() - top});
        for (std::int64_t row = std::max<std::int64_t>(start, 0); row < last; ++row)
            texts.push_back(rowText(terminal, top + row));
        return texts;
    });
}

TerminalViewStateSnapshot TerminalRenderOwner::terminalStateSnapshot() {
    return state_->withTerminal([](Terminal& terminal) {
        TerminalViewStateSnapshot snapshot{
            .dimensions = {.cols = terminal.cols(), .rows = terminal.rows()},
            .cursor = terminal.getCursorLocation(),
            .viewportRow = terminal.buffer().yDisp(),
            .bracketedPasteMode = terminal.modes.bracketedPaste,
            .currentBidiState = terminal.bidi,
            .bidiArrowKeySwap = terminal.bidiArrowKeySwap,
            .cursorStyle = terminal.options().cursorStyle,
            .ansi256PaletteStrategy = terminal.options().ansi256PaletteStrategy,
            .visibleRows = {},
        };
        const std::int64_t below = terminal.buffer().lines().count() - snapshot.viewportRow;
        for (std::int64_t row = 0; row < std::min(terminal.rows(), below); ++row)
            snapshot.visibleRows.push_back(visibleRow(terminal, row));
        return snapshot;
    });
}

std::optional<std::int64_t> TerminalRenderOwner::semanticPromptRow(PromptDirection direction) {
    return state_->withTerminal([&](Terminal& terminal) -> std::optional<std::int64_t> {
        Buffer& buffer = terminal.buffer();
        if (terminal.isCurrentBufferAlternate()) return std::nullopt;
        const std::int64_t step = direction == PromptDirection::previous ? -1 : 1;
        for (std::int64_t row = buffer.yDisp() + step; row >= 0 && row < buffer.lines().count(); row += step)
            if (buffer.semantics.rowKind(row) == SemanticPromptKind::initial) return row;
        return std::nullopt;
    });
}

std::optional<FrameChangedRange> TerminalRenderOwner::semanticCommandOutputRows(std::int64_t promptRow) {
    return state_->withTerminal([&](Terminal& terminal) -> std::optional<FrameChangedRange> {
        if (terminal.isCurrentBufferAlternate()) return std::nullopt;
        return terminal.buffer().semantics.commandOutputRows(promptRow).transform(
            [](RowRange rows) { return FrameChangedRange{.start = rows.first, .end = rows.last}; });
    });
}

void TerminalRenderOwner::updateColorScheme(TerminalColorScheme scheme, Notify notify) {
    state_->withTerminal([&](Terminal& terminal) {
        terminal.colors.scheme = scheme;
        if (notify == Notify::yes && terminal.modes.colorSchemeUpdates) reportColorScheme(terminal);
    });
}

void TerminalRenderOwner::notifyColorScheme() {
    state_->withTerminal([](Terminal& terminal) {
        if (terminal.modes.colorSchemeUpdates) reportColorScheme(terminal);
    });
}

void TerminalRenderOwner::setAnsi256PaletteStrategy(Ansi256PaletteStrategy strategy) {
    state_->withTerminal([&](Terminal& terminal) {
        terminal.setAnsi256PaletteStrategy(strategy);
        terminal.updateFullScreen();
    });
}

void TerminalRenderOwner::setMaximumBidiParagraphRows(std::int64_t rows) {
    state_->withTerminal([&](Terminal& terminal) {
        TerminalOptions options = terminal.options();
        options.maximumBidiParagraphRows = rows;
        terminal.setOptions(std::move(options));
        terminal.updateFullScreen();
    });
}

void TerminalRenderOwner::setVisibility(TerminalVisibility visibility) {
    state_->visibility.withLock([&](auto& current) { current = visibility; });
    state_->withTerminal([&](Terminal& terminal) { terminal.setTerminalVisibility(visibility); });
}

} // namespace cobaltine
