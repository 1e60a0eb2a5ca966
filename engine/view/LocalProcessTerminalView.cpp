#include "engine/view/LocalProcessTerminalView.h"

#include "engine/reports/OscServices.h"
#include "engine/selection/SearchService.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/Text.h"

#include <algorithm>
#include <limits>

namespace cobaltine {

namespace {

/// Where the desktop has no primary selection, its clipboard serves.
platform::Pasteboard& pasteboard(const CopyAndPaste& boards, KittyClipboardLocation location) {
    platform::Pasteboard& board = boards.pasteboard(location);
    return board.exists() ? board : *boards.selectionPasteboard;
}

} // namespace

/// Hears the process on the threads that read its output. Lives on while a batch is being parsed, also when
/// the view is gone.
class LocalProcessTerminalView::Adapter final : public LocalProcessDelegate {
  public:
    explicit Adapter(LocalProcessTerminalView& view)
        : view_(&view), token_(view.parts().token), output_(view.parts().output) {}

    LockedVoidCallback outputHandler;
    Locked<winsize> size;

  private:
    void dataReceived(Bytes data) override {
        output_->feed(data);
        outputHandler.invoke();
    }
    winsize getWindowSize() override {
        return size.withLock([](const winsize& current) { return current; });
    }
    void processTerminated(LocalProcess&, std::optional<int> exitCode) override {
        if (token_->view) view_->processTerminated(exitCode);
    }
    void processFailedToStart(LocalProcess&, const LocalProcessError& error) override {
        if (token_->view) view_->processFailedToStart(error);
    }

