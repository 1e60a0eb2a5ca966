/*
 * Finds the cells whose characters stand for pieces of images and works out which pixels belong
 * there. The reader takes the numbers from a cell's combining marks and the names from its colors;
 * what a cell leaves out comes from its left neighbor, so each row is read from left to right.
 * Those cells are then matched with the virtual placements of a snapshot, and the fitted image is
 * cut to the cell. The same walk over the view tells which rows must be painted again when images
 * change.
 */
#include "engine/graphics/KittyPlaceholders.h"

#include "engine/graphics/KittyPlacementOrigins.h"
#include "engine/graphics/TerminalGraphics.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace cobaltine {

namespace {

// A run of marks, both ends included. The runs must ascend without overlapping, because the marks
// are later looked up by binary search.
struct Marks {
    char32_t first;
    char32_t last;
};

/// The combining marks that stand for numbers, from 0 on.
constexpr Marks numberMarks[] = {
    {0x0305, 0x0305},   {0x030D, 0x030E},   {0x0310, 0x0310},   {0x0312, 0x0312},   {0x033D, 0x033F},
    {0x0346, 0x0346},   {0x034A, 0x034C},   {0x0350, 0x0352},   {0x0357, 0x0357},   {0x035B, 0x035B},
    {0x0363, 0x036F},   {0x0483, 0x0487},   {0x0592, 0x0595},   {0x0597, 0x0599},   {0x059C, 0x05A1},
    {0x05A8, 0x05A9},   {0x05AB, 0x05AC},   {0x05AF, 0x05AF},   {0x05C4, 0x05C4},   {0x0610, 0x0617},
    {0x0657, 0x065B},   {0x065D, 0x065E},   {0x06D6, 0x06DC},   {0x06DF, 0x06E2},   {0x06E4, 0x06E4},
    {0x06E7, 0x06E8},   {0x06EB, 0x06EC},   {0x0730, 0x0730},   {0x0732, 0x0733},   {0x0735, 0x0736},
    {0x073A, 0x073A},   {0x073D, 0x073D},   {0x073F, 0x0741},   {0x0743, 0x0743},   {0x0745, 0x0745},
    {0x0747, 0x0747},   {0x0749, 0x074A},   {0x07EB, 0x07F1},   {0x07F3, 0x07F3},   {0x0816, 0x0819},
    {0x081B, 0x0823},   {0x0825, 0x0827},   {0x0829, 0x082D},   {0x0951, 0x0951},   {0x0953, 0x0954},
    {0x0F82, 0x0F83},   {0x0F86, 0x0F87},   {0x135D, 0x135F},   {0x17DD, 0x17DD},   {0x193A, 0x193A},
    {0x1A17, 0x1A17},   {0x1A75, 0x1A7C},   {0x1B6B, 0x1B6B},   {0x1B6D, 0x1B73},   {0x1CD0, 0x1CD2},
    {0x1CDA, 0x1CDB},   {0x1CE0, 0x1CE0},   {0x1DC0, 0x1DC1},   {0x1DC3, 0x1DC9},   {0x1DCB, 0x1DCC},
    {0x1DD1, 0x1DE6},   {0x1DFE, 0x1DFE},   {0x20D0, 0x20D1},   {0x20D4, 0x20D7},   {0x20DB, 0x20DC},
    {0x20E1, 0x20E1},   {0x20E7, 0x20E7},   {0x20E9, 0x20E9},   {0x20F0, 0x20F0},   {0x2CEF, 0x2CF1},
    {0x2DE0, 0x2DFF},   {0xA66F, 0xA66F},   {0xA67C, 0xA67D},   {0xA6F0, 0xA6F1},   {0xA8E0, 0xA8F1},
    {0xAAB0, 0xAAB0},   {0xAAB2, 0xAAB3},   {0xAAB7, 0xAAB8},   {0xAABE, 0xAABF},   {0xAAC1, 0xAAC1},
    {0xFE20, 0xFE26},   {0x10A0F, 0x10A0F}, {0x10A38, 0x10A38}, {0x1D185, 0x1D189}, {0x1D1AA, 0x1D1AD},
    {0x1D242, 0x1D244},
};

constexpr std::size_t markCount = [] {
    std::size_t count = 0;
    for (const Marks& marks : numberMarks) count += marks.last - marks.first + 1;
    return count;
}();
// A mark lost from the table or added to it would shift the numbers of those behind it, so another
// total stops the build.
static_assert(markCount == 297);

/// The marks by their numbers, which is also their order.
constexpr std::array<char32_t, markCount> markOfNumber = [] {
    // Laid out flat, so that a mark's position is its number: U+0305 is 0, U+030D is 1, U+030E is
    // 2 and U+0310 is 3.
    std::array<char32_t, markCount> all{};
    std::size_t number = 0;
    for (const Marks& marks : numberMarks)
        for (char32_t mark = marks.first; mark <= marks.last; ++mark) all[number++] = mark;
    return all;
}();

/// Row, column and the image name's highest byte, as far as they are there.
struct Numbers {
    // Missing values stay 0; only the count tells them from a 0 that was written.
    std::array<std::int64_t, 3> values{};
    std::size_t count = 0;

