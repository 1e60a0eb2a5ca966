#pragma once

#include "engine/frames/BidiPresentationState.h"
#include "engine/model/Buffer.h"
#include "engine/model/Bytes.h"
#include "engine/model/LineChangeTracker.h"
#include "engine/model/TerminalLock.h"
#include "engine/model/TerminalPixelGeometry.h"
#include "engine/model/TerminalVisibility.h"
#include "engine/reports/SubmissionScanner.h"
#include "engine/reports/TerminalProgramStatusStore.h"
#include "engine/terminal/CharsetState.h"
#include "engine/terminal/DirtyRows.h"
#include "engine/terminal/EscapeSequenceParser.h"
#include "engine/terminal/Hyperlinks.h"
#include "engine/terminal/KeyboardModes.h"
#include "engine/terminal/MouseState.h"
#include "engine/terminal/Pen.h"
#include "engine/terminal/RenderSnapshotExport.h"
#include "engine/terminal/SelectionRegistry.h"
#include "engine/terminal/SynchronizedOutput.h"
#include "engine/terminal/TerminalColors.h"
#include "engine/terminal/TerminalDelegate.h"
#include "engine/terminal/TerminalModes.h"
#include "engine/terminal/TerminalOptions.h"
#include "engine/terminal/TerminalOscEventDispatcher.h"
#include "engine/terminal/Titles.h"
#include "platform/Time.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace cobaltine {

class KittyClipboardProtocol;
class TerminalGraphics;

/// One emulated terminal: the bytes of a program go in, a screen comes out, and answers leave through the
/// delegate.
///
/// Whoever calls anything here, or reads the state below, holds `terminalLock`. A terminal lives in a
/// `std::shared_ptr`; its timers refer to it weakly.
class Terminal : public std::enable_shared_from_this<Terminal>, private BufferOwner {
  public:
    static constexpr std::int64_t minimumCols = 2;
    static constexpr std::int64_t minimumRows = 1;
    static constexpr std::int64_t tabStopWidth = 8;

    /// The delegate is not owned. It calls `setDelegate(nullptr)` before it goes away.
    explicit Terminal(TerminalDelegate* delegate, TerminalOptions options = {});
    virtual ~Terminal();
    Terminal(const Terminal&) = delete;
    Terminal& operator=(const Terminal&) = delete;

    TerminalLock terminalLock;

    TerminalDelegate* delegate() const { return delegate_; }
    void setDelegate(TerminalDelegate* delegate) { delegate_ = delegate; }

    const TerminalOptions& options() const { return options_; }
    /// What is read only at the start of a terminal's life keeps its effect until the next `setup`.
    void setOptions(TerminalOptions options) { options_ = std::move(options); }
    /// The one that the terminal was made with.
    CursorStyle defaultCursorStyle() const { return defaultCursorStyle_; }

    // Input.