    LocalProcessTerminalView* const view_;
    const std::shared_ptr<const ViewToken> token_; ///< tells on the main thread whether there is a view
    const std::shared_ptr<ViewOutput> output_;
};

LocalProcessTerminalView::LocalProcessTerminalView(Options options, QWidget* parent)
    : TerminalView(std::move(options), parent),
      adapter_(std::make_shared<Adapter>(*this)),
      process_(std::make_shared<LocalProcess>(adapter_, viewCallQueue(), LocalProcess::Delivery::direct)) {
    parts().ownerRegistersInput = true;
    parts().links.resolvesAgainstShellDirectory = true;
    parts().locked([&](Terminal&) {
        parts().delegate.setProgram([process = std::weak_ptr(process_)](Bytes data) {
            if (const auto running = process.lock()) running->send(data);
        });
        parts().delegate.pasteControls = [process = std::weak_ptr(process_)] {
            const auto running = process.lock();
            return running ? running->terminalControlBytesForPaste() : std::nullopt;
        };
    });
    adapter_->size.withLock([&](winsize& size) { size = windowSize(); });
    setTerminalDelegate(this);
}

/// The view is its own owner, and already half gone.
LocalProcessTerminalView::~LocalProcessTerminalView() {
    setTerminalDelegate(nullptr);
    parts().disconnect();
}

LocalProcess& LocalProcessTerminalView::process() const {
    return *process_;
}
LocalProcessTerminalViewDelegate* LocalProcessTerminalView::processDelegate() const {
    return processDelegate_;
}
void LocalProcessTerminalView::setProcessDelegate(LocalProcessTerminalViewDelegate* delegate) {
    processDelegate_ = delegate;
    refreshKittyClipboardCapabilities();
}

void LocalProcessTerminalView::startProcess(const LocalProcess::Program& program) {
    adapter_->size.withLock([size = windowSize()](winsize& current) { current = size; });
    setAcceptsProgressReports(true);
    process_->startProcess(program);
}
void LocalProcessTerminalView::terminate() {
    process_->terminate();
}
void LocalProcessTerminalView::takeBackClipboard() {
    parts().clipboard.takeBack();
}
void LocalProcessTerminalView::setProcessOutputHandler(std::function<void()> handler) {
    adapter_->outputHandler.set(std::move(handler));
}
void LocalProcessTerminalView::setHostLogging(std::optional<std::string> directory) {
    process_->setHostLogging(std::move(directory));
}

void LocalProcessTerminalView::send(TerminalView&, Bytes data) {
    renderOwner().scanUserInput(data);
    process_->send(data);
}

// ---- The window's size

winsize LocalProcessTerminalView::windowSize() const {
    const FrameTerminalSize grid = terminalDimensions();
    const TerminalDelegate::CellSize cell = parts().size.geometry().cellPixels;
    const auto number = [](std::int64_t value) {
        constexpr std::int64_t largest = std::numeric_limits<unsigned short>::max();
        return static_cast<unsigned short>(std::min(value, largest));
    };
    return {.ws_row = number(grid.rows),
            .ws_col = number(grid.cols),
            .ws_xpixel = number(grid.cols * cell.width),
            .ws_ypixel = number(grid.rows * cell.height)};
}

/// Remembered without a program, too, for the next one.
void LocalProcessTerminalView::syncWindowSize() {
    const winsize size = windowSize();
    const bool hasChanged = adapter_->size.withLock([&](winsize& current) {
        const auto fields = [](const winsize& one) {
            return std::tuple(one.ws_row, one.ws_col, one.ws_xpixel, one.ws_ypixel);
        };
        return fields(std::exchange(current, size)) != fields(size);
    });
    if (hasChanged) process_->updateWindowSize(size);
}

void LocalProcessTerminalView::showEvent(QShowEvent* event) {
    TerminalView::showEvent(event);
    syncWindowSize();
}

// ---- The end of a program

void LocalProcessTerminalView::processTerminated(std::optional<int> exitCode) {
    parts().locked([&](Terminal& terminal) {
        programStatusProcessExited(terminal);
        parts().search->invalidate(); // the other screen may come back
        terminal.programEnded();
    });
    parts().clipboard.programEnded();
    parts().frames.request();
    setAcceptsProgressReports(false);
    endProgressReport();
    if (processDelegate_) processDelegate_->processTerminated(*this, exitCode);
}

void LocalProcessTerminalView::processFailedToStart(const LocalProcessError& error) {
    feed("\r\nProcess launch failed: " + description(error) + "\r\n");
    if (processDelegate_) processDelegate_->processFailedToStart(*this, error);
}

// ---- What goes on to the owner

void LocalProcessTerminalViewDelegate::bellRang(LocalProcessTerminalView& source, BellStyle style) {
    if (playsSound(style)) source.desktop().beep();
}

void TerminalViewDelegate::bell(TerminalView& source) {
    source.desktop().beep();
}

void LocalProcessTerminalView::sizeChanged(TerminalView&, std::int64_t newCols, std::int64_t newRows) {
    syncWindowSize();
    if (processDelegate_) processDelegate_->sizeChanged(*this, newCols, newRows);
}
void LocalProcessTerminalView::setTerminalTitle(TerminalView&, std::string_view title) {
    if (processDelegate_) processDelegate_->setTerminalTitle(*this, title);
}
void LocalProcessTerminalView::hostCurrentDirectoryUpdate(TerminalView&,
                                                          const std::optional<std::string>& directory) {
    if (processDelegate_) processDelegate_->hostCurrentDirectoryUpdate(*this, directory);
}
void LocalProcessTerminalView::scrolled(TerminalView&, double) {}
void LocalProcessTerminalView::rangeChanged(TerminalView&, std::int64_t, std::int64_t) {}
void LocalProcessTerminalView::bell(TerminalView& source, BellStyle style) {
    if (processDelegate_) return processDelegate_->bellRang(*this, style);
    TerminalViewDelegate::bell(source, style);
}
/// Text only.
void LocalProcessTerminalView::clipboardCopy(TerminalView&, KittyClipboardLocation location, Bytes content) {
    const std::string_view text(reinterpret_cast<const char*>(content.data()), content.size());
    if (platform::isValidUtf8(text)) pasteboard(parts().pointer.clipboard, location).setText(text);
}
void LocalProcessTerminalView::clipboardReadRequested(TerminalView&,
                                                      const std::function<void(bool isAllowed)>& answer) {
    if (!processDelegate_) return answer(false);
    processDelegate_->clipboardReadRequested(*this, answer);
}
std::optional<std::vector<std::uint8_t>>
LocalProcessTerminalView::clipboardRead(TerminalView&, KittyClipboardLocation location) {
    auto text = pasteboard(parts().pointer.clipboard, location).text();
    // Often nothing is selected, and an editor waits for the answer.
    if (location == KittyClipboardLocation::primary && !text) text.emplace();
    return text.transform(
        [](const std::string& copied) { return std::vector<std::uint8_t>(copied.begin(), copied.end()); });
}
KittyClipboardCapabilities LocalProcessTerminalView::kittyClipboardCapabilities(TerminalView&) {
    return processDelegate_ ? processDelegate_->kittyClipboardCapabilities(*this)
                            : KittyClipboardCapabilities();
}
std::optional<std::vector<std::string>>
LocalProcessTerminalView::kittyClipboardAvailableMimeTypes(TerminalView&, KittyClipboardLocation location) {
    return processDelegate_ ? processDelegate_->kittyClipboardAvailableMimeTypes(*this, location)
                            : std::nullopt;
}
std::optional<KittyClipboardReadResult>
LocalProcessTerminalView::kittyClipboardRead(TerminalView&, KittyClipboardLocation location,
                                             std::string_view mimeType) {
    return processDelegate_ ? processDelegate_->kittyClipboardRead(*this, location, mimeType) : std::nullopt;
}
KittyClipboardWriteResult
LocalProcessTerminalView::kittyClipboardWrite(TerminalView&, KittyClipboardLocation location,
                                              const KittyClipboardWriteContent& content) {
    return processDelegate_ ? processDelegate_->kittyClipboardWrite(*this, location, content)
                            : KittyClipboardWriteResult::unsupported;
}
void LocalProcessTerminalView::kittyClipboardRequestPermission(
    TerminalView&, const KittyClipboardPermissionRequest& request,
    const std::function<void(KittyClipboardPermissionResult)>& answer) {
    if (!processDelegate_) return answer({});
    processDelegate_->kittyClipboardRequestPermission(*this, request, answer);
}
void LocalProcessTerminalView::programStatusChanged(TerminalView&,
                                                    std::span<const TerminalProgramStatus> records) {
    if (processDelegate_) processDelegate_->programStatusChanged(*this, records);
}
void LocalProcessTerminalView::selectionFinished(TerminalView&) {
    if (processDelegate_) processDelegate_->selectionFinished(*this);
}
void LocalProcessTerminalView::progressReport(TerminalView&, const ProgressReport& report) {
    if (processDelegate_) processDelegate_->progressReported(*this, report);
}
void LocalProcessTerminalView::notification(TerminalView&, std::string_view title, std::string_view body) {
    if (processDelegate_) processDelegate_->notificationPosted(*this, title, body);
}

} // namespace cobaltine
