/*
 * Measures how far a picture drawn by the GPU is from the painter's, pixel by pixel, and sets up
 * the renderer that draws it. `GpuPicture` installs its renderer in a render owner, and
 * `comparison` reports the differences as JSON.
 */
#include "tools/vt/GpuPicture.h"

#include "engine/model/Profiling.h"
#include "tools/vt/Command.h"

#include <QJsonArray>
#include <algorithm>
#include <cstdlib>

namespace vt {

using namespace cobaltine;

namespace {

/// Rounding may differ by this much, of 255.
constexpr int tolerance = 2;

// Compares the four bytes of a pixel one by one, so 0xFF102030 against 0xFF122030 gives 2. The
// bytes become `int` before the subtraction, which would wrap around if unsigned.
int largestDifference(std::uint32_t one, std::uint32_t other) {
    int largest = 0;
    for (int shift = 0; shift < 32; shift += 8)
        largest = std::max(largest, std::abs(int(one >> shift & 0xFF) - int(other >> shift & 0xFF)));
    return largest;
}

} // namespace

QJsonObject comparison(FrameRenderer& renderer, const platform::Bitmap* drawn,
                       const platform::Bitmap& painted) {
    int differing = 0;
    int largest = 0;
    QJsonValue first;
    for (int y = 0; y < painted.height(); ++y) {
        for (int x = 0; x < painted.width(); ++x) {
            // A pixel that the drawn picture lacks, or a missing picture, counts as the full 255.
            // Only the area of the painted picture is looked at.
            const bool isDrawn = drawn && x < drawn->width() && y < drawn->height();
            const int difference = isDrawn ? largestDifference(painted.row(y)[x], drawn->row(y)[x]) : 255;
            largest = std::max(largest, difference);
            if (difference <= tolerance) continue;
            // Keeps the first place in reading order; it stays null when nothing exceeds the
            // tolerance.
            if (differing++ == 0) first = QJsonArray{x, y};
        }
    }
    QJsonObject result{{"device", QString::fromStdString(renderer.device())},
                       {"differing", differing},
                       {"largest", largest},
                       {"first", first}};
    if (!TerminalProfiling::isRecording()) return result;
    const GpuCounters counters = renderer.totalProfileCounters();
    QJsonObject counted;
    for (const auto& [name, counter] : GpuCounters::names())
        counted[QString::fromLatin1(name.data(), qsizetype(name.size()))] = qint64(counters.*counter);
    result["counters"] = counted;
    return result;
}

GpuPicture::GpuPicture(TerminalRenderOwner& owner) : owner_(owner) {
    auto renderer = FrameRenderer::make(surface_);
    if (!renderer) throw CommandFailure(renderer.error().description());
    renderer_ = std::move(*renderer);
    // Set before the owner gets the renderer, so it holds from the first frame on.
    renderer_->waitForCompletionAfterCommit = true;
    owner_.installRenderer(renderer_, TerminalRenderOwner::RendererSurface::layer);
}

} // namespace vt
