#pragma once

#include "engine/frames/GpuSettings.h"
#include "engine/frames/LinkHighlightMode.h"
#include "engine/frames/PreparedFrame.h"
#include "engine/frames/TerminalRenderOwner.h"
#include "engine/gpu/GpuError.h"
#include "engine/gpu/GpuSurfaceComparison.h"
#include "engine/interaction/EditCommand.h"
#include "engine/model/Bytes.h"
#include "engine/reports/MousePointerShape.h"
#include "engine/selection/SearchPattern.h"
#include "engine/terminal/TerminalOptions.h"
#include "engine/view/KeyInDelivery.h"
#include "engine/view/KeyboardSettings.h"
#include "engine/view/TerminalLocalLinkResolution.h"
#include "engine/view/TerminalViewDelegate.h"
#include "platform/Color.h"
#include "platform/qt/Desktop.h"
#include "platform/text/Font.h"

#include <QWidget>

#include <chrono>
#include <cstdint>
#include <expected>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

enum class ScrollerStyle : std::uint8_t { legacy, overlay };

struct AppearanceSettings;
enum class LinkReporting : std::uint8_t;
struct PointerSettings;
class SearchService;
class SelectionService;
class Terminal;
class TerminalOperations;
struct TerminalViewDiagnostics;
class TerminalFindBar;

/// Shows a terminal in a window, and gives it a keyboard.
///
/// All of it belongs to the main thread, except where something else is said. Never call it with the
/// terminal's lock held. An owner may run an event loop in any of its calls; if it closes the view from
/// there, it uses the view's `deleteLater`, which waits for the call.
class TerminalView : public QWidget {
  public:
    /// Those of a terminal in a window: a picture may fill it at any scale.
    static TerminalOptions defaultOptions();
    struct Options {
        platform::Font font = platform::Font::monospaced(13);
        TerminalOptions terminal = defaultOptions();
    };
    explicit TerminalView(Options options, QWidget* parent = nullptr);
    explicit TerminalView(QWidget* parent = nullptr) : TerminalView(Options{}, parent) {}
    ~TerminalView() override;

    /// The owner, who isn't owned.
    TerminalViewDelegate* terminalDelegate() const;
    void setTerminalDelegate(TerminalViewDelegate* delegate);

    /// Ends frames, timers and reports for good, ahead of the view itself. Calling it again does nothing.
    /// False when a frame is in flight for too long; call it again then.
    virtual bool updateUiClosed();

    // ---- The terminal

    const std::shared_ptr<Terminal>& terminal() const;
    SelectionService& selection() const;
    SearchService& search() const;
    TerminalRenderOwner& renderOwner() const;
    /// All that can be done with the terminal and asked of it.
    TerminalOperations& operations() const;

    // ---- Input and output

    /// Output for the screen, as if a program had written it. From any thread.
    void feed(Bytes data);
    void feed(std::string_view text);
    /// Input for the program, on the road of what the user types. From any thread.
    void send(Bytes data);
    void send(std::string_view text);
    /// The key whose bytes are being delivered right now; none for everything else.
    const KeyInDelivery* keyInDelivery() const;
    KeyboardSettings& keyboardSettings();

    // ---- The mouse and the clipboard

    PointerSettings pointerSettings() const;
    void setPointerSettings(const PointerSettings& settings);
    bool isEnabled(EditCommand command) const;
    void perform(EditCommand command);
    /// What is selected; none while nothing is.
    std::optional<std::string> selectedText() const;
    /// Sends a text in a form that can do no more than the user's own keys.
    void pasteText(std::string_view text);
    void pastePrimarySelection();
    /// Sends what is pasted as an event to a program that asked for that. True when it did, and no text may
    /// be pasted.
    bool kittyPasteEventPossible(KittyClipboardLocation location);
    /// The owner's answer has changed.
    void refreshKittyClipboardCapabilities();
    /// For pointers that feel how hard they are pressed: the word under a press of stage 2 is selected.
    void changePressure(std::int64_t stage, float pressure);
    /// Where no link is under it.
    virtual MousePointerShape pointerShape(platform::KeyModifiers modifiers) const;

