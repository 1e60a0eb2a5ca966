/*
 * Joins a terminal to the program running on it. Output comes in at dataReceived, which feeds it
 * to the terminal turn by turn; the terminal's answers and size changes come back through the
 * delegate functions and go on to the process. What the user types is noted with the terminal and
 * then sent to the process. The terminal is guarded by its own lock, while callbackLock_ keeps
 * output and the two program events apart, and is taken before the terminal's lock. connect has to
 * run before anything that sends, since process_ is null until then.
 */
#include "engine/process/HeadlessTerminal.h"

#include "engine/graphics/FeedingTurns.h"
#include "engine/reports/OscServices.h"
#include "engine/reports/PromptClicks.h"
#include "platform/SerialQueue.h"

#include <algorithm>
#include <limits>

namespace cobaltine {

namespace {

// The shift makes this 268435456 bytes, and it bounds the sum over the kept images, not a single
// one.
constexpr std::size_t maximumImageBytes = 256 << 20;

/// Takes the lock for callers who may hold it already.
template <typename Body>
decltype(auto) withTerminalLocked(Terminal& terminal, Body&& body) {
    // Whoever took the lock also releases it: when this thread has it already, the body runs
    // without touching it.
    if (terminal.terminalLock.isHeldByCurrentThread()) return body();
    return terminal.terminalLock.withLock(body);
}

} // namespace

// The terminal gets `this` and the options from setup_, so setup_ must stay declared before queue_
// and terminal_. The process has to wait for connect, because no shared pointer to this object
// exists yet.
HeadlessTerminal::HeadlessTerminal(Setup setup)
    : setup_(std::move(setup)),
      queue_(setup_.queue ? setup_.queue : std::make_shared<platform::SerialQueue>("cobaltine-headless")),
      terminal_(std::make_shared<Terminal>(this, setup_.options)) {}

// self_ is weak, so that the object does not keep itself alive; dataReceived also reads its count
// to see whether others still hold it.
void HeadlessTerminal::connect(const std::shared_ptr<HeadlessTerminal>& self) {
    self_ = self;
    process_ = std::make_shared<LocalProcess>(self, queue_, setup_.delivery);
}

void HeadlessTerminal::disconnect() {
    withTerminalLocked(*terminal_, [&] { terminal_->setDelegate(nullptr); });
}

void HeadlessTerminal::send(Bytes data) {
    // Noting comes first, so with direct delivery the terminal has registered the input before the
    // program can answer it.
    noteInput(data);
    process_->send(data);
}

void HeadlessTerminal::send(std::string_view text) {
    send(Bytes(reinterpret_cast<const std::uint8_t*>(text.data()), text.size()));
}

void HeadlessTerminal::send(Bytes data, LocalProcess::Completion completion) {
    noteInput(data);
    process_->send(data, std::move(completion));
}

void HeadlessTerminal::noteInput(Bytes data) {
    if (setup_.delivery == LocalProcess::Delivery::direct)
        return terminal_->terminalLock.withLock([&] { registerUserInput(*terminal_, data); });
    // The caller may hold the lock, and output that came before may still wait on the queue.
    queue_->async([weak = std::weak_ptr(terminal_), bytes = std::vector(data.begin(), data.end())] {
        // The task owns a copy of the bytes, as the caller's view may be gone when it runs. It
        // holds the terminal weakly and does nothing once that is gone.
        const std::shared_ptr<Terminal> terminal = weak.lock();
        if (terminal) terminal->terminalLock.withLock([&] { registerUserInput(*terminal, bytes); });
    });
}

void HeadlessTerminal::changeScrollback(std::optional<std::int64_t> lines) {
    withTerminalLocked(*terminal_, [&] { terminal_->changeScrollback(lines); });
}

void HeadlessTerminal::setTerminalVisibility(TerminalVisibility visibility) {
    terminal_->terminalLock.withLock([&] { terminal_->setTerminalVisibility(visibility); });
}

void HeadlessTerminal::updatePixelGeometry(CellSize cell) {
    terminal_->terminalLock.withLock([&] { terminal_->updatePixelGeometry(cell); });
}

// These are the terminal's own answers, not typing, so they go out without noteInput.
void HeadlessTerminal::send(Terminal&, Bytes data) {
    process_->send(data);
}

void HeadlessTerminal::sizeChanged(Terminal&) {
    process_->updateWindowSize(getWindowSize());
}

void HeadlessTerminal::hostCurrentDirectoryUpdated(Terminal& source) {
    dir = source.hostCurrentDirectory;
}

void HeadlessTerminal::createImageFromBitmap(Terminal&, std::vector<std::uint8_t>& bytes, std::int64_t width,
                                             std::int64_t height) {
    // The pixels are moved, not copied, which leaves the caller's vector empty.
    images.push_back({std::move(bytes), width, height});
    // Perhaps nobody ever takes them, and a program may send any number.
    const auto isTooMuch = [kept = std::size_t{0}](const Bitmap& image) mutable {
        // Called from the newest image backwards, it adds up sizes and is true at the first image
        // that takes the sum over the limit.
        return (kept += image.bytes.size()) > maximumImageBytes;
    };
    // base() points just behind the image found, so that image and all older ones go. With three
    // images of 100 MiB the sums are 100, 200 and 300, so the oldest is dropped and two stay. If
    // the limit holds, base() is begin() and nothing is erased; a single image over the limit goes
    // itself.
    images.erase(images.begin(), std::find_if(images.rbegin(), images.rend(), isTooMuch).base());
}

void HeadlessTerminal::dataReceived(Bytes data) {
    FeedingTurns turns(*terminal_, data);
    while (!turns.isDone()) {
        {
            // Both locks are given back after each turn, which lets other threads reach the
            // terminal during a long output.
            const std::lock_guard guard(callbackLock_);
            terminal_->terminalLock.withLock([&] { turns.take(); });
        }
        // Runs with neither lock held, so loading does not block users of the terminal.
        turns.loadPicture();
        // The caller's reference must not keep a program going that everybody else has done with.
        if (!turns.isDone() && self_.use_count() <= 1) return;
    }
}

void HeadlessTerminal::processFailedToStart(LocalProcess& source, const LocalProcessError& error) {
    // The lock is recursive, so a callback that leads back into another of these functions on the
    // same thread does not block itself.
    const std::lock_guard guard(callbackLock_);
    if (setup_.onLaunchFailure) {
        setup_.onLaunchFailure(error);
    } else {
        LocalProcessDelegate::processFailedToStart(source, error);
    }
}

void HeadlessTerminal::processTerminated(LocalProcess&, std::optional<int> exitCode) {
    const std::lock_guard guard(callbackLock_);
    // The terminal's lock is released before onEnd is called, so the callback may take it.
    terminal_->terminalLock.withLock([&] {
        terminal_->graphics->programEnded();
        programStatusProcessExited(*terminal_);
        resetMousePointerShapes(*terminal_);
        terminal_->returnToHostColumns();
    });
    if (setup_.onEnd) setup_.onEnd(exitCode);
}

winsize HeadlessTerminal::getWindowSize() {
    return withTerminalLocked(*terminal_, [&] {
        // Stands in for both pixel sizes when the size of a cell is not known.
        constexpr std::int64_t unknown = 16;
        const std::optional<CellSize> cell = cellSizeInPixels(*terminal_);
        const auto number = [](std::int64_t value) {
            // A plain cast would wrap: 70000 would become 4464, while the cap makes it 65535.
            constexpr std::int64_t largest = std::numeric_limits<unsigned short>::max();
            return static_cast<unsigned short>(std::min(value, largest));
        };
        return winsize{.ws_row = number(terminal_->rows()),
                       .ws_col = number(terminal_->cols()),
                       .ws_xpixel = number(cell ? cell->width * terminal_->cols() : unknown),
                       .ws_ypixel = number(cell ? cell->height * terminal_->rows() : unknown)};
    });
}

} // namespace cobaltine
