#pragma once

#include "engine/gpu/FrameRenderer.h"
#include "tests/engine/glyphs/PaintedTerminal.h"

#include <cstdlib>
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
        if (!drawn) return "no frame";
        if (drawn->width() != painted.width() || drawn->height() != painted.height()) return "their sizes";
        for (int y = 0; y < painted.height(); ++y)
            for (int x = 0; x < painted.width(); ++x)
                if (!isClose(painted.row(y)[x], drawn->row(y)[x]))
                    return "x " + std::to_string(x) + ", y " + std::to_string(y);
        return "";
    }

    static bool isClose(std::uint32_t one, std::uint32_t other) {
        for (int shift = 0; shift < 32; shift += 8)
            if (std::abs(int(one >> shift & 0xFF) - int(other >> shift & 0xFF)) > 2) return false;
        return true;
    }

    std::shared_ptr<GpuSurface> surface = std::make_shared<GpuSurface>();
    std::shared_ptr<FrameRenderer> renderer = FrameRenderer::make(surface).value();
};

} // namespace cobaltine
