#pragma once

#include "platform/Clamped.h"
#include "platform/OptionSet.h"

#include <cstdint>
#include <limits>
#include <optional>
#include <string>

namespace cobaltine {

/// How far the kitty graphics protocol may go.
struct KittyGraphicsConfiguration {
    /// Where images may come from besides the byte stream.
    enum class LocalMedium : std::uint8_t { regularFiles = 1, temporaryFiles = 2, sharedMemory = 4 };
    using LocalMediaPolicy = platform::OptionSet<LocalMedium>;

    platform::Clamped<0, std::numeric_limits<std::uint32_t>::max()> storageLimitBytesPerScreen = 10'000'000;
    LocalMediaPolicy localMediaPolicy;
    std::optional<std::string> trustedTemporaryDirectory;
    platform::Clamped<0> maximumImageDimension = 10'000; ///< pixels of a side
    platform::Clamped<0> maximumImageBytes = 400 << 20;
    platform::Clamped<0> maximumPlacementCells = 4096;

    bool operator==(const KittyGraphicsConfiguration&) const = default;
};

/// How large inline images may be, before and after decoding.
struct InlineImageConfiguration {
    platform::Clamped<0> maximumPixelDimension = 10'000;
    platform::Clamped<0> maximumDecodedBytes = 64 << 20;
    platform::Clamped<0> maximumDisplayDimension = 4096;
    platform::Clamped<0> maximumDisplayRows = 512;
    platform::Clamped<0> maximumExplicitColumns = 200;
    bool downsampleOversizedImages = true;

    bool operator==(const InlineImageConfiguration&) const = default;
};

} // namespace cobaltine
