#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace cobaltine {

/// What a renderer did, for those who look for what is slow. Counted only with `COBALTINE_PROFILE_STATS=1`.
///
/// What the platform layer remembers by itself is not counted here: those counters stay 0.
struct GpuCounters {
    std::int64_t metricsCacheLookups = 0;
    std::int64_t metricsCacheHits = 0;
    std::int64_t metricsCacheMisses = 0;
    std::int64_t glyphAtlasLookups = 0;
    std::int64_t glyphAtlasHits = 0;
    std::int64_t glyphAtlasMisses = 0;
    std::int64_t permanentEmptyHits = 0;
    std::int64_t fullGlyphCacheMisses = 0;
    std::int64_t rasterizations = 0;
    std::int64_t bitmapRasterizationResults = 0;
    std::int64_t emptyRasterizationResults = 0;
    std::int64_t transientRasterizationFailures = 0;
    std::int64_t glyphBoundsQueries = 0;
    std::int64_t glyphDrawCalls = 0;
    std::int64_t negativeCacheEvictions = 0;
    std::int64_t negativeCacheHighWater = 0;
    std::int64_t rasterFontRegistryLookups = 0;
    std::int64_t rasterFontRegistryHits = 0;
    std::int64_t rasterFontRegistryMisses = 0;
    std::int64_t rasterFontRegistryHighWater = 0;
    std::int64_t rasterFontRegistryTeardowns = 0;
    std::int64_t drawableHitsAvoidedMetricsLookup = 0;
    std::int64_t drawableHitsRequiredMetricsLookup = 0;
    std::int64_t metricsReusedFromDrawableMiss = 0;
    std::int64_t metricsFontRegistryHighWater = 0;
    std::int64_t fullIdentityTokensAliasingRasterIdentity = 0;
    std::int64_t fullCacheKeysAliasingRasterGlyphKey = 0;
    std::int64_t grayscaleAtlasGrows = 0;
    std::int64_t colorAtlasGrows = 0;
    std::int64_t grayscaleAtlasResets = 0;
    std::int64_t colorAtlasResets = 0;
    std::int64_t metricsEntryLimitResets = 0;
    std::int64_t metricsFontLimitResets = 0;
    std::int64_t rowsRebuilt = 0;
    std::int64_t atlasInvalidationBuildAttempts = 0;

    /// Sums, and the larger one of each highest mark.
    GpuCounters& operator+=(const GpuCounters& more);
    bool operator==(const GpuCounters&) const = default;

    struct Name {
        std::string_view name;
        std::int64_t GpuCounters::* counter;
    };
    /// All of them, in this order.
    static std::span<const Name> names();
};

} // namespace cobaltine
