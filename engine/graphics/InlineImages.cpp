/*
 * Decodes image files within limits and places pictures in the terminal's text. A layout turns a
 * picture's own size and the program's request into a box of cells. That box is worked out twice:
 * on insertion, to decide how many pixels to keep, and again on placing, since the terminal may
 * have changed by then. A ready bitmap skips the decoding and joins at the insertion.
 */
#include "engine/graphics/InlineImages.h"

#include "engine/graphics/KittyGraphicsPayload.h"
#include "engine/graphics/RasterImages.h"
#include "engine/graphics/TerminalGraphics.h"
#include "engine/terminal/Terminal.h"
#include "platform/PixelGrid.h"
#include "platform/images/ScaledPicture.h"

#include <algorithm>
#include <cmath>

namespace cobaltine {

namespace {

using platform::PictureFormat;
using platform::PictureHeader;
using Placement = TerminalDelegate::ImagePlacement;
using Unit = ImageSizeRequest::Unit;

/// The longest side to decode a photo with that is too large as it is; 0 for all of it, none when it is too
/// large at any size.
std::optional<std::int64_t> longestSide(const PictureHeader& header, const InlineImageConfiguration& limits) {
    constexpr std::int64_t mostReducibleBytes = 400 << 20;
    const std::int64_t most = limits.maximumDecodedBytes;
    const std::int64_t side = limits.maximumPixelDimension;
    if (isWithin(header, side, most)) return 0;
    const bool isReducible = header.format == PictureFormat::jpeg && limits.downsampleOversizedImages;
    // The comparison comes first so that `4 * most` cannot overflow. A limit of 64 MiB allows
    // photos of 256 MiB, one of 150 allows 400, and one of 500 stays 500.
    const std::int64_t mostReducible =
        most > mostReducibleBytes / 4 ? std::max(most, mostReducibleBytes) : 4 * most;
    // Only the byte limit is widened for a photo; the limit for its sides stays.
    if (!isReducible || !isWithin(header, side, mostReducible)) return std::nullopt;
    for (const std::int64_t factor : {2, 4, 8}) {
        PictureHeader smaller = header;
        // Rounds up, so as not to judge the smaller picture by too few pixels: 8001 by 6000 is
        // tested as 4001 by 3000, while the side returned is 4000. That side is at least 1, as 0
        // would ask for the full size.
        smaller.width = (header.width + factor - 1) / factor;
        smaller.height = (header.height + factor - 1) / factor;
        if (isWithin(smaller, side, most))
            return std::max<std::int64_t>(1, std::max(header.width, header.height) / factor);
    }
    return std::nullopt;
}

/// Width and height in points.
struct Box {
    double width = 0;
    double height = 0;

    bool isUsable() const { return std::isfinite(width) && std::isfinite(height) && width > 0 && height > 0; }
    Box scaled(double factor) const { return {width * factor, height * factor}; }
    /// The largest one of this shape that the other holds.
    Box fittedInto(const Box& other) const {
        return scaled(std::min(other.width / width, other.height / height));
    }
};

/// Finds the place of one picture on a terminal of whatever size it has by then.
class Layout {
  public:
    Layout(Box image, const Placement& placement, const ImageScreen& screen)
        : image_(image), placement_(placement), screen_(screen) {}

    std::optional<RasterImageBox> boxOn(const Terminal& terminal) const {
        const InlineImageConfiguration& limits = terminal.options().inlineImages;
        const Box cell{screen_.cellWidth(), screen_.cellHeight()};
        if (!cell.isUsable() || !image_.isUsable()) return std::nullopt;
        const Box wanted = limited(wantedBox(terminal), limits);
        if (!wanted.isUsable()) return std::nullopt;

        // With both sides given, the wanted box is a frame with the picture in its centre. A 200
        // by 100 image in a frame of 100 by 100, on cells of 10 by 20, is drawn 100 by 50: `top`
        // is 1.25 and `rows` 2.5, but the frame still takes 5 lines.
        const bool isFramed = placement_.preserveAspectRatio && placement_.width.unit != Unit::automatic &&
                              placement_.height.unit != Unit::automatic;
        const Box drawn = isFramed ? image_.fittedInto(wanted) : wanted;
        const double lines = std::ceil(platform::steadied(wanted.height / cell.height));
        return RasterImageBox{.left = (wanted.width - drawn.width) / 2 / cell.width,
                              .top = (wanted.height - drawn.height) / 2 / cell.height,
                              .cols = drawn.width / cell.width,
                              .rows = drawn.height / cell.height,
                              .lines = std::max<std::int64_t>(1, static_cast<std::int64_t>(lines))};
    }

    /// How many pixels of the screen the picture covers in that place.
    std::int64_t pixelColumns(const RasterImageBox& box) const {
        return static_cast<std::int64_t>(
            platform::pixelAbove(box.cols * screen_.cellWidth() * screen_.scale));
    }
    std::int64_t pixelRows(const RasterImageBox& box) const {
        return static_cast<std::int64_t>(
            platform::pixelAbove(box.rows * screen_.cellHeight() * screen_.scale));
    }