    explicit Numbers(std::u32string_view marks) {
        for (const char32_t mark : marks) {
            const auto found = std::ranges::lower_bound(markOfNumber, mark);
            // Other combining marks are skipped and take up no place: U+030D, a foreign mark and
            // U+0305 give row 1, column 0 and a count of 2.
            if (found == markOfNumber.end() || *found != mark) continue;
            values[count++] = found - markOfNumber.begin();
            if (count == values.size()) break;
        }
    }
};

// A true color gives 24 bits: red 1, green 2 and blue 3 make 0x010203. A palette color gives its
// index, anything else 0, which as a placement's name means none in particular.
std::uint32_t nameInColor(const std::optional<Attribute::Color>& color) {
    using Kind = Attribute::Color::Kind;
    if (!color) return 0;
    if (color->kind() == Kind::ansi256) return color->index();
    if (color->kind() != Kind::trueColor) return 0;
    return std::uint32_t{color->red()} << 16 | std::uint32_t{color->green()} << 8 | color->blue();
}

} // namespace

std::optional<KittyPlaceholderCell> KittyPlaceholderReader::read(std::int64_t col, std::u32string_view text,
                                                                 const Attribute& attribute) {
    // Taken out at once, so that a cell without a placeholder leaves nothing to inherit.
    const std::optional<KittyPlaceholderCell> left = std::exchange(left_, {});
    if (text.empty() || text[0] != placeholder) return std::nullopt;
    // The column is compared as well, since forEachPlaceholder passes over other cells without
    // calling read(). Other colors mean another image or placement, so nothing is inherited then.
    const bool isNext = left && left->col == col - 1 && leftForeground_ == attribute.fg &&
                        leftUnderline_ == attribute.underlineColor;

    const Numbers numbers(text.substr(1));
    std::int64_t row = numbers.values[0];
    std::int64_t column = numbers.values[1];
    std::int64_t highest = numbers.values[2];
    // Each value is inherited only if those before it continue the left cell. After row 2, column
    // 5, a cell without marks is row 2, column 6 with the same highest byte, and so is one that
    // only says row 2. One that only says row 3 starts at column 0 with a highest byte of 0.
    if (isNext) {
        if (numbers.count == 0) row = left->placeholderRow;
        const bool isSameRow = row == left->placeholderRow;
        if (numbers.count < 2 && isSameRow) column = left->placeholderCol + 1;
        if (numbers.count < 3 && isSameRow && column == left->placeholderCol + 1) highest = left->msb;
    }
    // The marks reach up to 296, but only eight bits are left above the color's 24. A highest byte
    // of 1 and the color 0x000002 name the image 0x01000002.
    const auto msb = static_cast<std::uint32_t>(std::min<std::int64_t>(highest, 255));
    left_ = KittyPlaceholderCell{.row = row_,
                                 .col = col,
                                 .imageId = msb << 24 | nameInColor(attribute.fg),
                                 .placementId = nameInColor(attribute.underlineColor),
                                 .placeholderRow = row,
                                 .placeholderCol = column,
                                 .msb = msb};
    leftForeground_ = attribute.fg;
    leftUnderline_ = attribute.underlineColor;
    return left_;
}

