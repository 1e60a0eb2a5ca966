/*
 * Switches between the normal and the alternate screen, keeps grid and pixel sizes in step, and
 * wins back style numbers when the arena is full. Both buffers take their numbers from the one
 * arena, so reclaiming has to look through both and rebind both. The normal buffer is not resized
 * while the alternate one is shown; it catches up on the way back. Host and program both change
 * the size through changeSize(), which also sends the size report if a program asked for it.
 */
#include "engine/graphics/GraphicsServices.h"
#include "engine/model/CommonColors.h"
#include "engine/reports/OscServices.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <vector>

namespace cobaltine {

std::unique_ptr<Buffer> Terminal::makeNormalBuffer() {
    auto buffer = std::make_unique<Buffer>(
        Buffer::Size{cols_, rows_},
        Buffer::Options{.scrollback = options_.scrollback, .bidiState = bidi, .arena = arena_});
    buffer->setOwner(this);
    buffer->fillViewportRows();
    return buffer;
}

void Terminal::activateNormalBuffer(bool clearAlt) {
    if (buffer_ == normalBuffer_.get()) return;
    const Buffer& left = *buffer_;
    // Read before the alternate buffer's shapes are cleared, since switchTo() compares it with the
    // new one.
    const std::optional<MousePointerShape> shape = left.pointerShape();
    semanticNoteAlternateScreenSwitch(*this);
    // The normal buffer may still have an older size. It gets the current grid before the cursor
    // is placed in it.
    resizeNormalBufferToCurrentGridIfNeeded();
    carryCursor(left, *normalBuffer_);
    if (clearAlt) {
        GraphicsServices::clearAlternateScreen(*this);
        altBuffer_->clear();
        altBuffer_->mousePointerShapes.clear();
    }
    switchTo(*normalBuffer_, shape);
}

void Terminal::activateAltBuffer(bool clearAlt) {
    const bool isShown = isCurrentBufferAlternate();
    // With clearAlt, an alternate screen already shown is emptied in place, and the cursor is not
    // carried over.
    if (isShown && !clearAlt) return;
    const std::optional<MousePointerShape> shape = buffer_->pointerShape();
    if (!isShown) {
        semanticNoteAlternateScreenSwitch(*this);
        carryCursor(*buffer_, *altBuffer_);
    }
    if (clearAlt) {
        altBuffer_->mousePointerShapes.clear();
        altBuffer_->clearLines();
    }
    altBuffer_->fillViewportRows();
    switchTo(*altBuffer_, shape);
}

void Terminal::carryCursor(const Buffer& from, Buffer& to) {
    to.setX(from.x());
    to.setY(from.y());
    to.setPendingWrap(from.pendingWrap());
}

void Terminal::switchTo(Buffer& buffer, std::optional<MousePointerShape> formerShape) {
    // Set first, so that the graphics and the delegate find the new screen when they are told.
    buffer_ = &buffer;
    GraphicsServices::screenSwitched(*this);
    if (buffer.pointerShape() != formerShape && delegate_) delegate_->mousePointerShapeChanged(*this);
}

void Terminal::resizeBuffers(Buffer::Size size) {
    // The normal buffer may therefore differ from cols_ and rows_ until
    // resizeNormalBufferToCurrentGridIfNeeded() runs.
    if (!isCurrentBufferAlternate()) normalBuffer_->resize(size);
    altBuffer_->resize(size);
}

void Terminal::resizeNormalBufferToCurrentGridIfNeeded() {
    if (normalBuffer_->cols() != cols_ || normalBuffer_->rows() != rows_)
        normalBuffer_->resize({cols_, rows_});
}

void Terminal::resize(Size size, std::optional<CellSize> committedCellSize) {
    // Remembers the host's width apart from the current one. If the host gives 80 and a program
    // sets 132, returnToHostColumns() goes back to 80.
    hostCols_ = std::max(size.cols, minimumCols);
    changeSize({hostCols_, std::max(size.rows, minimumRows)}, committedCellSize);
}

void Terminal::setProgramColumns(std::int64_t cols) {
    changeSize({cols, rows_}, {});
    if (delegate_) delegate_->sizeChanged(*this);
}

void Terminal::returnToHostColumns() {
    if (cols_ != hostCols_) setProgramColumns(hostCols_);
}

void Terminal::changeSize(Size size, std::optional<CellSize> committedCellSize) {
    endSynchronizedOutput();
    // An unchanged grid skips only the buffers: a new cell size is still stored and a report still
    // sent.
    if (size != Size{cols_, rows_}) {
        resizeBuffers({size.cols, size.rows});
        options_.cols = cols_ = size.cols;
        options_.rows = rows_ = size.rows;
        refresh(0, rows_ - 1);
    }
    if (committedCellSize) {
        pixelGeometry = {rows_, cols_, committedCellSize->width, committedCellSize->height};
    } else if (pixelGeometry) {
        pixelGeometry->rows = rows_;
        pixelGeometry->columns = cols_;
    }
    if (modes.inBandSizeReports) reportInBandSizeIfAvailable();
}

void Terminal::updatePixelGeometry(CellSize cell) {
    if (cell.width <= 0 || cell.height <= 0) return;
    const TerminalPixelGeometry geometry{rows_, cols_, cell.width, cell.height};
    if (pixelGeometry == geometry) return;
    endSynchronizedOutput();
    pixelGeometry = geometry;
    if (modes.inBandSizeReports) reportInBandSizeIfAvailable();
}

void Terminal::reportInBandSizeIfAvailable() {
    // The cell size is asked for when first needed and then kept. Without a usable one there is no
    // report.
    if (!pixelGeometry) {
        const std::optional<CellSize> cell = delegate_ ? delegate_->cellSizeInPixels(*this) : std::nullopt;
        if (!cell || cell->width < 1 || cell->height < 1) return;
        pixelGeometry = {rows_, cols_, cell->width, cell->height};
    }
    const auto pixels = [](std::int64_t cells, std::int64_t size) {
        std::int64_t product = 0;
        const bool overflows = __builtin_mul_overflow(cells, size, &product);
        return std::to_string(overflows ? std::numeric_limits<std::int64_t>::max() : product);
    };
    // Height comes before width: 24 rows and 80 columns of cells 8 wide and 16 high give
    // "48;24;80;384;640t". A product that overflows is sent as the largest number.
    sendCsi("48;" + std::to_string(pixelGeometry->rows) + ";" + std::to_string(pixelGeometry->columns) + ";" +
            pixels(pixelGeometry->rows, pixelGeometry->cellHeight) + ";" +
            pixels(pixelGeometry->columns, pixelGeometry->cellWidth) + "t");
}

void Terminal::rowsMoved(const Buffer& buffer, std::span<const RowMove> moves) {
    // Selections follow only the shown buffer, while the graphics hear of moves in either.
    if (&buffer == buffer_)
        selections.forEachActive([&](RegisteredSelection& selection) { selection.rowsMoved(buffer, moves); });
    GraphicsServices::rowsMoved(*this, buffer, moves);
}

std::optional<std::uint16_t> Terminal::internStyle(const Attribute& attribute) {
    const std::optional<std::uint16_t> id = arena_->internAttribute(attribute);
    // One second try, and only if room was made; the result may still be empty.
    if (id || !makeRoomInArena(attribute)) return id;
    return arena_->internAttribute(attribute);
}

bool Terminal::makeRoomInArena(const Attribute& wanted) {
    // A failed attempt leaves this count above 0, and while it is, the costly scan of both buffers
    // is not repeated.
    return styleReclamationRetryBytes_ == 0 && reclaimStyles(wanted);
}

namespace {

/// The numbers of an arena that cells still hold.
struct UsedNumbers {
    explicit UsedNumbers(const CellArena& arena)
        : attributes(static_cast<std::size_t>(arena.attributeCount())),
          clusters(static_cast<std::size_t>(arena.graphemeCount() + 1)) {}

