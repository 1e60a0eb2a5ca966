#include "engine/view/TerminalView.h"

#include "engine/selection/SelectionService.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/qt/DeadKeys.h"

#include <QContextMenuEvent>

namespace cobaltine {

TerminalView::TerminalView(Options options, QWidget* parent)
    : QWidget(parent), parts_(std::make_unique<Parts>(*this, std::move(options))) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setFocusPolicy(Qt::StrongFocus);
    setCursor(Qt::IBeamCursor);
    setMouseTracking(true);
    setAttribute(Qt::WA_InputMethodEnabled, platform::hasInputMethod());
    parts_->token->view = this; // from now on it may be called
}

TerminalView::~TerminalView() = default;

TerminalOptions TerminalView::defaultOptions() {
    TerminalOptions options;
    options.kittyGraphics.storageLimitBytesPerScreen = 40'000'000;
    return options;
}

TerminalViewDelegate* TerminalView::terminalDelegate() const {
    return parts_->owner.get();
}
void TerminalView::setTerminalDelegate(TerminalViewDelegate* delegate) {
    parts_->owner.set(delegate);
    refreshKittyClipboardCapabilities();
}

bool TerminalView::updateUiClosed() {
    return parts_->shutDown();
}

// ---- The terminal

const std::shared_ptr<Terminal>& TerminalView::terminal() const {
    return parts_->terminal;
}
SelectionService& TerminalView::selection() const {
    return *parts_->selection;
}
SearchService& TerminalView::search() const {
    return *parts_->search;
}
TerminalRenderOwner& TerminalView::renderOwner() const {
    return *parts_->renderOwner;
}

TerminalOperations& TerminalView::operations() const {
    return parts_->operations;
}

// ---- Input and output