namespace {

/// Calls the body with each placeholder in view.
template <typename Body>
void forEachPlaceholder(Terminal& terminal, Body&& body) {
    Buffer& buffer = terminal.buffer();
    for (std::int64_t row = 0; row < terminal.rows(); ++row) {
        // The buffer may hold fewer lines than the view has rows.
        if (buffer.yDisp() + row >= buffer.lines().count()) return;
        const BufferLine& line = buffer.lines()[buffer.yDisp() + row];
        // A new reader for each row, so nothing is inherited across a line's end. Rows are counted
        // from the top of the view here.
        KittyPlaceholderReader reader(row);
        for (std::int64_t col = 0; col < std::min(line.count(), terminal.cols()); ++col) {
            const PackedCell cell = line[col];
            // The first character decides before the marks and attributes are fetched.
            if (line.arena()->leadingScalar(cell) != KittyPlaceholderReader::placeholder) continue;
            if (const auto found =
                    reader.read(col, line.arena()->scalars(cell), line.arena()->attribute(cell)))
                body(*found);
        }
    }
}

// Rectangles that don't meet give a width or height of 0 or less, which the caller has to check.
TerminalKittyPlaceholderRect intersection(const TerminalKittyPlaceholderRect& one,
                                          const TerminalKittyPlaceholderRect& other) {
    const double left = std::max(one.x, other.x);
    const double top = std::max(one.y, other.y);
    return {left, top, std::min(one.x + one.width, other.x + other.width) - left,
            std::min(one.y + one.height, other.y + other.height) - top};
}

/// The piece of a placement's image that falls into the cell: the image is fitted into the placement's box.
std::optional<TerminalKittyPlaceholderPlacement> pieceInCell(const KittyGraphicsRenderPlacement& placement,
                                                             const KittyPlaceholderCell& at,
                                                             KittyPlaceholderCellSize cell) {
    const KittyGraphicsPixelRect& source = placement.visibleSource;
    // An empty source would make the scale a division by zero.
    if (source.width < 1 || source.height < 1) return std::nullopt;
    const double boxWidth = cell.width * static_cast<double>(placement.geometry.columns);
    const double boxHeight = cell.height * static_cast<double>(placement.geometry.rows);
    const auto sourceWidth = static_cast<double>(source.width);
    const auto sourceHeight = static_cast<double>(source.height);
    // The smaller factor keeps the whole image inside the box. With cells of 10 by 20, a box of 8
    // columns and 2 rows is 80 by 40; an image of 40 by 40 keeps its size there and leaves 20 free
    // on either side.
    const double scale = std::min(boxHeight / sourceHeight, boxWidth / sourceWidth);
    if (!std::isfinite(scale) || scale <= 0) return std::nullopt;

    // The box's corner follows from any one of its cells: column 12 of the view showing
    // placeholder column 2 puts it at column 10. In the example above the image then starts at 100
    // + 20 = 120.
    const TerminalKittyPlaceholderRect image{
        static_cast<double>(at.col - at.placeholderCol) * cell.width +
            static_cast<double>(placement.pixelOffsetX) + (boxWidth - scale * sourceWidth) / 2,
        static_cast<double>(at.row - at.placeholderRow) * cell.height +
            static_cast<double>(placement.pixelOffsetY) + (boxHeight - scale * sourceHeight) / 2,
        scale * sourceWidth, scale * sourceHeight};
    const TerminalKittyPlaceholderRect shown =
        intersection(image, {static_cast<double>(at.col) * cell.width,
                             static_cast<double>(at.row) * cell.height, cell.width, cell.height});
    // Cells in the free margin show nothing: columns 0 and 1 of the example end where the image
    // begins. Written as a negation, the test also turns away values that are not numbers.
    if (!(shown.width > 0 && shown.height > 0)) return std::nullopt;
    // Dividing by the scale leads back to the image's own pixels, counted from where the visible
    // part begins.
    return TerminalKittyPlaceholderPlacement{
        .imageId = placement.imageId,
        .token = placement.token,
        .insertionOrder = placement.insertionOrder,
        .source = {(shown.x - image.x) / scale + static_cast<double>(source.x),
                   (shown.y - image.y) / scale + static_cast<double>(source.y), shown.width / scale,
                   shown.height / scale},
        .destination = shown};
}

} // namespace

