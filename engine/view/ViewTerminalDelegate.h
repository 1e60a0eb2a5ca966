#pragma once

#include "engine/frames/FrameDriver.h"
#include "engine/graphics/InlineImages.h"
#include "engine/model/Locked.h"
#include "engine/process/TerminalEventQueue.h"
#include "engine/terminal/MouseState.h"
#include "engine/terminal/TerminalDelegate.h"
#include "engine/view/ViewCalls.h"

#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <vector>

namespace cobaltine {

/// The default colours of a terminal as they are right now, whoever chose them.
struct TerminalColorsInUse {
    Color foreground = Color::defaultForeground;
    Color background = Color::defaultBackground;
    std::optional<Color> cursor; ///< a program's own
    bool areReversed = false;
};

/// Hears a view's terminal, on whatever thread that works, and never touches the widget: values wait in boxes
/// or travel to the main thread.
class ViewTerminalDelegate final : public TerminalDelegate {
  public:
    ViewTerminalDelegate(std::shared_ptr<const ViewToken> token, std::shared_ptr<FrameDriverSignal> frames);

    // Mirrors of the terminal, for whoever must not wait for its lock.
    Locked<MouseMode> mouseMode;
    Locked<bool> mouseShiftCapture;
    Locked<std::optional<MousePointerShape>> pointerShape;
    Locked<std::vector<TerminalProgramStatus>> programStatus;
    TerminalColorsInUse colors() const {
        return colors_.withLock([](const TerminalColorsInUse& current) { return current; });
    }
    /// What the view tells the terminal.
    Locked<std::optional<ImageScreen>> screen;
    Locked<KittyClipboardCapabilities> clipboardCapabilities;

    TerminalEventQueue events{viewCallQueue()};

    /// Who takes what the terminal says to its program, on the thread that says it. Without one the view's
    /// owner does, on the main thread. The caller holds the terminal's lock.
    void setProgram(std::function<void(Bytes)> program) { program_ = std::move(program); }

    /// Asks which bytes the program's line discipline acts on; none when that can't be read. The caller holds
    /// the terminal's lock.
    std::function<std::optional<std::set<std::uint8_t>>()> pasteControls;

    /// Hands the owner what waits for it, on the main thread.
    void deliverReplies(TerminalView& view) { deliver(*replies_, view); }

    /// Runs the body and returns what the terminal said meanwhile instead of sending it. The caller holds the
    /// terminal's lock.
    template <typename Body>
    std::vector<std::uint8_t> collecting(Body&& body) {
        collected_.emplace();
        body();
        return *std::exchange(collected_, std::nullopt);
    }

  private:
    void send(Terminal& source, Bytes data) override;
    void showCursor(Terminal&) override { requestFrame(); }
    void hideCursor(Terminal&) override { requestFrame(); }
    void cursorStyleChanged(Terminal&, CursorStyle) override { requestFrame(); }
    void setTerminalTitle(Terminal& source, std::string_view title) override;
    void bell(Terminal&) override { events.post(TerminalEvent::bell); }
    void sizeChanged(Terminal& source) override;
    void bufferActivated(Terminal&) override { events.post(TerminalEvent::bufferActivated); }
    void synchronizedOutputChanged(Terminal& source, bool active) override;
    std::optional<CellSize> cellSizeInPixels(Terminal&) override;
    void hostCurrentDirectoryUpdated(Terminal& source) override;
    void mouseModeChanged(Terminal& source) override;
    bool supportsMousePointerShape(Terminal&, MousePointerShape) override { return true; }
    void mousePointerShapeChanged(Terminal& source) override;
    void colorChanged(Terminal& source, std::optional<int>) override { copyColors(source); }
    void setForegroundColor(Terminal& source, const Color&) override { copyColors(source); }
    void setBackgroundColor(Terminal& source, const Color&) override { copyColors(source); }
    void setCursorColor(Terminal& source, const std::optional<Color>&) override { copyColors(source); }
    void copyColors(const Terminal& source);
    std::optional<std::vector<std::uint8_t>> windowCommand(Terminal& source,
                                                           const WindowManipulationCommand& command) override;
    void clipboardCopy(Terminal& source, KittyClipboardLocation location, Bytes content) override;
    bool clipboardReadRequest(Terminal& source, std::string_view selection) override;
    KittyClipboardCapabilities kittyClipboardCapabilities(Terminal&) override;
    bool kittyClipboardAvailableMimeTypes(
        Terminal& source, KittyClipboardLocation location,
        std::function<void(std::optional<std::vector<std::string>>)> completion) override;
    bool kittyClipboardRead(Terminal& source, KittyClipboardLocation location, std::string_view mimeType,
                            std::function<void(KittyClipboardReadResult)> completion) override;
    bool kittyClipboardWrite(Terminal& source, KittyClipboardLocation location,
                             const KittyClipboardWriteContent& content,
                             std::function<void(KittyClipboardWriteResult)> completion) override;
    bool
    kittyClipboardRequestPermission(Terminal& source, const KittyClipboardPermissionRequest& request,
                                    std::function<void(KittyClipboardPermissionResult)> completion) override;
    /// Has the view answer on the main thread. False when it can do nothing of the kind.
    template <typename Result, typename Body>
    bool askView(KittyClipboardAccess direction, KittyClipboardLocation location,
                 std::function<void(Result)> completion, Result withoutView, Body body);
    void notify(Terminal& source, std::string_view title, std::string_view body) override;
    void progressReport(Terminal& source, const ProgressReport& report) override;
    void programStatusChanged(Terminal& source, std::span<const TerminalProgramStatus> records) override;
    void iTermContent(Terminal& source, Bytes content) override;
    void imagesChanged(Terminal&) override { requestFrame(); }
    void createImage(Terminal& source, InlineImage& image, const ImagePlacement& placement) override;
    void createImageFromBitmap(Terminal& source, std::vector<std::uint8_t>& bytes, std::int64_t width,
                               std::int64_t height) override;

    void selectionChanged(Terminal&) override { requestFrame(); }
    std::set<std::uint8_t> terminalControlBytesForPaste(Terminal& source) override;

    void requestFrame() { frames_->signal(FrameEvent::dirty); }

    using ReplyBox = Locked<std::vector<std::uint8_t>>;
    static void deliver(ReplyBox& replies, TerminalView& view);

    const std::shared_ptr<const ViewToken> token_;
    const std::shared_ptr<FrameDriverSignal> frames_;
    ViewCalls calls_;
    mutable Locked<TerminalColorsInUse> colors_;
    std::function<void(Bytes)> program_;
    std::optional<std::vector<std::uint8_t>> collected_;
    const std::shared_ptr<ReplyBox> replies_ = std::make_shared<ReplyBox>(); ///< on their way to the owner
};

} // namespace cobaltine