static Bytes bytesOf(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

void TerminalView::feed(Bytes data) {
    parts_->output->feed(data);
}
void TerminalView::feed(std::string_view text) {
    feed(bytesOf(text));
}
void TerminalView::send(Bytes data) {
    parts_->input.send(data);
}
void TerminalView::send(std::string_view text) {
    send(bytesOf(text));
}
const KeyInDelivery* TerminalView::keyInDelivery() const {
    return parts_->input.keyInDelivery();
}
KeyboardSettings& TerminalView::keyboardSettings() {
    return parts_->keyboard.settings;
}

// ---- The mouse and the clipboard

PointerSettings TerminalView::pointerSettings() const {
    return parts_->pointer.settings();
}
void TerminalView::setPointerSettings(const PointerSettings& settings) {
    parts_->pointer.setSettings(settings);
}

bool TerminalView::isEnabled(EditCommand command) const {
    switch (command) {
    case EditCommand::copy:
        if (parts_->find.commands.focusedField()) return true;
        [[fallthrough]];
    case EditCommand::useSelectionForFind:
        return parts_->locked([&](Terminal&) { return parts_->selection->isActive(); });
    case EditCommand::paste:
    case EditCommand::selectAll:
    case EditCommand::find:
    case EditCommand::findNext:
    case EditCommand::findPrevious: return true;
    }
    return false;
}

void TerminalView::perform(EditCommand command) {
    CopyAndPaste& clipboard = parts_->pointer.clipboard;
    FindCommands& find = parts_->find.commands;
    switch (command) {
    case EditCommand::copy: return find.performInField("copy") ? void() : clipboard.copy();
    case EditCommand::paste: return find.performInField("paste") ? void() : clipboard.paste();
    case EditCommand::selectAll: return find.performInField("selectAll") ? void() : clipboard.selectAll();
    case EditCommand::find: return find.showBar();
    case EditCommand::findNext: return find.findAgain(SearchService::Direction::next);
    case EditCommand::findPrevious: return find.findAgain(SearchService::Direction::previous);
    case EditCommand::useSelectionForFind: return find.useSelection();
    }
}

std::optional<std::string> TerminalView::selectedText() const {
    return parts_->pointer.clipboard.selectedText();
}
void TerminalView::pasteText(std::string_view text) {
    parts_->kittyClipboard.pasteText(text);
}
void TerminalView::pastePrimarySelection() {
    parts_->pointer.clipboard.pastePrimarySelection();
}
bool TerminalView::kittyPasteEventPossible(KittyClipboardLocation location) {
    return parts_->kittyClipboard.sendPasteEvent(location);
}
void TerminalView::refreshKittyClipboardCapabilities() {
    parts_->kittyClipboard.refreshCapabilities();
}
void TerminalView::changePressure(std::int64_t stage, float pressure) {
    parts_->pointer.changePressure(stage, pressure);
}
MousePointerShape TerminalView::pointerShape(platform::KeyModifiers modifiers) const {
    return parts_->pointer.shape(modifiers);
}

// ---- What a host asks

FrameTerminalSize TerminalView::terminalDimensions() const {
    return parts_->renderOwner->terminalDimensions();
}
std::vector<std::string> TerminalView::visibleRowsText(std::int64_t start, std::int64_t end) const {
    return parts_->renderOwner->visibleRowsText(start, end);
}
TerminalViewStateSnapshot TerminalView::terminalStateSnapshot() const {
    return parts_->renderOwner->terminalStateSnapshot();
}

// ---- Font and size

const platform::Font& TerminalView::terminalFont() const {
    return parts_->font.primary;
}
void TerminalView::setTerminalFont(const platform::Font& font) {
    parts_->setFont(font);
    parts_->locked([&](Terminal&) { parts_->selection->selectNone(); });
}
void TerminalView::resetFontSize() {
    parts_->setFont(Options().font);
}
const std::vector<platform::Font>& TerminalView::fallbackFonts() const {
    return parts_->font.fallback;
}
/// The cells stay as they are.
void TerminalView::setFallbackFonts(std::vector<platform::Font> fonts) {
    parts_->font.fallback = std::move(fonts);
    parts_->resolveFonts();
    parts_->locked([](Terminal& terminal) { terminal.updateFullScreen(); });
    parts_->frames.request();
}
double TerminalView::lineSpacing() const {
    return parts_->size.lineSpacing();
}
void TerminalView::setLineSpacing(double spacing) {
    parts_->size.setLineSpacing(spacing);
}
QSizeF TerminalView::sizeFor(std::int64_t cols, std::int64_t rows) const {
    const platform::Size size = parts_->size.geometry().sizeFor({.cols = cols, .rows = rows});
    return {size.width + parts_->scroller.reservedWidth(), size.height};
}

platform::Desktop& TerminalView::desktop() {
    return parts_->desktop;
}

// ---- Events

bool TerminalView::event(QEvent* event) {
    switch (event->type()) {
    case QEvent::ShortcutOverride:
        // What the find bar leaves is not for the program.
        if (hasFocus() && parts_->keyboard.claims(*static_cast<QKeyEvent*>(event))) event->accept();
        return true;
    case QEvent::KeyPress: // Tab would leave the view otherwise
        keyPressEvent(static_cast<QKeyEvent*>(event));
        return true;
    case QEvent::ContextMenu: {
        const bool isPointer = static_cast<QContextMenuEvent*>(event)->reason() == QContextMenuEvent::Mouse;
        if (!isPointer || !parts_->pointer.keepsMenuAway()) break;
        event->accept();
        return true;
    }
    case QEvent::PaletteChange:
    case QEvent::StyleChange: parts_->updateMovement(); break;
    case QEvent::ScreenChangeInternal: parts_->size.checkScale(); break;
    case QEvent::DeferredDelete:
        if (parts_->owner.postponesDeletion()) return true;
        break;
    default: break;
    }
    return QWidget::event(event);
}

void TerminalView::keyPressEvent(QKeyEvent* event) {
    parts_->keyboard.keyEvent(*event);
}
void TerminalView::keyReleaseEvent(QKeyEvent* event) {
    parts_->keyboard.keyEvent(*event);
}

void TerminalView::inputMethodEvent(QInputMethodEvent* event) {
    parts_->inputMethod.event(*event);
    event->accept();
}
QVariant TerminalView::inputMethodQuery(Qt::InputMethodQuery query) const {
    if (query == Qt::ImCursorRectangle) return parts_->inputMethod.place();
    return QWidget::inputMethodQuery(query);
}

void TerminalView::mousePressEvent(QMouseEvent* event) {
    parts_->pointer.pressed(*event);
}
void TerminalView::mouseDoubleClickEvent(QMouseEvent* event) {
    parts_->pointer.pressed(*event);
}
void TerminalView::mouseReleaseEvent(QMouseEvent* event) {
    parts_->pointer.released(*event);
}
void TerminalView::mouseMoveEvent(QMouseEvent* event) {
    parts_->pointer.moved(*event);
}
void TerminalView::wheelEvent(QWheelEvent* event) {
    parts_->pointer.turned(*event);
}
void TerminalView::leaveEvent(QEvent*) {
    parts_->pointer.left();
}

void TerminalView::focusInEvent(QFocusEvent*) {
    parts_->focus.gained();
}
void TerminalView::focusOutEvent(QFocusEvent* event) {
    parts_->focus.lost(event->reason());
}

void TerminalView::paintEvent(QPaintEvent* event) {
    parts_->frames.paintEvent(*event);
}
/// Of many quick resizes some events tell a size that is past, and the last one may not come at all.
void TerminalView::resizeEvent(QResizeEvent*) {
    parts_->scroller.viewResized();
    parts_->progress.timePassed();
    parts_->size.resized(size());
    parts_->find.commands.place();
}
void TerminalView::showEvent(QShowEvent*) {
    parts_->size.update();
}
void TerminalView::hideEvent(QHideEvent*) {
    parts_->frames.hidden();
}

} // namespace cobaltine