std::vector<TerminalKittyPlaceholderPlacement>
visibleKittyPlaceholderPlacements(Terminal& terminal, const KittyGraphicsRenderSnapshot& snapshot,
                                  KittyPlaceholderCellSize cell) {
    std::vector<TerminalKittyPlaceholderPlacement> pieces;
    // The pointers lead into the snapshot and are used only during this call. Each list keeps the
    // snapshot's order.
    std::map<std::uint32_t, std::vector<const KittyGraphicsRenderPlacement*>> byImage;
    for (const KittyGraphicsRenderPlacement& placement : snapshot.placements)
        if (placement.isVirtual) byImage[placement.imageId].push_back(&placement);
    if (byImage.empty() || !(cell.width > 0 && cell.height > 0)) return pieces;

    forEachPlaceholder(terminal, [&](const KittyPlaceholderCell& at) {
        const auto candidates = byImage.find(at.imageId);
        if (candidates == byImage.end() || !snapshot.imagesById.contains(at.imageId)) return;
        // A cell that names no placement takes the first one whose grid contains its row and
        // column.
        const auto shows = [&](const KittyGraphicsRenderPlacement* placement) {
            return (at.placementId == 0 || at.placementId == placement->placementId) &&
                   at.placeholderCol < placement->geometry.columns &&
                   at.placeholderRow < placement->geometry.rows;
        };
        const auto placement = std::ranges::find_if(candidates->second, shows);
        if (placement == candidates->second.end()) return;
        if (const auto piece = pieceInCell(**placement, at, cell)) pieces.push_back(*piece);
    });
    return pieces;
}

void forEachRowShowing(Terminal& terminal, const std::set<std::uint32_t>& images,
                       const std::function<void(std::int64_t row)>& body) {
    if (images.empty()) return;
    forEachPlaceholder(terminal, [&](const KittyPlaceholderCell& at) {
        // Called once for each cell, so a row with several of them comes up repeatedly.
        if (images.contains(at.imageId)) body(at.row);
    });
}

void markRowsShowing(Terminal& terminal, const std::set<std::uint32_t>& images) {
    if (images.empty()) return;
    KittyGraphicsScreenState& screen = terminal.graphics->screen(terminal);
    const std::int64_t top = terminal.buffer().yDisp();
    bool isInView = false;
    const auto mark = [&](std::int64_t row) {
        terminal.markRowDirty(row);
        isInView = true;
    };
    // Virtual placements show only where placeholders stand, so their images are gathered here and
    // their rows looked up in the text afterwards.
    std::set<std::uint32_t> virtualImages;
    KittyPlacementOrigins origins(screen.placements());
    for (const KittyPlacementRecord& placement : screen.placements()) {
        if (!images.contains(placement.key.imageId)) continue;
        if (placement.isVirtual) virtualImages.insert(placement.key.imageId);
        const auto origin = origins.of(placement);
        if (placement.isVirtual || !origin) continue;
        const std::int64_t first = std::max<std::int64_t>(origin->row - top, 0);
        const std::int64_t last = std::min(origin->row - top + placement.rows, terminal.rows()) - 1;
        if (first > last) continue;
        mark(first);
        mark(last);
    }
    forEachRowShowing(terminal, virtualImages, mark);
    // Told once after all rows are marked, and only if one of them is in view.
    if (isInView && terminal.delegate()) terminal.delegate()->imagesChanged(terminal);
}

} // namespace cobaltine