  private:
    Box wantedBox(const Terminal& terminal) const {
        // One unit of the image becomes one pixel of the screen: 200 at scale 2 are 100 points.
        const Box own = image_.scaled(1 / screen_.scale);
        // An image without a requested size shrinks to this width but does not grow: 1000 by 500
        // on 80 columns of 10 becomes 800 by 400.
        const double widest = screen_.cellWidth() * static_cast<double>(terminal.cols());
        const bool hasWidth = placement_.width.unit != Unit::automatic;
        const bool hasHeight = placement_.height.unit != Unit::automatic;
        // Nobody asked for any size, so all of it shall be seen.
        if (!hasWidth && !hasHeight) return own.scaled(std::min(1.0, widest / own.width));
        Box box{requestedLength(placement_.width, screen_.cellWidth(), terminal.cols(), own.width),
                requestedLength(placement_.height, screen_.cellHeight(), terminal.rows(), own.height)};
        // At most one of these two lines runs, and it derives the open side from the requested
        // one: a height of 40 for an image of 100 by 50 gives a width of 80.
        if (placement_.preserveAspectRatio && !hasWidth) box.width = box.height * own.width / own.height;
        if (placement_.preserveAspectRatio && !hasHeight) box.height = box.width * own.height / own.width;
        return box;
    }

    Box limited(Box box, const InlineImageConfiguration& limits) const {
        const auto longest = static_cast<double>(limits.maximumDisplayDimension);
        const double highest = static_cast<double>(limits.maximumDisplayRows) * screen_.cellHeight();
        const Box most{longest, std::min(longest, highest)};
        // One factor for both sides keeps the shape: with a limit of 4096, 8192 by 1000 becomes
        // 4096 by 500. Otherwise each side is cut by itself, which gives 4096 by 1000.
        if (placement_.preserveAspectRatio)
            return box.scaled(std::min({1.0, most.width / box.width, most.height / box.height}));
        return {std::min(box.width, most.width), std::min(box.height, most.height)};
    }

    Box image_;
    Placement placement_;
    ImageScreen screen_;
};

} // namespace

std::optional<InlineImage> decodeInlineImage(Bytes file, const InlineImageConfiguration& limits) {
    const std::optional<PictureHeader> header = platform::readPictureHeader(file);
    if (!header) return std::nullopt;
    // Without a width in the header there is nothing to judge yet, so the file is decoded whole
    // and checked afterwards. A `side` of 0 is a value here; only an empty one refuses.
    const auto side = header->width > 0 ? longestSide(*header, limits) : 0;
    if (!side) return std::nullopt;
    auto picture = platform::decodePicture(file, *header, {.isUpright = true, .longestSide = *side});
    if (!picture || !isWithin({.width = picture->width, .height = picture->height},
                              limits.maximumPixelDimension, limits.maximumDecodedBytes))
        return std::nullopt;

    // The header's size goes first because the picture may be reduced: 8000 pixels at 144 dots per
    // inch are 4000 points, even if only 2000 were decoded.
    const std::int64_t ownWidth = header->width > 0 ? header->width : picture->width;
    const std::int64_t ownHeight = header->height > 0 ? header->height : picture->height;
    double width = static_cast<double>(ownWidth) * 72 / header->dotsPerInchX;
    double height = static_cast<double>(ownHeight) * 72 / header->dotsPerInchY;
    // The header counts the sides before turning, but the picture is decoded upright.
    if (header->isTurned()) std::swap(width, height);
    return InlineImage{std::move(*picture), width, height};
}

void insertInlineImage(Terminal& terminal, InlineImage image, const Placement& placement,
                       const ImageScreen& screen) {
    const Layout layout({image.width, image.height}, placement, screen);
    const auto box = layout.boxOn(terminal);
    if (!box) return;
    // A screen has no use for more pixels than it shows.
    const std::int64_t columns = layout.pixelColumns(*box);
    const std::int64_t rows = layout.pixelRows(*box);
    // `layout` is copied with its image size, placement and screen, so the work does not depend on
    // this call's variables. The outer step touches no terminal and needs no lock for it; the
    // inner one is given the terminal and drops the picture if no box can be found.
    terminal.graphics->load(terminal, [=, picture = std::move(image.picture)]() -> PictureResult {
        auto made = std::make_shared<TerminalRasterImage>(0, platform::bitmapOf(picture, columns, rows));
        return [=](Terminal& later) {
            if (const auto place = layout.boxOn(later)) placeRasterImage(later, made, *place);
        };
    });
}

void insertBitmap(Terminal& terminal, platform::Picture bitmap, const ImageScreen& screen) {
    const std::int64_t width = bitmap.width;
    const std::int64_t height = bitmap.height;
    // Division avoids an overflow of width times height times 4: 100 by 50 needs 20000 bytes, and
    // 19999 yield a width of 99, which is too little.
    const bool isWhole = width > 0 && height > 0 && width <= std::ssize(bitmap.rgba) / 4 / height;
    if (!isWhole) return;
    insertInlineImage(terminal, {std::move(bitmap), static_cast<double>(width), static_cast<double>(height)},
                      {}, screen);
}

} // namespace cobaltine
