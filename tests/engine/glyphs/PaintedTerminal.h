#pragma once

#include "engine/frames/SnapshotUpdate.h"
#include "engine/glyphs/TerminalPicture.h"
#include "platform/PixelGrid.h"
#include "tests/engine/frames/FrameFixture.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <ostream>
#include <string>
#include <string_view>

namespace cobaltine {

constexpr double pictureScales[] = {1, 1.25, 1.5, 2};

/// A terminal whose frames are painted into one picture, as a window does it: white on black, and without a
/// caret unless a test wants one.
struct PaintedTerminal : FramedTerminal {
    using Bitmap = platform::Bitmap;

    PaintedTerminal(FrameTerminalSize size, double scale, std::string_view font = "DejaVu Sans Mono",
                    double points = 13)
        : FramedTerminal(size) {
        const platform::Font normal = platform::Font::named(font, points).value();
        view.fonts = {.normal = normal,
                      .bold = normal.bold(),
                      .italic = normal.italic(),
                      .boldItalic = normal.boldItalic()};
        view.fitGrid(size.cols, size.rows, scale);
    }

    void paint() {
        const auto prepared = frame();
        owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
            picture.paint(snapshot, prepared ? prepared->region : std::nullopt);
            picture.paintCaret(snapshot, caret);
        });
    }
    Bitmap shown(std::string_view text = {}) {
        feed(text);
        paint();
        return composed(picture);
    }

    /// The same screen, copied and painted as if nothing had been shown before.
    Bitmap paintedAtOnce() {
        SnapshotUpdate fresh;
        withTerminal(
            [&](Terminal& shown) { fresh.copy(shown, view, SnapshotSelectionState(*selection), *search); });
        fresh.finish(view);
        TerminalPicture whole;
        whole.paint(*fresh.snapshot(), std::nullopt);
        whole.paintCaret(*fresh.snapshot(), caret);
        return composed(whole);
    }

    static Bitmap composed(const TerminalPicture& from) {
        Bitmap bitmap(from.width(), from.height());
        from.compose({0, 0, bitmap.width(), bitmap.height()}, bitmap);
        return bitmap;
    }

    int cellWidth() const { return static_cast<int>(view.cellPixelWidth); }
    int cellHeight() const { return static_cast<int>(view.cellPixelHeight); }

    TerminalPicture picture;
    std::optional<TerminalPicture::Caret> caret;
};

/// How far the GPU may round otherwise than the painter, of 255.
constexpr int gpuTolerance = 2;

inline int largestDifference(std::uint32_t one, std::uint32_t other) {
    int largest = 0;
    for (int shift = 0; shift < 32; shift += 8)
        largest = std::max(largest, std::abs(int(one >> shift & 0xFF) - int(other >> shift & 0xFF)));
    return largest;
}

/// The first pixel at which two pictures differ, as a text; empty when there is none.
inline std::string difference(const platform::Bitmap& one, const platform::Bitmap& other, int tolerance = 0) {
    if (one.width() != other.width() || one.height() != other.height()) return "their sizes";
    for (int y = 0; y < one.height(); ++y)
        for (int x = 0; x < one.width(); ++x)
            if (largestDifference(one.row(y)[x], other.row(y)[x]) > tolerance)
                return "x " + std::to_string(x) + ", y " + std::to_string(y);
    return "";
}

inline platform::Bitmap cutOut(const platform::Bitmap& from, const platform::PixelRect& part) {
    platform::Bitmap cut(part.width, part.height);
    for (int y = 0; y < part.height; ++y)
        for (int x = 0; x < part.width; ++x) cut.row(y)[x] = from.row(part.y + y)[part.x + x];
    return cut;
}

} // namespace cobaltine
