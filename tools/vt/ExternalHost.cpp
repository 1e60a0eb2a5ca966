/*
 * Shows a terminal through a render view that gets its frames from outside, as an embedding
 * program would supply them. follow() copies a snapshot of the terminal into rows and a frame kept
 * here, then ticks the views; they fetch that state through withCurrentFrame(). After useGpu() a
 * second view shows the same frames, so that comparison() can set one picture against the other.
 * The rows live in a store that is replaced when it fills up, which forces a full snapshot.
 */
#include "tools/vt/ExternalHost.h"

#include "engine/graphics/KittyRenderModel.h"
#include "engine/graphics/RasterImages.h"
#include "engine/view/ViewCalls.h"
#include "platform/PixelGrid.h"
#include "tools/vt/Command.h"
#include "tools/vt/GpuPicture.h"

#include <QApplication>
#include <QImage>

#include <algorithm>
#include <cmath>
#include <map>

namespace vt {

using namespace cobaltine;

namespace {

/// What text has left of the pictures in view, by rows.
auto imagesOf(Terminal& terminal) {
    std::map<std::int64_t, std::vector<TerminalExternalImage>> images;
    // Several bands may start in one row, so each row has a list.
    for (const auto& [row, band] : rasterImagePlacements(terminal))
        images[row].push_back({.image = band.image->pixels(),
                               .column = band.col,
                               .width = band.cols,
                               .height = band.rows,
                               .left = band.left,
                               .top = band.top,
                               .sourceY = band.sourceY,
                               .sourceHeight = band.sourceHeight});
    return images;
}

std::optional<TerminalExternalSelection> selectionOf(const SelectionService& selection, std::int64_t top) {
    if (!selection.isActive()) return std::nullopt;
    // Rows are counted from the top of the view: with the top at 100, row 120 becomes 20, and row
    // 95, above the view, becomes -5.
    const auto fromTop = [&](Position at) { return Position{.col = at.col, .row = at.row - top}; };
    return TerminalExternalSelection{.start = fromTop(selection.start()), .end = fromTop(selection.end())};
}

} // namespace

// The first call decides the scale for the whole process, because Qt reads these variables when
// the application is made. Later calls change nothing.
void ExternalHost::prepareApplication(double scale) {
    if (qApp) return;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_SCALE_FACTOR", QByteArray::number(scale));
    // QApplication keeps referring to the count and the arguments, so they must live as long as it
    // does.
    static int argumentCount = 1;
    static char programName[] = "vt";
    static char* argumentValues[] = {programName, nullptr};
    new QApplication(argumentCount, argumentValues); // for good: at exit it would outlive what it needs
}

// The empty deleter lets `source_` point to this host without owning it. The store must exist
// before follow(), which asks it for its capacity at once.
ExternalHost::ExternalHost(ViewStage& stage, bool hasFocus)
    : view(stage.view.fonts.normal), stage_(stage), source_(this, [](auto*) {}) {
    view.setTerminalHasFocus(hasFocus);
    exchangeStore();
    prepare(view);
    follow();
}

ExternalHost::~ExternalHost() = default;

void ExternalHost::prepare(TerminalRenderView& shown) {
    shown.setAttribute(Qt::WA_TranslucentBackground); // the ground may be
    shown.setFrameSource(source_);
    // Comes before show(), so that the view appears with its proper size and colours.
    followSettings(shown);
    shown.show();
}

// Must have succeeded before comparison(), which uses both the renderer and the second view. That
// view takes over the font and the focus and isn't switched to the GPU here.
void ExternalHost::useGpu() {
    if (const auto used = view.setUseGpu(true); !used) throw CommandFailure(used.error().description());
    renderer_ = view.gpuRenderer();
    renderer_->waitForCompletionAfterCommit = true;
    painted_ = std::make_unique<TerminalRenderView>(view.terminalFont());
    painted_->setTerminalHasFocus(view.terminalHasFocus());
    prepare(*painted_);
}

void ExternalHost::exchangeStore() {
    // The lines were made by the old store, so they go first. Their absence also tells follow() to
    // ask for all rows.
    lines_.clear();
    store_ = std::make_unique<TerminalRowStore>();
}

void ExternalHost::follow() {
    // A new size waits for a frame.
    const FramePreparationRequest request = *stage_.owner.mailbox.takeRequest(stage_.capture());
    if (request.pendingSize) stage_.owner.prepare(request);

    Terminal& terminal = stage_.terminal();
    // Has to precede the choice of scope: after an exchange no line is left, and a snapshot of the
    // dirty rows alone would leave gaps.
    if (store_->isNearCapacity()) exchangeStore();
    const auto scope = lines_.empty() ? RenderSnapshotScope::full : RenderSnapshotScope::dirty;
    const TerminalRenderSnapshot snapshot = terminal.makeRenderSnapshot(scope);
    // While a program holds its output together, the last frame stays. The update range isn't
    // cleared on this way out.
    if (snapshot.synchronizedOutputActive) return;
    // Rows added here are null until write() makes their lines.
    lines_.resize(static_cast<std::size_t>(snapshot.rows));
    for (const RenderSnapshotRow& row : snapshot.lines) write(row);

    frame_.columns = snapshot.cols;
    frame_.rows = snapshot.rows;
    frame_.cursorLine = snapshot.cursor.y;
    frame_.cursorColumn = snapshot.cursor.x;
    frame_.cursorVisible = !snapshot.cursor.hidden;
    frame_.cursorStyle = snapshot.cursor.style;
    frame_.isAlternateBuffer = snapshot.isAlternateScreen;
    frame_.palette = snapshot.palette;
    // One lock covers clearing the range and reading selection and images, so no output can come
    // between them.
    terminal.terminalLock.withLock([&] {
        terminal.clearUpdateRange();
        frame_.selection = selectionOf(stage_.selection(), terminal.buffer().yDisp());
        frame_.images = imagesOf(terminal);
        frame_.kitty = kittyGraphicsRenderSnapshot(terminal);
    });
    for (TerminalRenderView* const shown : {&view, painted_.get()}) {
        if (!shown) continue;
        followSettings(*shown);
        shown->frameTick();
    }
}

void ExternalHost::write(const RenderSnapshotRow& row) {
    std::unique_ptr<BufferLine>& line = lines_[static_cast<std::size_t>(row.y)];
    // A line is reused while its length fits. When the terminal goes from 80 to 100 columns, a
    // written row gets a new line.
    if (!line || line->count() != std::ssize(row.cells)) line = store_->makeLine(std::ssize(row.cells));
    for (std::size_t column = 0; column < row.cells.size(); ++column) {
        const RenderSnapshotCell& cell = row.cells[column];
        store_->setCell(*line, static_cast<std::int64_t>(column),
                        {.text = cell.text,
                         .width = cell.widthState == WidthState::spacerHead ? 1 : cell.width,
                         .attribute = cell.attribute,
                         .isProtected = cell.isProtected});
    }
    store_->setLineState(*line, {.isWrapped = row.isWrapped, .renderMode = row.renderMode});
}

/// Only what is new, because each setting repaints the view.
void ExternalHost::followSettings(TerminalRenderView& shown) const {
    const FrameViewState state = stage_.capture();
    // Takes a getter, a setter and the wanted value, and calls the setter only where the two
    // values differ.
    const auto take = [&](auto get, auto set, const auto& value) {
        if ((shown.*get)() != value) (shown.*set)(value);
    };
    using View = TerminalRenderView;
    take(&View::nativeForegroundColor, &View::setNativeForegroundColor,
         state.appearance.effectiveForegroundColor);
    take(&View::nativeBackgroundColor, &View::setNativeBackgroundColor,
         state.appearance.effectiveBackgroundColor);
    take(&View::caretColor, &View::setCaretColor, std::optional(state.appearance.caretColor));
    take(&View::caretTextColor, &View::setCaretTextColor, std::optional(state.appearance.caretTextColor));
    take(&View::customBlockGlyphs, &View::setCustomBlockGlyphs, state.customBlockGlyphs);
    take(&View::useBrightColors, &View::setUseBrightColors, state.useBrightColors);
    take(&View::collapseBrightColorsToBase, &View::setCollapseBrightColorsToBase,
         state.collapseBrightColorsToBase);
    take(&View::translucentCellBackgrounds, &View::setTranslucentCellBackgrounds,
         state.translucentCellBackgrounds);
    take(&View::minimumContrastRatio, &View::setMinimumContrastRatio, state.minimumContrastRatio);
    take(&View::bidiHostPolicy, &View::setBidiHostPolicy, state.bidiHostPolicy);
    // Rounded up so that no part of the bounds is cut off: a width of 800.4 makes the view 801
    // wide.
    const QSize size(static_cast<int>(std::ceil(state.viewBounds.width)),
                     static_cast<int>(std::ceil(state.viewBounds.height)));
    if (shown.size() != size) shown.resize(size);
}

void ExternalHost::withCurrentFrame(const Taker& take) {
    take(frame_, *store_, [this](std::int64_t line) {
        // Asking for a line outside the frame is allowed and gives null.
        const bool isKept = line >= 0 && line < std::ssize(lines_);
        return isKept ? lines_[static_cast<std::size_t>(line)].get() : nullptr;
    });
}

QJsonObject ExternalHost::comparison() {
    const platform::Bitmap drawn = shown();
    return vt::comparison(*renderer_, &drawn, shownBy(*painted_));
}

/// With a caret that hasn't blinked away, which a renderer needs another frame for.
platform::Bitmap ExternalHost::shownBy(TerminalRenderView& shown) const {
    shown.resetCaretBlink();
    shown.frameTick();
    bool hasArrived = false;
    // The flag is a local variable captured by reference; that works because the loop below
    // doesn't end before this task has run.
    viewFrameQueue()->async([&] { hasArrived = true; }); // behind the news of that frame
    while (!hasArrived) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    const double scale = shown.devicePixelRatioF();
    QImage image(static_cast<int>(std::ceil(shown.width() * scale)),
                 static_cast<int>(std::ceil(shown.height() * scale)), QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(scale);
    // A new QImage has undefined pixels, and a translucent view would let them show through.
    image.fill(Qt::transparent);
    shown.render(&image);
    const platform::Rect bounds = stage_.view.viewBounds; // also of a grid that no terminal has
    platform::Bitmap bitmap(static_cast<int>(platform::nearestPixel(bounds.width * scale)),
                            static_cast<int>(platform::nearestPixel(bounds.height * scale)));
    // The sizes may differ, because the view was rounded up and the bitmap goes by the exact
    // bounds. At 800.4 wide and scale 2 the image has 1602 columns, but the bounds come to 1600.8.
    // Only the part that both have is copied.
    for (int y = 0; y < std::min(bitmap.height(), image.height()); ++y)
        std::copy_n(reinterpret_cast<const std::uint32_t*>(image.constScanLine(y)),
                    std::min(bitmap.width(), image.width()), bitmap.row(y));
    return bitmap;
}

} // namespace vt
