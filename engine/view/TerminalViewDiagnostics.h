#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace cobaltine {

/// How much work a view has done since it was made, or since its counters were reset.
struct TerminalViewDiagnostics {
    std::int64_t bytesFed = 0;         ///< handed to the parser
    std::int64_t batches = 0;          ///< such hand-overs
    std::int64_t ticks = 0;            ///< of the frame driver
    std::int64_t frames = 0;           ///< ticks that made a frame
    std::int64_t idleTicks = 0;        ///< ticks with nothing to draw
    std::int64_t pauses = 0;           ///< times the clock was stopped because nothing changed
    std::int64_t immediateTicks = 0;   ///< ticks that didn't wait for the clock
    std::int64_t renders = 0;          ///< frames that were painted, by the GPU or without it
    std::int64_t mainHops = 0;         ///< calls from the terminal that reached the view on the main thread
    std::int64_t renderLoopFrames = 0; ///< drawn on a thread of their own
    std::int64_t renderLoopCoalesced = 0; ///< requests for one that found another waiting

    // What the GPU renderer did; 0 without one.

    std::int64_t metricsCacheLookups = 0;
    std::int64_t metricsCacheHits = 0;
    std::int64_t metricsCacheMisses = 0;
    std::int64_t glyphAtlasLookups = 0;
    std::int64_t glyphAtlasHits = 0;
    std::int64_t glyphAtlasMisses = 0;
    std::int64_t permanentEmptyGlyphHits = 0;
    std::int64_t fullGlyphCacheMisses = 0;
    std::int64_t glyphRasterizations = 0;
    std::int64_t bitmapRasterizationResults = 0;
    std::int64_t emptyRasterizationResults = 0;
    std::int64_t transientRasterizationFailures = 0;
    std::int64_t glyphBoundsQueries = 0;
    std::int64_t glyphDrawCalls = 0;
    std::int64_t negativeGlyphCacheEvictions = 0;
    std::int64_t negativeGlyphCacheHighWater = 0;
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
    std::int64_t gpuRowsRebuilt = 0;
    std::int64_t atlasInvalidationBuildAttempts = 0;

    std::int64_t meanBatchBytes() const { return batches == 0 ? 0 : bytesFed / batches; }

    struct Field {
        std::string_view name;
        std::int64_t TerminalViewDiagnostics::* counter;
    };
    /// All of them, in this order.
    static std::span<const Field> fields();

    bool operator==(const TerminalViewDiagnostics&) const = default;
};

} // namespace cobaltine
