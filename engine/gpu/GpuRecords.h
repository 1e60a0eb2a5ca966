#pragma once

#include "platform/PixelRect.h"
#include "platform/canvas/PixelBlend.h"
#include "platform/gpu/GpuFrame.h"

#include <array>
#include <cstddef>
#include <span>
#include <vector>

namespace cobaltine {

/// Four floats: red, green, blue and alpha, premultiplied.
using GpuColor = std::array<float, 4>;

GpuColor gpuColor(const platform::Ink& ink);

/// One quad of a plain colour. Pixels are counted from the upper left corner.
struct ColorCell {
    std::array<float, 2> position;
    std::array<float, 2> size;
    GpuColor color;

    static constexpr std::array attributes{2, 2, 4};
};

/// One quad that shows a part of a texture, pixel by pixel.
struct TextCell {
    std::array<float, 2> position;
    std::array<float, 2> size;
    std::array<float, 2> texOrigin; ///< in the texture's pixels, as is the size
    std::array<float, 2> texSize;
    GpuColor color;

    static constexpr std::array attributes{2, 2, 2, 2, 4};
};

/// Records of one kind, as the GPU takes them: one float after the other.
struct RecordList {
    std::vector<float> floats;
    int count = 0;

    template <typename Record>
    void add(std::span<const Record> records) {
        const auto* const begin = reinterpret_cast<const float*>(records.data());
        floats.insert(floats.end(), begin, begin + records.size_bytes() / sizeof(float));
        count += int(records.size());
    }
    template <typename Record>
    void add(const Record& record) {
        add(std::span(&record, 1));
    }
};

/// In the order of `gpuPrograms`.
enum class GpuPipeline : std::uint8_t {
    pictures,         ///< images and coloured glyphs
    letters,          ///< coverage in any colour
    correctedLetters, ///< the same, for `GpuTextBlending::linearCorrected`
    colors,           ///< laid over what is there
    replacingColors,  ///< in place of what is there, alpha included
};

std::span<const platform::GpuProgram> gpuPrograms();

} // namespace cobaltine