    void add(const BufferLine& line) {
        // The blank cell for the line's tail holds a style too, which would otherwise pass for
        // unused.
        add(line.tailBlankCell());
        for (const PackedCell cell : line.cells()) add(cell);
    }
    void add(PackedCell cell) {
        attributes[cell.attribute()] = true;
        if (cell.kind() == PackedCell::Kind::cluster) clusters[cell.value()] = true;
    }

    std::vector<bool> attributes;
    std::vector<bool> clusters;
};

/// Whether a full table would have a quarter of its room again.
bool isWorthRebuilding(std::int64_t count, std::int64_t capacity, const std::vector<bool>& used) {
    // Number 0 is not counted. With a capacity of 1000, a table is worth rebuilding if it is full
    // and at most 750 of its numbers are in use.
    return count >= capacity && std::ranges::count(used.begin() + 1, used.end(), true) <= 3 * capacity / 4;
}

bool isWorthRebuilding(const CellArena& arena, std::initializer_list<Buffer*> buffers) {
    UsedNumbers used(arena);
    for (Buffer* buffer : buffers)
        for (std::int64_t row = 0; row < buffer->lines().count(); ++row) used.add(buffer->lines()[row]);
    return isWorthRebuilding(arena.attributeCount() - 1, arena.capacity().attributes, used.attributes) ||
           isWorthRebuilding(arena.graphemeCount(), arena.capacity().graphemes, used.clusters);
}

/// Takes the rare colours out of what has scrolled away, so that new text gets its own.
void useCommonColorsInScrollback(Buffer& buffer) {
    CellArena& arena = *buffer.cellArena();
    // Remembers the replacement for each old number, so a style is converted once. The size is
    // taken before new numbers are added, which is enough: cells not yet visited hold old ones.
    std::vector<std::optional<std::uint16_t>> common(static_cast<std::size_t>(arena.attributeCount()));
    for (std::int64_t row = 0; row < buffer.yBase(); ++row) {
        BufferLine& line = buffer.lines()[row];
        const ColumnRange used = line.usedRange();
        if (used.start >= used.end) continue;
        for (PackedCell& cell : std::span(line.edit(used), static_cast<std::size_t>(used.end - used.start))) {
            const std::uint16_t number = cell.attribute();
            std::optional<std::uint16_t>& other = common[number];
            if (!other)
                other = arena.internAttribute(inCommonColors(arena.attribute(number))).value_or(number);
            // Swaps the number and leaves the cell's other bits alone: for 5 to become 3, 5 ^ 3 =
            // 6 is applied, and 5 ^ 6 = 3.
            cell.raw ^= (std::uint64_t{number} ^ *other) << PackedCell::attributeShift;
        }
    }
}

} // namespace

bool Terminal::reclaimStyles(const Attribute& wanted) {
    const auto isWorthIt = [&] {
        return isWorthRebuilding(*arena_, {normalBuffer_.get(), altBuffer_.get()});
    };
    bool rebuilds = isWorthIt();
    // Clusters may have run out alone. Then colours are no help.
    if (!rebuilds && arena_->attributeCount() > arena_->capacity().attributes) {
        useCommonColorsInScrollback(*normalBuffer_);
        rebuilds = isWorthIt();
    }
    if (!rebuilds) {
        const auto size = [](Buffer& buffer) { return buffer.lines().count() * buffer.cols(); };
        // The wait grows with the work that a scan takes: 10,000 lines of 80 columns give 800,000,
        // while 24 such lines are raised to 65,536.
        styleReclamationRetryBytes_ =
            std::clamp<std::int64_t>(std::max(size(*normalBuffer_), size(*altBuffer_)), 65'536, 1'048'576);
        return false;
    }

    arena_ = std::make_shared<CellArena>(arena_->capacity());
    // The wanted style goes in first, so that it has a place before the buffers bring theirs.
    arena_->internAttribute(wanted);
    normalBuffer_->rebindCells(arena_);
    altBuffer_->rebindCells(arena_);
    // The pen and the erase cells still hold numbers of the old arena, which would mean other
    // styles in the new one.
    pen.styleID = arena_->internAttribute(pen.attribute).value_or(0);
    renewEraseCells();
    refresh(0, rows_ - 1);
    return true;
}

} // namespace cobaltine
