#pragma once

#include <cstdint>
#include <string>

namespace cobaltine {

/// Why a terminal cannot be drawn by the GPU, or cannot stop being drawn by it.
struct GpuError {
    enum class Kind : std::uint8_t {
        deviceUnavailable,
        shaderCompilationFailed,
        atlasUnavailable,
        rendererBusy,
    };
    Kind kind;
    std::string detail = {};

    std::string description() const {
        switch (kind) {
        case Kind::deviceUnavailable: return "No GPU device is available.";
        case Kind::shaderCompilationFailed: return "Failed to compile GPU shader source: " + detail;
        case Kind::atlasUnavailable: return "Failed to create the glyph atlas.";
        case Kind::rendererBusy: return "The GPU renderer did not become idle before teardown.";
        }
        return {};
    }

    bool operator==(const GpuError&) const = default;
};

} // namespace cobaltine
