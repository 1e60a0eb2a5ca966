#include "engine/view/TerminalRenderView.h"

#include "engine/glyphs/FontCascade.h"
#include "engine/view/PaletteColor.h"
#include "engine/view/ViewCalls.h"
#include "engine/view/ViewWindow.h"
#include "platform/PixelGrid.h"

#include <QPainter>
#include <QTimer>

#include <algorithm>
#include <utility>

namespace cobaltine {

using Damage = ExternalRenderOwner::Damage;
using When = ViewPicture::When;

TerminalRenderView::TerminalRenderView(const platform::Font& font, QWidget* parent)
    : QWidget(parent),
      font_(font),
      picture_(*this),
      caret_(picture_),
      signal_(std::make_shared<FrameDriverSignal>(viewFrameQueue())),
      driver_(signal_),
      window_(std::make_shared<ViewWindow>(*this)) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    look_.linkHighlightMode = LinkHighlightMode::hover;
    look_.cursorHasFocus = false;
    look_.appearance.searchMatchBackgroundColor.reset();
    look_.appearance.searchMatchForegroundColor.reset();
    look_.fonts = FontCascade::resolve(font_, fallbackFonts_);
    measure();
    driver_.setOnTick([this] { frameTick(); });
    driver_.attach(window_);
}

TerminalRenderView::~TerminalRenderView() {
    signal_->requestShutdown();
    driver_.drainPendingEvents();
}

// ---- Content

void TerminalRenderView::setFrameSource(const std::shared_ptr<TerminalExternalFrameSource>& source) {
    if (source != source_.lock()) setLinkHighlightRanges(std::nullopt);
    source_ = source;
    repaintAll();
}

void TerminalRenderView::setLinkHighlightRanges(
    std::optional<std::vector<TerminalExternalLinkRange>> ranges) {
    if (std::exchange(linkRanges_, std::move(ranges)) != linkRanges_) requestRedraw();
}

void TerminalRenderView::requestRedraw() {
    signal_->signal(FrameEvent::dirty);
}

void TerminalRenderView::repaintAll() {
    owner_.invalidate();
    requestRedraw();
}

// ---- Cells

platform::Size TerminalRenderView::viewSize() const {
    return {.width = static_cast<double>(width()), .height = static_cast<double>(height())};
}

static std::int64_t cellIndex(double place, double scale, std::int64_t cellPixels) {
    constexpr double largest = 2'147'483'646;
    const double index = platform::pixelBelow(place * scale) / static_cast<double>(cellPixels);
    return index > 0 ? static_cast<std::int64_t>(std::min(index, largest)) : 0;
}

auto TerminalRenderView::cell(platform::Point at) const -> Cell {
    const double fromTop = geometry_.bounds(viewSize()).height - at.y;
    return {.column = cellIndex(at.x, geometry_.scale, geometry_.cellPixels.width),
            .row = cellIndex(fromTop, geometry_.scale, geometry_.cellPixels.height)};
}

platform::Rect TerminalRenderView::rect(std::int64_t column, std::int64_t row, std::int64_t width) const {
    const platform::Size cell = geometry_.cell;
    return {.x = cell.width * static_cast<double>(column),
            .y = geometry_.bounds(viewSize()).height - cell.height * static_cast<double>(row + 1),
            .width = cell.width * static_cast<double>(width),
            .height = cell.height};
}

const BidiRowLayout* TerminalRenderView::layout(std::int64_t row) const {
    const auto& rows = owner_.snapshot()->rows;
    if (!owner_.hasSnapshot() || row < 0 || row >= std::ssize(rows)) return nullptr;
    return rows[static_cast<std::size_t>(row)]->bidiLayout.get();
}

static std::int64_t columnIn(const std::vector<std::int64_t>& columns, std::int64_t column) {
    const bool isKnown = column >= 0 && column < std::ssize(columns);
    return isKnown ? columns[static_cast<std::size_t>(column)] : column;
}

std::int64_t TerminalRenderView::visualColumn(std::int64_t logicalColumn, std::int64_t row) const {
    const BidiRowLayout* const order = layout(row);
    return order ? columnIn(order->logicalToVisualCol, logicalColumn) : logicalColumn;
}

std::int64_t TerminalRenderView::logicalColumn(std::int64_t visualColumn, std::int64_t row) const {
    const BidiRowLayout* const order = layout(row);
    return order ? columnIn(order->visualToLogicalCol, visualColumn) : visualColumn;
}