    // ---- Finding text. The user has the commands and the bar of `perform`.

    /// Selects the next match, from the selection on; false when there is none.
    bool findNext(const SearchPattern& pattern, bool scrollToResult = true);
    bool findPrevious(const SearchPattern& pattern, bool scrollToResult = true);
    struct SearchMatchSummary {
        std::int64_t index = 0; ///< of the selected match, from 1; 0 when it isn't counted
        std::int64_t total = 0; ///< up to the limit
    };
    SearchMatchSummary searchMatchSummary(const SearchPattern& pattern, std::int64_t limit);
    void clearSearch();
    void clearSearchHighlights();
    /// Makes a bar in place of the view's own. The view owns it.
    void setFindBarProvider(std::function<TerminalFindBar*()> provider);
    /// None while it isn't shown.
    QWidget* findBar() const;

    // ---- Links

    LinkHighlightMode linkHighlightMode() const;
    void setLinkHighlightMode(LinkHighlightMode mode);
    LinkReporting linkReporting() const;
    void setLinkReporting(LinkReporting reporting);
    /// That under the pointer.
    const std::optional<std::string>& lastReportedLink() const;
    /// Otherwise a relative path leads on from where this program was started.
    bool resolvesLinksAgainstShellDirectory() const;
    void setResolvesLinksAgainstShellDirectory(bool on);
    /// The functions below would answer differently now.
    void invalidateLocalLinkResolution();

    /// Whether text that looks like a link, or that a program calls one, is a link at all.
    virtual bool isLink(std::string_view link) const;
    /// Whether a click would open the link, as far as that is known.
    virtual bool pointerShowsHand(std::string_view link, bool isExplicit) const;
    /// What a path means. The shell's directory is empty when it isn't known.
    virtual TerminalLocalLinkResolution resolveLocalLink(const std::string& link,
                                                         const std::string& shellDirectory) const;
    /// Opens an address or a path, as far as that is safe.
    static void openDefaultLink(const std::string& link);

    // ---- Scrolling

    /// From 0, the oldest line, to 1, the live screen.
    double scrollPosition() const;
    void scrollToPosition(double position);
    /// How much of the text is in view; never less than a hundredth.
    double scrollThumbsize() const;
    bool canScroll() const;
    enum class Notify : std::uint8_t { no, yes };
    void scrollTo(std::int64_t row, Notify accessibility = Notify::yes);
    void scrollUp(std::int64_t lines);
    void scrollDown(std::int64_t lines);
    /// On the alternate screen the page keys are the program's.
    void pageUp();
    void pageDown();
    /// Comes back to the live screen when the caret isn't seen.
    void ensureCaretIsVisible();
    /// The legacy look takes some room from the text, the overlay look is there only while the text moves.
    ScrollerStyle scrollerStyle() const;
    void setScrollerStyle(ScrollerStyle style);

    // ---- What a host asks

    FrameTerminalSize terminalDimensions() const;
    /// Rows as shown, from `start` up to, but without, `end`.
    std::vector<std::string> visibleRowsText(std::int64_t start, std::int64_t end) const;
    TerminalViewStateSnapshot terminalStateSnapshot() const;

    // ---- Colours

    /// Those that text and ground have right now. A new one takes the place of what a program chose, too.
    platform::Color nativeForegroundColor() const;
    void setNativeForegroundColor(const platform::Color& color);
    /// Programs learn from its brightness whether they run in a light or a dark window.
    platform::Color nativeBackgroundColor() const;
    void setNativeBackgroundColor(const platform::Color& color);
    /// The ground's, from 0 to 1. Seen only in windows with `Qt::WA_TranslucentBackground`.
    double backgroundOpacity() const;
    void setBackgroundOpacity(double opacity);
    /// The colours of the desktop.
    void configureNativeColors();
    /// While none was set, the caret is painted in the colour of text.
    platform::Color caretColor() const;
    void setCaretColor(const platform::Color& color);
    std::optional<platform::Color> caretTextColor() const;
    void setCaretTextColor(const std::optional<platform::Color>& color);
    const AppearanceSettings& appearanceSettings() const;
    void setAppearanceSettings(const AppearanceSettings& settings);