    /// Returns how many bytes were taken: all of them, unless `pauseParsing` was called.
    std::size_t parse(Bytes bytes);
    void feed(std::string_view text) {
        parse({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
    }

    // Answers.

    /// A reply that begins with a control sequence introducer, in the form that the program chose.
    void sendCsi(std::string_view rest);
    /// The same for control strings, with their end.
    void sendDcs(std::string_view text);
    void sendOsc(std::string_view text);
    void sendApc(std::string_view text);
    void sendResponse(std::string_view bytes);

    /// Sends what the user pastes, or tells a program that reads clipboards by itself what there is.
    TerminalPasteResult paste(const TerminalPasteRequest& request, bool allowUnsafe);
    void setTerminalFocus(bool focused);
    void sendFocusReport();
    void setTerminalVisibility(TerminalVisibility visibility);
    void reportTerminalVisibility();
    std::optional<Position> updatePressure(std::int64_t stage, float pressure);

    // Size.

    std::int64_t cols() const { return cols_; }
    std::int64_t rows() const { return rows_; }
    struct Size {
        std::int64_t cols = 0;
        std::int64_t rows = 0;
        bool operator==(const Size&) const = default;
    };
    using CellSize = TerminalDelegate::CellSize;
    /// For the host. A program may choose other columns for as long as it runs.
    void resize(Size size, std::optional<CellSize> committedCellSize = {});
    /// Whether the host gave it this size and no program changed it.
    bool hasSize(Size size) const { return size == Size{cols_, rows_} && cols_ == hostCols_; }
    /// For when the program is done.
    void returnToHostColumns();
    void updatePixelGeometry(CellSize cell);

    // The two screens.

    Buffer& buffer() { return *buffer_; }
    const Buffer& buffer() const { return *buffer_; }
    Buffer& normalBuffer() { return *normalBuffer_; }
    Buffer& altBuffer() { return *altBuffer_; }
    bool isCurrentBufferAlternate() const { return buffer_ == altBuffer_.get(); }
    /// Also one that stays on the normal screen, so that the wheel scrolls back. That is how tmux runs in
    /// byobu.
    bool hasFullScreenProgram() const {
        return isCurrentBufferAlternate() || (modes.applicationCursor && placesCursor);
    }

    /// The line shown in a row, counted from the top of what the user sees; none outside the screen.
    BufferLine* getLine(std::int64_t row);
    /// The line with a number that scrolling leaves alone.
    BufferLine* getScrollInvariantLine(std::int64_t row);
    std::optional<CharData> getCharData(Position position);
    /// A space for an empty cell.
    std::optional<std::string> getCharacter(Position position);
    /// Nothing for an empty cell.
    std::optional<std::string> getText(Position position);
    Position getCursorLocation() const { return {buffer().x(), buffer().y()}; }
    std::int64_t getTopVisibleRow() const { return buffer().yDisp(); }

    void clearScrollback();
    void changeScrollback(std::optional<std::int64_t> lines);

    // Changes since somebody last drew it.

    /// Rows of the screen. The end may be one past the last row.
    std::optional<RowRange> getUpdateRange();
    /// The same as rows of the buffer, which scrolling leaves alone.
    std::optional<RowRange> getScrollInvariantUpdateRange();
    void clearUpdateRange();
    void markRowDirty(std::int64_t row) {
        const std::int64_t ringRow = row + buffer_->yDisp();
        if (ringRow >= 0) dirtyRingRows_.add(ringRow);
        if (row >= 0) dirtyRows_.add(row);
    }
    void updateFullScreen();
    void refresh(std::int64_t startRow, std::int64_t endRow);
    /// A picture of the screen for any thread. Takes the lock itself.
    TerminalRenderSnapshot makeRenderSnapshot(RenderSnapshotScope scope);

    // Colours.

    std::optional<Color> paletteColor(std::int64_t index) const;
    void installPalette(std::span<const Color> colors);
    void rebuildAnsiPalette(bool notifyDelegate);
    void setAnsi256PaletteStrategy(Ansi256PaletteStrategy strategy);
    void setForegroundColor(const Color& color);
    void setBackgroundColor(const Color& color);
    void setCursorColor(const std::optional<Color>& color);

    // Switches that more than one place must hear of.

    void setInsertMode(bool on);
    void setCharacterProtection(bool on);
    void setWraparound(bool on);
    void setMarginMode(bool on);
    void setMouseMode(MouseMode mode);
    void setMouseShiftCapture(bool on);
    void setEnableOsc8Hyperlinks(bool on);
    void showCursor();
    void hideCursor();
    void setCursorStyle(CursorStyle style);
    void setTitle(const Titles::Text& title);
    void setTitle(std::string_view title) { setTitle(std::make_shared<const std::string>(title)); }
    void setIconTitle(const Titles::Text& title);
    void setIconTitle(std::string_view title) { setIconTitle(std::make_shared<const std::string>(title)); }
    KittyKeyboardFlags keyboardEnhancementFlags() const;

    // Starting over.

    void setup(bool isReset);
    void resetToInitialState();
    /// The next program finds everything that programs can switch as after a full reset, and no title. Text,
    /// scrollback and the cursor's place stay.
    void programEnded();

    // Synchronized output.

    void beginSynchronizedOutput();
    void endSynchronizedOutput();
    void expireSynchronizedOutput() { endSynchronizedOutput(); }
    void synchronizedOutputWatchdogFired(std::uint64_t generation);

    // For the control functions.

    /// Ends the feed behind the sequence under way. False for a feed within a feed, which is taken whole.
    bool pauseParsing() {
        if (parseDepth_ == 1) parser_.pause();
        return parseDepth_ == 1;
    }
    /// Behind a command that may have taken its time: when the turn has lasted long enough, others get at the
    /// terminal before the rest is taken.
    void endLongTurn() {
        if (turnEnd_ && platform::Clock::now() >= *turnEnd_) pauseParsing();
    }
    /// None while all that is fed is taken whole.
    void setTurnEnd(std::optional<platform::Instant> end) { turnEnd_ = end; }
    void setProgramColumns(std::int64_t cols);
    void activateNormalBuffer(bool clearAlt);
    void activateAltBuffer(bool clearAlt);
    /// The number of a style; tries to make room when there is none.
    std::optional<std::uint16_t> internStyle(const Attribute& attribute);
    /// When the arena is full: true when cells may find room now, so that it is worth another try.
    bool makeRoomInArena(const Attribute& wanted);
    /// What new characters look like from now on.
    void setCurrentAttribute(const Attribute& attribute);
    /// After a change of `pen.attribute` in place.
    void applyPenAttribute();
    /// What stands on rows by their numbers moves along. Only what the buffer doesn't tell itself is told
    /// here.
    void rowsMoved(const Buffer& buffer, std::span<const RowMove> moves) override;
    void recordScrollNotification();
    /// Lines of the normal buffer are gone, so styles and links may be, too.
    void allowReclamation() { styleReclamationRetryBytes_ = hyperlinks.linksUntilCollectRetry = 0; }
    void reportInBandSizeIfAvailable();
    /// A line about input that means nothing here, for whoever looks for a fault.
    void logInfo(std::string_view message) const;

    // State, in groups.

    TerminalModes modes;
    Pen pen;
    CharsetState charsets;
    TerminalColors colors;
    Titles titles;
    MouseState mouse;
    KeyboardModes normalKeyboard;
    KeyboardModes altKeyboard;
    SynchronizedOutput synchronizedOutput;
    Hyperlinks hyperlinks;
    SelectionRegistry selections;
    BidiPresentationState bidi;
    bool bidiArrowKeySwap = false;

    TerminalOscEventDispatcher oscEvents;
    /// The host's own handling of OSC codes, in place of the terminal's.
    std::map<std::int64_t, std::function<void(Bytes payload)>> oscHandlers;
    /// The host's own device control strings; none from it means the terminal's.
    std::function<std::unique_ptr<DcsHandler>(std::string_view collect, const CsiParameters&, char final)>
        dcsHandlerFactory;

    std::optional<std::string> hostCurrentDirectory;
    std::optional<std::string> hostCurrentDocument;
    std::optional<TerminalPixelGeometry> pixelGeometry;
    TerminalVisibility reportedVisibility = TerminalVisibility::potentiallyVisible;
    bool reportedFocus = true;
    bool userScrolling = false; ///< the user has scrolled back, and new lines must not move the view
    /// The cursor was moved: the next character of any width begins a cell of its own.
    bool cursorStartsNewGrapheme = false;
    /// The program puts the cursor wherever it wants on the screen. Whoever edits a line moves it by steps,
    /// and has erased what stood below.
    bool placesCursor = false;
    SemanticPromptClickBehavior semanticPromptClickBehavior;
    SubmissionScanner submissionScanner;
    TerminalProgramStatusStore programStatus;
    const std::unique_ptr<TerminalGraphics> graphics; ///< the pictures that programs sent
    const std::unique_ptr<KittyClipboardProtocol> clipboard;
    bool silentLog = true;

  protected:
    /// Something scrolled. Comes once for each batch of bytes, after it.
    virtual void scrollPositionChanged() {}
    virtual void applySynchronizedOutputWatchdog(bool active, std::uint64_t generation);

  private:
    std::unique_ptr<Buffer> makeNormalBuffer();
    void resetModes(bool isReset);
    void leaveAlternateScreen();
    void carryCursor(const Buffer& from, Buffer& to);
    void switchTo(Buffer& buffer, std::optional<MousePointerShape> formerShape);
    void changeSize(Size size, std::optional<CellSize> committedCellSize);
    void resizeBuffers(Buffer::Size size);
    void resizeNormalBufferToCurrentGridIfNeeded();
    bool reclaimStyles(const Attribute& wanted);
    void applyPenInFullArena();
    void renewEraseCells();

    void deliverPendingScrollNotification();
    void reconcileSynchronizedOutputWatchdog();
    using TellColor = void (TerminalDelegate::*)(Terminal&, const Color&);
    void changeDefaultColor(Color& stored, const Color& color, TellColor tell, bool& isTelling);

    TerminalDelegate* delegate_;
    TerminalOptions options_;
    const CursorStyle defaultCursorStyle_;
    std::int64_t cols_;
    std::int64_t rows_;
    std::int64_t hostCols_ = 0;

    std::shared_ptr<CellArena> arena_ = std::make_shared<CellArena>();
    std::unique_ptr<Buffer> normalBuffer_;
    std::unique_ptr<Buffer> altBuffer_;
    Buffer* buffer_ = nullptr;

    EscapeSequenceParser parser_;
    std::int64_t parseDepth_ = 0;
    std::optional<platform::Instant> turnEnd_;
    bool hasPendingScrollNotification_ = false;
    /// As long as bytes are left here, a full arena is not searched again for styles to free.
    std::int64_t styleReclamationRetryBytes_ = 0;

    LineChangeTracker lineChanges_;
    DirtyRows dirtyRows_;
    DirtyRows dirtyRingRows_;
    RenderSnapshotExport snapshotExport_;

    // Set while the delegate hears of a colour, which it may write back.
    bool isTellingForeground_ = false;
    bool isTellingBackground_ = false;
    bool isTellingCursor_ = false;
};

} // namespace cobaltine
