#pragma once

#include "engine/process/LocalProcess.h"
#include "engine/view/TerminalView.h"

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

class LocalProcessTerminalView;

/// The owner of a view that runs a program. Every call comes on the main thread.
class LocalProcessTerminalViewDelegate {
  public:
    virtual ~LocalProcessTerminalViewDelegate() = default;

    virtual void sizeChanged(LocalProcessTerminalView& source, std::int64_t newCols,
                             std::int64_t newRows) = 0;
    virtual void setTerminalTitle(LocalProcessTerminalView& source, std::string_view title) = 0;
    virtual void hostCurrentDirectoryUpdate(LocalProcessTerminalView& source,
                                            const std::optional<std::string>& directory) = 0;
    /// There is no exit code when a signal ended the program. Another one may be started from here.
    virtual void processTerminated(LocalProcessTerminalView& source, std::optional<int> exitCode) = 0;

    virtual void processFailedToStart(LocalProcessTerminalView&, const LocalProcessError&) {}
    virtual void programStatusChanged(LocalProcessTerminalView&, std::span<const TerminalProgramStatus>) {}
    virtual void selectionFinished(LocalProcessTerminalView&) {}
    virtual void bellRang(LocalProcessTerminalView& source, BellStyle style);
    /// A program wants to read the clipboard. The answer may come later, on the main thread, and holds
    /// until the program ends, or a yes is taken back.
    virtual void clipboardReadRequested(LocalProcessTerminalView&,
                                        const std::function<void(bool isAllowed)>& answer) {
        answer(false);
    }
    // Like those of `TerminalViewDelegate`.
    virtual KittyClipboardCapabilities kittyClipboardCapabilities(LocalProcessTerminalView&) { return {}; }
    virtual std::optional<std::vector<std::string>>
    kittyClipboardAvailableMimeTypes(LocalProcessTerminalView&, KittyClipboardLocation) {
        return {};
    }
    virtual std::optional<KittyClipboardReadResult>
    kittyClipboardRead(LocalProcessTerminalView&, KittyClipboardLocation,
                       [[maybe_unused]] std::string_view mimeType) {
        return {};
    }
    virtual KittyClipboardWriteResult kittyClipboardWrite(LocalProcessTerminalView&, KittyClipboardLocation,
                                                          const KittyClipboardWriteContent&) {
        return KittyClipboardWriteResult::unsupported;
    }
    virtual void
    kittyClipboardRequestPermission(LocalProcessTerminalView&, const KittyClipboardPermissionRequest&,
                                    const std::function<void(KittyClipboardPermissionResult)>& answer) {
        answer({});
    }
    virtual void progressReported(LocalProcessTerminalView&, const ProgressReport&) {}
    virtual void notificationPosted(LocalProcessTerminalView&, [[maybe_unused]] std::string_view title,
                                    [[maybe_unused]] std::string_view body) {}
};

/// A terminal view that runs a program on a pseudo-terminal.
class LocalProcessTerminalView : public TerminalView, protected TerminalViewDelegate {
  public:
    using TerminalView::send;

    explicit LocalProcessTerminalView(Options options, QWidget* parent = nullptr);
    explicit LocalProcessTerminalView(QWidget* parent = nullptr)
        : LocalProcessTerminalView(Options{}, parent) {}
    ~LocalProcessTerminalView() override;

    LocalProcess& process() const;
    LocalProcessTerminalViewDelegate* processDelegate() const;
    void setProcessDelegate(LocalProcessTerminalViewDelegate* delegate);

    /// A program that runs already goes on, and nobody hears of the call.
    void startProcess(const LocalProcess::Program& program);
    void terminate();
    /// A program that may read the clipboard has to ask again.
    void takeBackClipboard();

    /// Called after each batch of output, on the thread that parsed it.
    void setProcessOutputHandler(std::function<void()> handler);
    void setHostLogging(std::optional<std::string> directory);

  protected:
    /// Everything that the user types or pastes, and the text of `send`, one call for each key or paste, in
    /// the user's order. This form hands it to the program; one that doesn't call it sends nothing. What the
    /// terminal answers by itself never comes here.
    void send(TerminalView& source, Bytes data) override;

    void sizeChanged(TerminalView& source, std::int64_t newCols, std::int64_t newRows) override;
    void setTerminalTitle(TerminalView& source, std::string_view title) override;
    void hostCurrentDirectoryUpdate(TerminalView& source,
                                    const std::optional<std::string>& directory) override;
    void scrolled(TerminalView& source, double position) override;
    void rangeChanged(TerminalView& source, std::int64_t startY, std::int64_t endY) override;
    void bell(TerminalView& source, BellStyle style) override;
    void clipboardCopy(TerminalView& source, KittyClipboardLocation location, Bytes content) override;
    void clipboardReadRequested(TerminalView& source,
                                const std::function<void(bool isAllowed)>& answer) override;
    std::optional<std::vector<std::uint8_t>> clipboardRead(TerminalView& source,
                                                           KittyClipboardLocation location) override;
    KittyClipboardCapabilities kittyClipboardCapabilities(TerminalView& source) override;
    std::optional<std::vector<std::string>>
    kittyClipboardAvailableMimeTypes(TerminalView& source, KittyClipboardLocation location) override;
    std::optional<KittyClipboardReadResult> kittyClipboardRead(TerminalView& source,
                                                               KittyClipboardLocation location,
                                                               std::string_view mimeType) override;
    KittyClipboardWriteResult kittyClipboardWrite(TerminalView& source, KittyClipboardLocation location,
                                                  const KittyClipboardWriteContent& content) override;
    void kittyClipboardRequestPermission(
        TerminalView& source, const KittyClipboardPermissionRequest& request,
        const std::function<void(KittyClipboardPermissionResult)>& answer) override;
    void programStatusChanged(TerminalView& source, std::span<const TerminalProgramStatus> records) override;
    void selectionFinished(TerminalView& source) override;
    void progressReport(TerminalView& source, const ProgressReport& report) override;
    void notification(TerminalView& source, std::string_view title, std::string_view body) override;

    void showEvent(QShowEvent* event) override;

  private:
    void processTerminated(std::optional<int> exitCode);
    void processFailedToStart(const LocalProcessError& error);
    winsize windowSize() const;
    void syncWindowSize();

    class Adapter;
    const std::shared_ptr<Adapter> adapter_;
    const std::shared_ptr<LocalProcess> process_;
    LocalProcessTerminalViewDelegate* processDelegate_ = nullptr;
};

} // namespace cobaltine
