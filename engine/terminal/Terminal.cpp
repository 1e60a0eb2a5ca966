#include "engine/terminal/Terminal.h"

#include "engine/graphics/GraphicsServices.h"
#include "engine/graphics/KittyClipboardProtocol.h"
#include "engine/graphics/TerminalGraphics.h"
#include "engine/reports/OscServices.h"
#include "engine/terminal/BidiControls.h"
#include "engine/terminal/Margins.h"
#include "engine/terminal/Modes.h"
#include "platform/Log.h"

#include <algorithm>

namespace cobaltine {

namespace {

/// Leaves the arena some numbers for common colours.
constexpr CellArena::Capacity styleCapacity{.attributes = 61'440};

} // namespace

Terminal::Terminal(TerminalDelegate* delegate, TerminalOptions options)
    : bidi(options.initialBidiState),
      bidiArrowKeySwap(options.initialBidiArrowKeySwap),
      graphics(std::make_unique<TerminalGraphics>()),
      clipboard(std::make_unique<KittyClipboardProtocol>(*this)),
      delegate_(delegate),
      options_(std::move(options)),
      defaultCursorStyle_(options_.cursorStyle),
      cols_(std::max(options_.cols, minimumCols)),
      rows_(std::max(options_.rows, minimumRows)),
      arena_(std::make_shared<CellArena>(styleCapacity)),
      parser_(options_.maximumOscBytes) {
    colors.installed.assign(Color::terminalAppColors.begin(), Color::terminalAppColors.end());
    rebuildAnsiPalette(false);
    normalBuffer_ = makeNormalBuffer();
    altBuffer_ = std::make_unique<Buffer>(
        Buffer::Size{cols_, rows_}, Buffer::Options{.scrollback = {}, .bidiState = bidi, .arena = arena_});
    altBuffer_->setOwner(this);
    buffer_ = normalBuffer_.get();
    setup(false);
    clearUpdateRange();
}

Terminal::~Terminal() {
    releaseHyperlinks(*this);
}

void Terminal::setup(bool isReset) {
    allowReclamation();
    hostCols_ = cols_ = std::max(options_.cols, minimumCols);
    rows_ = std::max(options_.rows, minimumRows);
    std::unique_ptr<Buffer> formerNormalBuffer; // lives on while the switch below reads it
    if (isReset) {
        const RowMove gone{.first = 0, .last = buffer_->lines().count() - 1, .movedBy = {}};
        rowsMoved(*buffer_, {&gone, 1});
        clearProgramStatus(*this);
        resetMousePointerShapes(*this);
        formerNormalBuffer = std::exchange(normalBuffer_, makeNormalBuffer());
        activateNormalBuffer(false);
        GraphicsServices::clearAlternateScreen(*this);
        altBuffer_->clear();
        altBuffer_->savedCursor = {};
        altBuffer_->tabStops = TabStops(cols_);
        resetSemanticPromptState(*this, true);
    } else {
        normalBuffer_->resize({cols_, rows_});
        altBuffer_->resize({cols_, rows_});
    }

    const bool reversedColors = modes.reverseColors;
    resetModes(isReset);
    if (reversedColors) {
        updateFullScreen();
        if (delegate_) delegate_->colorChanged(*this, {});
    }

    setCurrentAttribute({});
    charsets = {};
    titles.setHex = titles.setUtf = titles.queryHex = titles.queryUtf = false;
    normalKeyboard = {};
    altKeyboard = {};
    hyperlinks.active.reset();
    hostCurrentDirectory.reset();
    mouse.mode = MouseMode::off;
    mouse.shiftCapture = false;
    if (delegate_) delegate_->mouseModeChanged(*this);

    resetMargins(*buffer_);
    if (isReset) {
        mouse.protocol = MouseProtocolEncoding::x10;
        buffer_->setX(0);
        buffer_->setY(0);
    }
}

/// Back to the defaults, but for what a mere set-up leaves alone.
void Terminal::resetModes(bool isReset) {
    // These do more than store a value when they end.
    for (const int mode : {2004, 2026, 2031, 2033, 2048, 5522}) applyDECPrivateMode(*this, mode, false);
    if (isReset) GraphicsServices::resetClipboard(*this);

    TerminalModes fresh;
    fresh.lineFeed = options_.convertEol;
    if (!isReset) {
        fresh.savedPrivate = std::move(modes.savedPrivate);
        fresh.sendFocus = modes.sendFocus;
        fresh.smoothScroll = modes.smoothScroll;
        fresh.reverseWraparound = modes.reverseWraparound;
        fresh.reverseWraparoundExtended = modes.reverseWraparoundExtended;
        fresh.noClearOnColumnChange = modes.noClearOnColumnChange;
    }
    modes = std::move(fresh);
    setMarginMode(false);
    setInsertMode(false);
    setCharacterProtection(false);
    setWraparound(true);
}

void Terminal::resetToInitialState() {
    returnToHostColumns();
    showCursor();
    resetBidi(*this);
    options_.rows = rows_;
    options_.cols = cols_;

    const bool hadDirectory = hostCurrentDirectory.has_value();
    setup(true);
    GraphicsServices::clearAll(*this);
    refresh(0, rows_ - 1);
    if (!delegate_) return;
    delegate_->bufferActivated(*this);
    if (hadDirectory) delegate_->hostCurrentDirectoryUpdated(*this);
}

void Terminal::setTerminalFocus(bool focused) {
    reportedFocus = focused;
    if (modes.sendFocus) sendFocusReport();
}

void Terminal::sendFocusReport() {
    sendCsi(reportedFocus ? "I" : "O");
}

void Terminal::setTerminalVisibility(TerminalVisibility visibility) {
    if (std::exchange(reportedVisibility, visibility) == visibility) return;
    if (modes.visibilityReports) reportTerminalVisibility();
}

void Terminal::reportTerminalVisibility() {
    sendCsi("?999;" + std::to_string(static_cast<int>(reportedVisibility)) + "n");
}

std::optional<Position> Terminal::updatePressure(std::int64_t stage, float pressure) {
    terminalLock.preconditionLocked();
    mouse.pressureStage = stage;
    mouse.pressure = pressure;
    return stage == 2 ? mouse.primaryPressLocation : std::nullopt;
}

void Terminal::sendResponse(std::string_view bytes) {
    if (delegate_)
        delegate_->send(*this, {reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
}

TerminalPasteResult Terminal::paste(const TerminalPasteRequest& request, bool allowUnsafe) {
    return clipboard->paste(request, allowUnsafe);
}

void Terminal::sendCsi(std::string_view rest) {
    sendResponse((modes.send8bit ? "\x9B" : "\x1B[") + std::string(rest));
}

void Terminal::sendDcs(std::string_view text) {
    sendResponse(modes.send8bit ? "\x90" + std::string(text) + "\x9C"
                                : "\x1BP" + std::string(text) + "\x1B\\");
}

void Terminal::sendOsc(std::string_view text) {
    sendResponse(modes.send8bit ? "\x9D" + std::string(text) + "\x9C"
                                : "\x1B]" + std::string(text) + "\x1B\\");
}

void Terminal::sendApc(std::string_view text) {
    sendResponse(modes.send8bit ? "\x9F" + std::string(text) + "\x9C"
                                : "\x1B_" + std::string(text) + "\x1B\\");
}

void Terminal::logInfo(std::string_view message) const {
    if (!silentLog) platform::printLine("Info: " + std::string(message));
}

BufferLine* Terminal::getLine(std::int64_t row) {
    if (row < 0 || row >= rows_) return nullptr;
    return &buffer_->lines()[buffer_->yDisp() + row];
}

BufferLine* Terminal::getScrollInvariantLine(std::int64_t row) {
    const std::int64_t ringRow = row - buffer_->linesTop();
    if (ringRow < 0 || ringRow >= buffer_->lines().count()) return nullptr;
    return &buffer_->lines()[ringRow];
}

std::optional<CharData> Terminal::getCharData(Position position) {
    if (position.col < 0 || position.col >= cols_) return std::nullopt;
    const BufferLine* line = getLine(position.row);
    if (!line) return std::nullopt;
    return line->charData(position.col);
}

std::optional<std::string> Terminal::getText(Position position) {
    const std::optional<CharData> cell = getCharData(position);
    if (!cell) return std::nullopt;
    return cell->code == 0 ? "" : cell->getText();
}

std::optional<std::string> Terminal::getCharacter(Position position) {
    std::optional<std::string> text = getText(position);
    if (text && text->empty()) return " ";
    return text;
}

void Terminal::setInsertMode(bool on) {
    modes.insert = normalBuffer_->insertMode = altBuffer_->insertMode = on;
}

void Terminal::setCharacterProtection(bool on) {
    modes.characterProtection = normalBuffer_->characterProtection = altBuffer_->characterProtection = on;
}

void Terminal::setWraparound(bool on) {
    modes.wraparound = normalBuffer_->wraparound = altBuffer_->wraparound = on;
}

/// Some controls read the margins without asking for the mode, so none may be left behind.
void Terminal::setMarginMode(bool on) {
    modes.margin = normalBuffer_->marginMode = altBuffer_->marginMode = on;
    if (on) return;
    for (Buffer* screen : {normalBuffer_.get(), altBuffer_.get()}) {
        screen->setMarginLeft(0);
        screen->setMarginRight(screen->cols() - 1);
    }
}

void Terminal::setMouseMode(MouseMode mode) {
    mouse.mode = mode;
    if (delegate_) delegate_->mouseModeChanged(*this);
}

void Terminal::setMouseShiftCapture(bool on) {
    if (std::exchange(mouse.shiftCapture, on) == on) return;
    if (delegate_) delegate_->mouseModeChanged(*this);
}

void Terminal::setEnableOsc8Hyperlinks(bool on) {
    if (std::exchange(options_.enableOsc8Hyperlinks, on) == on) return;
    if (!on) hyperlinks.active.reset();
    updateFullScreen();
}

void Terminal::setCursorStyle(CursorStyle style) {
    if (std::exchange(options_.cursorStyle, style) == style) return;
    if (delegate_) delegate_->cursorStyleChanged(*this, style);
}

void Terminal::setTitle(const Titles::Text& title) {
    titles.window = title;
    if (delegate_) delegate_->setTerminalTitle(*this, *title);
}

void Terminal::setIconTitle(const Titles::Text& title) {
    titles.icon = title;
    if (delegate_) delegate_->setTerminalIconTitle(*this, *title);
}

KittyKeyboardFlags Terminal::keyboardEnhancementFlags() const {
    return (isCurrentBufferAlternate() ? altKeyboard : normalKeyboard).flags;
}

} // namespace cobaltine
