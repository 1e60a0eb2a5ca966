#pragma once

#include "engine/gpu/FrameRenderer.h"
#include "tests/engine/glyphs/PaintedTerminal.h"

#include <memory>
#include <string>

namespace cobaltine {

/// A terminal whose frames are painted, and drawn by the GPU as well.
struct DrawnTerminal : PaintedTerminal {
    DrawnTerminal(FrameTerminalSize size, double scale, std::string_view font = "DejaVu Sans Mono",
                  double points = 13)
        : PaintedTerminal(size, scale, font, points) {
        caret.emplace();
        owner.installRenderer(renderer, TerminalRenderOwner::RendererSurface::layer);
    }

    /// How the GPU's picture differs from the painter's; empty when nobody could tell.
    std::string differenceAfter(std::string_view text) {
        const Bitmap painted = shown(text);
        owner.drawWithRenderer();
        renderer->wait();
        return differenceTo(painted);
    }

    std::string differenceTo(const Bitmap& painted) {
        const auto drawn = surface->newest();
        return drawn ? difference(painted, *drawn, gpuTolerance) : "no frame";
    }

    std::shared_ptr<GpuSurface> surface = std::make_shared<GpuSurface>();
    std::shared_ptr<FrameRenderer> renderer = FrameRenderer::make(surface).value();
};

} // namespace cobaltine
