/*
 * Draws one sample text through both kinds of renderer surfaces and counts the pixels that differ.
 * One view with one terminal serves both runs, so the same content is drawn twice. Each run
 * installs a new renderer, prepares a snapshot, draws it and takes the captured picture. What
 * prevents a comparison is returned as a reason, not as a difference.
 */
#include "engine/gpu/GpuSurfaceComparison.h"

#include "engine/frames/TerminalRenderOwner.h"
#include "engine/gpu/FrameRenderer.h"
#include "engine/selection/SearchService.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace cobaltine {

namespace {

using RendererSurface = TerminalRenderOwner::RendererSurface;
using Picture = std::shared_ptr<const platform::Bitmap>;

constexpr std::string_view sample =
    "Cobaltine surface parity check\r\n\x1b[31mred\x1b[32m green\x1b[34m blue\x1b[0m plain\r\n"
    "\x1b[1mbold\x1b[0m \x1b[4munderline\x1b[0m 0123456789\r\n";

/// What a new view of this size shows.
struct SampleView {
    explicit SampleView(platform::Size size) {
        state.viewBounds = {.width = size.width, .height = size.height};
        state.viewFrameHeight = size.height;
        const auto cells = [](double length, double cell) {
            // At least one cell, also for a view smaller than a cell, and at most 1000: a length
            // of 3 with cells 8 wide gives 0, and so 1.
            return std::clamp<std::int64_t>(std::int64_t(length / cell), 1, 1000);
        };
        TerminalOptions options;
        options.cols = cells(size.width, state.cellDimension.width);
        options.rows = cells(size.height, state.cellDimension.height);
        terminal = std::make_shared<Terminal>(nullptr, options);
        owner.attach(terminal, std::make_shared<SelectionService>(*terminal),
                     std::make_shared<SearchService>(*terminal));
        owner.feed({reinterpret_cast<const std::uint8_t*>(sample.data()), sample.size()});
    }

    /// A display gives its renderer the frame to draw into; a layer's renderer takes one by itself.
    std::expected<Picture, GpuError> drawnOn(RendererSurface kind) {
        const auto surface = std::make_shared<GpuSurface>();
        auto renderer = FrameRenderer::make(surface);
        if (!renderer) return std::unexpected(renderer.error());
        (*renderer)->waitForCompletionAfterCommit = (*renderer)->capturesRenderedTexture = true;
        // A null picture is a value here, not an error: the renderer exists, but got nothing to
        // draw. The caller therefore tests both the result and the pointer in it.
        if (!owner.installRenderer(*renderer, kind) || !owner.prepareRendererSnapshot(state)) return nullptr;
        GpuDrawableFrame frame;
        owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
            const platform::PixelRect size = FrameRenderer::pictureSize(*snapshot.renderContext);
            frame = surface->nextFrame(size.width, size.height);
        });
        // The drawing uses the snapshot prepared above, so the frame was given the size of that
        // same snapshot.
        owner.drawWithRenderer(kind == RendererSurface::display ? &frame : nullptr);
        return (*renderer)->lastRenderedTexture;
    }

    FrameViewState state;
    std::shared_ptr<Terminal> terminal;
    TerminalRenderOwner owner;
};

GpuSurfaceComparison unavailable(std::string reason) {
    return {.unavailableReason = std::move(reason)};
}

/// Not with a length that is no length, nor with one that no GPU draws.
bool canBeDrawn(platform::Size size) {
    // NaN fails both comparisons, and infinity the second one, so neither gets as far as the
    // conversion to whole cells.
    const auto isPossible = [](double length) { return length > 0 && length <= 16384; };
    return isPossible(size.width) && isPossible(size.height);
}

} // namespace

GpuSurfaceComparison compareGpuSurfaces(platform::Size size) {
    SampleView view(canBeDrawn(size) ? size : platform::Size());
    const auto display = view.drawnOn(RendererSurface::display);
    // Asked before the second run, since a missing device has a reason of its own; other failures
    // share the one below.
    if (!display && display.error().kind == GpuError::Kind::deviceUnavailable)
        return unavailable("no GPU device");
    const auto layer = view.drawnOn(RendererSurface::layer);
    if (!display || !layer || !*display || !*layer) return unavailable("no drawable or renderer available");
    const auto one = (*display)->pixels();
    const auto other = (*layer)->pixels();
    if (one.size() != other.size()) return unavailable("surfaces produced different buffer sizes");

    GpuSurfaceComparison result{.totalPixels = std::ssize(one)};
    // The mask leaves out the top eight bits: 0xFF102030 and 0x00102030 count as equal, while
    // 0xFF102031 differs from both.
    constexpr std::uint32_t colors = 0xFFFFFF;
    for (std::size_t i = 0; i < one.size(); ++i) {
        result.differingPixels += ((one[i] ^ other[i]) & colors) != 0;
        // Measured against the first pixel of the display's picture alone. A picture of one colour
        // leaves this at 0, so two blank pictures don't pass as a match.
        result.nonUniformPixels += ((one[i] ^ one[0]) & colors) != 0;
    }
    return result;
}

} // namespace cobaltine