BidiDirection TerminalRenderView::baseDirection(std::int64_t row) const {
    const BidiRowLayout* const order = layout(row);
    return order ? order->baseDirection : BidiDirection::leftToRight;
}

/// A host may want to put something there, so it is asked after each change.
void TerminalRenderView::tellGridSize() {
    const FrameTerminalSize grid = gridSize();
    if (std::exchange(toldGrid_, grid) != grid && onGridSizeChange) onGridSizeChange(grid.cols, grid.rows);
}

void TerminalRenderView::measure() {
    geometry_ = ViewGeometry::of(look_.fonts.normal, lineSpacing_, devicePixelRatioF());
}

void TerminalRenderView::updateMetrics() {
    measure();
    tellGridSize();
    repaintAll();
}

void TerminalRenderView::checkScale() {
    if (geometry_.scale != devicePixelRatioF()) updateMetrics();
}

// ---- Font and caret

void TerminalRenderView::setTerminalFont(const platform::Font& font) {
    font_ = font;
    look_.fonts = FontCascade::resolve(font_, fallbackFonts_);
    updateMetrics();
}

void TerminalRenderView::setFallbackFonts(std::vector<platform::Font> fonts) {
    fallbackFonts_ = std::move(fonts);
    look_.fonts = FontCascade::resolve(font_, fallbackFonts_);
    repaintAll();
}

void TerminalRenderView::setLineSpacing(double spacing) {
    lineSpacing_ = spacing;
    updateMetrics();
}

void TerminalRenderView::setTerminalHasFocus(bool hasFocus) {
    caret_.setFocus(hasFocus);
    set(look_.cursorHasFocus, hasFocus);
}

void TerminalRenderView::resetCaretBlink() {
    caret_.inputCame();
    if (renderer_) renderer_->inputCame();
}

platform::Rect TerminalRenderView::caretFrame() const {
    const std::optional<SnapshotCursor>& cursor = owner_.snapshot()->cursor;
    if (!owner_.hasSnapshot() || !cursor || cursor->hidden) return {};
    const std::int64_t factor = cursor->renderMode == RenderLineMode::single ? 1 : 2;
    return rect(factor * cursor->visualCol, cursor->screenRow, factor * cursor->columnWidth);
}

// ---- Colours

platform::Color TerminalRenderView::nativeForegroundColor() const {
    return foreground_.value_or(paletteColor(*this, QPalette::Text));
}

platform::Color TerminalRenderView::nativeBackgroundColor() const {
    return background_.value_or(paletteColor(*this, QPalette::Base));
}

// ---- Frames

FrameViewState TerminalRenderView::capture() const {
    FrameViewState state = look_;
    geometry_.fill(state, viewSize());
    if (linkRanges_) {
        state.linkHighlightRange.emplace();
        for (const TerminalExternalLinkRange& range : *linkRanges_)
            state.linkHighlightRange->push_back({.row = range.line, .range = range.range});
    }
    FrameAppearance& appearance = state.appearance;
    appearance.effectiveForegroundColor = nativeForegroundColor();
    appearance.effectiveBackgroundColor = nativeBackgroundColor();
    if (!window()->testAttribute(Qt::WA_TranslucentBackground)) appearance.effectiveBackgroundColor.alpha = 1;
    appearance.caretColor = caretColor_.value_or(appearance.effectiveForegroundColor);
    appearance.caretTextColor = caretTextColor_.value_or(appearance.effectiveBackgroundColor);
    return state;
}

void TerminalRenderView::frameTick() {
    if (source_.expired()) return showEmpty();
    const std::optional<Damage> damage = prepare();
    if (!owner_.hasSnapshot()) return showEmpty();
    if (!damage || !isVisible()) return;
    if (renderer_)
        drawWithGpu();
    else
        picture_.show(paint(*damage), When::now);
}

/// None when there is no new frame.
std::optional<Damage> TerminalRenderView::prepare() {
    const auto source = source_.lock();
    std::optional<Damage> damage;
    if (!source) return damage;
    const FrameViewState state = capture();
    source->withCurrentFrame([&](const TerminalExternalFrame& frame, const TerminalRowStore& store,
                                 const TerminalExternalLines& lines) {
        damage = owner_.prepare(frame, store, lines, state).damage;
    });
    return damage;
}

