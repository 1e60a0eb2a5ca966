#include "engine/graphics/RasterImages.h"

#include "engine/graphics/TerminalGraphics.h"
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <cmath>

namespace cobaltine {

namespace {

constexpr std::size_t mostBandsOfLine = 32;

} // namespace

double requestedLength(const ImageSizeRequest& request, double cell, std::int64_t cells, double own) {
    const auto value = static_cast<double>(request.value);
    switch (request.unit) {
    case ImageSizeRequest::Unit::cells: return value * cell;
    case ImageSizeRequest::Unit::pixels: return value;
    case ImageSizeRequest::Unit::percent: return value * cell * static_cast<double>(cells) / 100;
    case ImageSizeRequest::Unit::automatic: break;
    }
    return own;
}

void insertRasterImage(Terminal& terminal, const std::shared_ptr<TerminalRasterImage>& image,
                       const RasterImageSize& size) {
    constexpr double longest = 65'535;
    constexpr double mostLines = 4096;
    if (!(size.cellWidth > 0 && size.cellHeight > 0) || !image->pixels()) return;
    const auto ownWidth = static_cast<double>(image->width());
    const auto ownHeight = static_cast<double>(image->height());
    double width = requestedLength(size.width, size.cellWidth, terminal.cols(), ownWidth);
    double height = requestedLength(size.height, size.cellHeight, terminal.rows(), ownHeight);
    const bool hasWidth = size.width.unit != ImageSizeRequest::Unit::automatic;
    const bool hasHeight = size.height.unit != ImageSizeRequest::Unit::automatic;
    if (size.preserveAspectRatio && (hasWidth || hasHeight)) {
        const double scale = !hasWidth    ? height / ownHeight
                             : !hasHeight ? width / ownWidth
                                          : std::min(height / ownHeight, width / ownWidth);
        width = scale * ownWidth;
        height = scale * ownHeight;
    }
    const auto isUsable = [](double length) { return length > 0 && length <= longest; };
    const double lines = std::ceil(height / size.cellHeight);
    if (!isUsable(width) || !isUsable(height) || !(lines <= mostLines)) return;
    placeRasterImage(terminal, image,
                     {.cols = width / size.cellWidth,
                      .rows = height / size.cellHeight,
                      .lines = static_cast<std::int64_t>(lines)});
}

void placeRasterImage(Terminal& terminal, const std::shared_ptr<TerminalRasterImage>& image,
                      const RasterImageBox& box) {
    terminal.graphics->pictures.add(image);
    const std::int64_t col = terminal.buffer().x();
    const TerminalImage whole{.image = image,
                              .col = col,
                              .left = box.left,
                              .top = box.top,
                              .cols = box.cols,
                              .rows = box.rows,
                              .sourceHeight = static_cast<double>(image->height())};
    for (std::int64_t line = 0; line < box.lines; ++line) {
        if (auto band = whole.bandOn(line)) attachImageToCursorLine(terminal, std::move(*band));
        cmdLineFeed(terminal);
        terminal.buffer().setX(col);
    }
}

void attachImageToCursorLine(Terminal& terminal, TerminalImage band) {
    Buffer& buffer = terminal.buffer();
    const std::int64_t row = buffer.yBase() + buffer.y();
    CircularBufferLineList& lines = buffer.lines();
    std::size_t surplus = lines[row].images().size();
    surplus -= std::min(surplus, mostBandsOfLine - 1);
    lines.removeImages(row, [&](const TerminalImage& older) {
        const bool isLeaving = surplus > 0 || band.covers(older);
        if (surplus > 0) --surplus;
        return isLeaving;
    });
    lines.addImage(row, std::make_shared<TerminalImage>(std::move(band)));
    terminal.markRowDirty(buffer.y());
}

std::vector<TerminalRasterPlacement> rasterImageSlices(Terminal& terminal, std::int64_t row) {
    std::vector<TerminalRasterPlacement> bands;
    const CircularBufferLineList& lines = terminal.buffer().lines();
    if (row < 0 || row >= lines.count()) return bands;
    for (const auto& band : lines[row].images())
        if (band->image && band->image->pixels()) bands.push_back({row, *band});
    return bands;
}

std::vector<TerminalRasterPlacement> rasterImagePlacements(Terminal& terminal) {
    std::vector<TerminalRasterPlacement> all;
    const std::int64_t top = terminal.buffer().yDisp();
    if (!terminal.buffer().hasAnyImages()) return all;
    for (std::int64_t row = 0; row < terminal.rows(); ++row)
        for (TerminalRasterPlacement& band : rasterImageSlices(terminal, top + row))
            all.push_back({row, std::move(band.band)});
    return all;
}

} // namespace cobaltine