    // ---- Progress and bell

    /// What the bar along the upper edge shows.
    const std::optional<ProgressReport>& currentProgressReport() const;
    void endProgressReport();
    bool acceptsProgressReports() const;
    void setAcceptsProgressReports(bool on);
    /// How long a report is shown without another one; none for ever.
    std::optional<std::chrono::duration<double>> progressReportTimeout() const;
    void setProgressReportTimeout(std::optional<std::chrono::duration<double>> timeout);
    /// None: the desktop's accent. Pauses and errors have colours of their own.
    std::optional<platform::Color> progressBarColor() const;
    void setProgressBarColor(const std::optional<platform::Color>& color);

    BellStyle bellStyle() const;
    void setBellStyle(BellStyle style);
    /// The view itself never makes a sound.
    void playDefaultBell();
    void flashVisualBell();

    // ---- Font and size

    const platform::Font& terminalFont() const;
    void setTerminalFont(const platform::Font& font);
    /// The font of a new view again; the selection stays.
    void resetFontSize();
    const std::vector<platform::Font>& fallbackFonts() const;
    void setFallbackFonts(std::vector<platform::Font> fonts);
    double lineSpacing() const;
    void setLineSpacing(double spacing);
    /// The size at which the view shows exactly this grid.
    QSizeF sizeFor(std::int64_t cols, std::int64_t rows) const;

    // ---- Frames and the caret

    /// Without the keyboard the caret is an outline and doesn't blink, unless this is off.
    bool caretViewTracksFocus() const;
    void setCaretViewTracksFocus(bool on);
    bool cursorBlinkResetsOnInput() const;
    void setCursorBlinkResetsOnInput(bool on);
    bool suspendsRenderingWhenNotVisible() const;
    void setSuspendsRenderingWhenNotVisible(bool on);
    bool notifyUpdateChanges() const; ///< the owner hears which rows changed
    void setNotifyUpdateChanges(bool on);
    bool fontSmoothing() const;
    void setFontSmoothing(bool on);
    void requestRedraw();
    /// Called after each painting of any view, on the main thread.
    static void setOnFramePresented(std::function<void()> handler);
    /// Where the caret stands now, in points from the view's lower left corner; none without a line there.
    std::optional<platform::Rect> liveCaretRect() const;
    /// Where it was painted last, or stands now while the GPU draws it; empty when it isn't shown.
    platform::Rect caretFrame() const;

    // ---- What the view does

    TerminalViewDiagnostics diagnostics() const;
    void resetDiagnostics();

    // ---- Drawing with the GPU

    /// Frames are drawn by the GPU then, away from the main thread, and look the same.
    std::expected<void, GpuError> setUseGpu(bool on);
    bool isUsingGpuRenderer() const;
    /// Whether a thread of its own prepares and draws them, as long as `COBALTINE_GPU_LAYER` isn't 0.
    bool usesGpuLayerSurface() const;
    std::expected<void, GpuError> setUsesGpuLayerSurface(bool on);
    bool isUsingRenderLoop() const;
    GpuBufferingMode gpuBufferingMode() const;
    void setGpuBufferingMode(GpuBufferingMode mode);
    GpuTextBlending gpuTextBlending() const;
    void setGpuTextBlending(GpuTextBlending blending);
    /// Device pixels in a point for the GPU's pictures, in place of the screen's.
    std::optional<double> gpuScaleFactorOverride() const;
    void setGpuScaleFactorOverride(std::optional<double> scale);
    void drawGpuFrameNow();
    /// Whether the GPU draws a sample alike on both kinds of surfaces. For tests; the size is in points.
    static GpuSurfaceComparison compareGpuSurfaces(double width, double height);

    // ---- What the view needs of the desktop; each function may be replaced

    platform::Desktop& desktop();

    /// The view's own rooms: `TerminalViewParts.h`.
    struct Parts;
    Parts& parts() const { return *parts_; }

  protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

  private:
    const std::unique_ptr<Parts> parts_;
};

} // namespace cobaltine