/// Returns what has to be shown anew.
QRegion TerminalRenderView::paint(const Damage& damage) {
    const TerminalSnapshot& snapshot = *owner_.snapshot();
    const platform::Rect bounds = snapshot.renderContext->viewBounds;
    QRegion changed;
    const auto paintText = [&](const platform::Rect& region) {
        changed += picture_.inWidget(picture_.picture.paint(snapshot, region));
    };
    if (damage.kind == Damage::Kind::none) return changed;
    if (damage.kind == Damage::Kind::all || picture_.isEmpty()) {
        paintText(bounds);
    } else {
        for (const std::int64_t row : damage.rows) {
            platform::Rect strip = rect(0, row, 1);
            strip.width = bounds.width;
            paintText(strip);
        }
    }
    changed += picture_.inWidget(caret_.paint(snapshot));
    return changed;
}

void TerminalRenderView::paintWhole() {
    if (owner_.hasSnapshot()) {
        paint({.kind = Damage::Kind::all});
        return;
    }
    TerminalSnapshot nothing;
    nothing.renderContext.emplace(capture(), nothing.style, nothing.ansiColors, SnapshotRenderContext::Grid{},
                                  nothing.searchMatchRows);
    picture_.picture.paint(nothing, std::nullopt);
}

void TerminalRenderView::showEmpty() {
    owner_.reset();
    if (renderer_) renderer_->forgetFrames();
    caret_.rest();
    picture_.picture.setLayer(TerminalPicture::Layer::caret, std::nullopt);
    picture_.discard();
    update();
}

// ---- The GPU

std::expected<void, GpuError> TerminalRenderView::setUseGpu(bool on) {
    if (on == isUsingGpuRenderer()) return {};
    if (on) {
        auto made = ViewRenderer::make(
            signal_, {.frameFinished = [this] { frameFinished(); }, .deviceLost = [this] { deviceLost(); }});
        if (!made) return std::unexpected(std::move(made.error()));
        renderer_ = std::move(*made);
        caret_.leave();
    } else {
        renderer_.reset();
    }
    repaintAll();
    return {};
}

/// The GPU has the caret's rows and all others on its next frame, whatever was damaged.
void TerminalRenderView::drawWithGpu() {
    FrameRenderer& frames = *renderer_->frames();
    frames.preparedSnapshot = owner_.snapshot();
    frames.draw(nullptr);
    frames.preparedSnapshot.reset();
}

platform::PixelRect TerminalRenderView::takeDrawn() {
    const FrameViewState state = capture();
    return renderer_->showNewest(picture_.picture, {.text = {},
                                                    .view = {state.viewBounds.width, state.viewBounds.height},
                                                    .scale = geometry_.scale,
                                                    .ground = state.appearance.effectiveBackgroundColor});
}

void TerminalRenderView::frameFinished() {
    if (isVisible() && owner_.hasSnapshot()) picture_.show(takeDrawn(), When::now);
}

void TerminalRenderView::deviceLost() {
    auto next = renderer_->replacement();
    if (!next) logFallBack(next.error());
    renderer_ = next ? std::move(*next) : nullptr;
    repaintAll();
}

// ---- Events

bool TerminalRenderView::event(QEvent* event) {
    if (event->type() == QEvent::ScreenChangeInternal) checkScale();
    return QWidget::event(event);
}

void TerminalRenderView::changeEvent(QEvent* event) {
    if (event->type() == QEvent::PaletteChange) repaintAll();
    QWidget::changeEvent(event);
}

/// The first one after the view was empty or hidden makes the picture.
void TerminalRenderView::paintEvent(QPaintEvent* event) {
    if (geometry_.scale != devicePixelRatioF()) QTimer::singleShot(0, this, [this] { checkScale(); });
    if (picture_.isEmpty()) {
        prepare();
        if (renderer_ && owner_.hasSnapshot()) {
            takeDrawn();
            drawWithGpu();
        } else {
            paintWhole();
        }
    }
    // Until the source has a frame for a larger view, there is ground around the former one.
    QPainter painter(this);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.fillRect(event->rect(), qColor(capture().appearance.effectiveBackgroundColor));
    painter.end();
    picture_.paintEvent(*event);
}

void TerminalRenderView::resizeEvent(QResizeEvent*) {
    checkScale();
    tellGridSize();
    owner_.invalidate();
    frameTick();
    if (renderer_ && owner_.hasSnapshot() && !picture_.isEmpty()) picture_.show(takeDrawn(), When::soon);
    progress_.update();
}

void TerminalRenderView::showEvent(QShowEvent*) {
    checkScale();
    progress_.update();
}

void TerminalRenderView::hideEvent(QHideEvent*) {
    caret_.rest();
    if (renderer_) renderer_->hidden();
    picture_.discard();
}

} // namespace cobaltine
