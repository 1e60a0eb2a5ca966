/*
 * Describes the images of a terminal as JSON and writes their pixels out as PNG files. `addImages`
 * puts lists of the Kitty graphics and of the raster pictures in the text into a screen object,
 * and `writeImages` saves both kinds into a folder. Both number the raster pictures through
 * `pictures`, so for an unchanged terminal the numbers in the JSON match those in the file names.
 */
#include "tools/vt/Images.h"

#include "engine/graphics/KittyPlaceholders.h"
#include "engine/graphics/KittyRenderModel.h"
#include "engine/graphics/RasterImages.h"
#include "engine/graphics/TerminalGraphics.h"
#include "platform/images/Picture.h"
#include "tools/vt/Command.h"

#include <QJsonArray>
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <vector>

namespace vt {

namespace {

using namespace cobaltine;

/// Without the hair by which sums of fractions miss a round number.
QJsonValue number(double value) {
    // Keeps six decimals, so 2.9999999999 becomes 3.
    return std::round(value * 1e6) / 1e6;
}
QJsonValue number(std::int64_t value) {
    return static_cast<qint64>(value);
}

// Each number goes to the overload for its type. A plain `int` or a 32-bit id would fit both
// equally well and not compile, which is why callers widen ids to `std::int64_t` first.
template <typename... Numbers>
QJsonArray list(Numbers... numbers) {
    return {number(numbers)...};
}

QJsonArray list(const TerminalKittyPlaceholderRect& rect) {
    return list(rect.x, rect.y, rect.width, rect.height);
}

QJsonArray imageList(Terminal& terminal) {
    QJsonArray images;
    for (const auto& [id, image] : terminal.graphics->screen(terminal).images()) {
        const std::optional<std::uint32_t> name = image.imageNumber;
        images.append(
            QJsonObject{{"id", number(std::int64_t{id})},
                        {"number", name ? number(std::int64_t{*name}) : QJsonValue()},
                        {"width", number(image.width)},
                        {"height", number(image.height)},
                        {"frames", number(std::ssize(image.animation.frames))},
                        {"frame", number(static_cast<std::int64_t>(image.animation.currentIndex) + 1)}});
    }
    return images;
}

QJsonArray placementList(const KittyGraphicsRenderSnapshot& snapshot) {
    QJsonArray placements;
    for (const KittyGraphicsRenderPlacement& placement : snapshot.placements) {
        const KittyGraphicsCellGeometry& cells = placement.geometry;
        const KittyGraphicsPixelRect& source = placement.visibleSource;
        placements.append(QJsonObject{{"image", number(std::int64_t{placement.imageId})},
                                      {"placement", number(std::int64_t{placement.placementId})},
                                      {"row", number(cells.row)},
                                      {"col", number(cells.column)},
                                      {"rows", number(cells.rows)},
                                      {"cols", number(cells.columns)},
                                      {"drawn", list(placement.drawnColumns, placement.drawnRows)},
                                      {"offset", list(placement.pixelOffsetX, placement.pixelOffsetY)},
                                      {"source", list(source.x, source.y, source.width, source.height)},
                                      {"z", placement.zIndex},
                                      {"virtual", placement.isVirtual}});
    }
    return placements;
}

QJsonArray placeholderList(Terminal& terminal, const KittyGraphicsRenderSnapshot& snapshot) {
    // Needs a terminal with a delegate. When that knows no cell size, the default `CellSize` is
    // used.
    const auto cell = terminal.delegate()->cellSizeInPixels(terminal).value_or(Terminal::CellSize{});
    QJsonArray pieces;
    for (const TerminalKittyPlaceholderPlacement& piece : visibleKittyPlaceholderPlacements(
             terminal, snapshot, {static_cast<double>(cell.width), static_cast<double>(cell.height)}))
        pieces.append(QJsonObject{{"image", number(std::int64_t{piece.imageId})},
                                  {"source", list(piece.source)},
                                  {"destination", list(piece.destination)}});
    return pieces;
}

/// The pictures in the text, each where its first band is seen.
std::vector<const TerminalRasterImage*> pictures(const std::vector<TerminalRasterPlacement>& bands) {
    // Pictures are the same only if they are the same object; equal pixels do not matter. With
    // bands of A, B and A again the result is A, B. The pointers are borrowed, so the bands must
    // outlive the result.
    std::vector<const TerminalRasterImage*> all;
    for (const TerminalRasterPlacement& placement : bands)
        if (std::ranges::find(all, placement.band.image.get()) == all.end())
            all.push_back(placement.band.image.get());
    return all;
}

QJsonArray bandList(Terminal& terminal) {
    const std::vector<TerminalRasterPlacement> placements = rasterImagePlacements(terminal);
    const auto numbered = pictures(placements);
    QJsonArray bands;
    for (const auto& [row, band] : placements) {
        // The search always succeeds, because `numbered` was made from these same placements.
        // Numbers start at 1, so bands that share a number belong to one picture.
        const std::int64_t picture = std::ranges::find(numbered, band.image.get()) - numbered.begin() + 1;
        // A band may begin partway into its cell: row 5 with a top of 0.25 is given as 5.25.
        bands.append(QJsonObject{{"picture", number(picture)},
                                 {"row", number(static_cast<double>(row) + band.top)},
                                 {"col", number(static_cast<double>(band.col) + band.left)},
                                 {"cols", number(band.cols)},
                                 {"rows", number(band.rows)},
                                 {"source", list(band.sourceY, band.sourceHeight)}});
    }
    return bands;
}

} // namespace

void addImages(QJsonObject& screen, Terminal& terminal) {
    // Taken once, so that the placements and the placeholders describe the same state.
    const KittyGraphicsRenderSnapshot snapshot = kittyGraphicsRenderSnapshot(terminal);
    screen["images"] = imageList(terminal);
    screen["placements"] = placementList(snapshot);
    screen["placeholders"] = placeholderList(terminal, snapshot);
    screen["pictures"] = bandList(terminal);
}

void writeImages(Terminal& terminal, const std::string& folder) {
    std::error_code error;
    // The error is not looked at here, and a folder that already exists is none. If the folder
    // cannot be made, the first write fails and `check` reports it.
    std::filesystem::create_directories(folder, error);
    const auto check = [&](bool isWritten) {
        if (!isWritten) throw BadArguments("cannot write into '" + folder + "'");
    };
    for (const auto& [id, image] : terminal.graphics->screen(terminal).images()) {
        const std::string name = folder + "/image-" + std::to_string(id);
        const auto write = [&](const KittyGraphicsAnimationFrame& frame, const std::string& suffix) {
            check(platform::writePng({image.width, image.height, frame.rgba.bytes()}, name + suffix));
        };
        const auto& frames = image.animation.frames;
        // The current frame is written for every image, and an animated one gets all its frames
        // besides. Image 7 with three frames at index 1 gives image-7.png, then image-7-1.png to
        // image-7-3.png, where the second equals image-7.png.
        write(frames[image.animation.currentIndex], ".png");
        for (std::size_t i = 0; i < frames.size() && image.isAnimated(); ++i)
            write(frames[i], "-" + std::to_string(i + 1) + ".png");
    }
    // Kept in a variable because `pictures` returns pointers into what these bands hold, and they
    // are used throughout the loop.
    const std::vector<TerminalRasterPlacement> bands = rasterImagePlacements(terminal);
    std::size_t count = 0;
    for (const TerminalRasterImage* picture : pictures(bands))
        check(picture->pixels()->writePng(folder + "/picture-" + std::to_string(++count) + ".png"));
}

} // namespace vt
