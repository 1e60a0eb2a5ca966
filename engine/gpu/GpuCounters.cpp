/*
 * Lists the counters as pairs of a name and a member pointer, and adds two sets of them by walking
 * that list. A counter that is missing from the list is neither named to callers nor summed.
 */
#include "engine/gpu/GpuCounters.h"

#include <algorithm>

namespace cobaltine {

std::span<const GpuCounters::Name> GpuCounters::names() {
// The text and the member pointer come from the same word, so a name can't differ from its
// counter.
#define COUNTER(name) {#name, &GpuCounters::name}
    // Static, because the returned span points into it after the call.
    static constexpr Name all[] = {
        COUNTER(metricsCacheLookups),
        COUNTER(metricsCacheHits),
        COUNTER(metricsCacheMisses),
        COUNTER(glyphAtlasLookups),
        COUNTER(glyphAtlasHits),
        COUNTER(glyphAtlasMisses),
        COUNTER(permanentEmptyHits),
        COUNTER(fullGlyphCacheMisses),
        COUNTER(rasterizations),
        COUNTER(bitmapRasterizationResults),
        COUNTER(emptyRasterizationResults),
        COUNTER(transientRasterizationFailures),
        COUNTER(glyphBoundsQueries),
        COUNTER(glyphDrawCalls),
        COUNTER(negativeCacheEvictions),
        COUNTER(negativeCacheHighWater),
        COUNTER(rasterFontRegistryLookups),
        COUNTER(rasterFontRegistryHits),
        COUNTER(rasterFontRegistryMisses),
        COUNTER(rasterFontRegistryHighWater),
        COUNTER(rasterFontRegistryTeardowns),
        COUNTER(drawableHitsAvoidedMetricsLookup),
        COUNTER(drawableHitsRequiredMetricsLookup),
        COUNTER(metricsReusedFromDrawableMiss),
        COUNTER(metricsFontRegistryHighWater),
        COUNTER(fullIdentityTokensAliasingRasterIdentity),
        COUNTER(fullCacheKeysAliasingRasterGlyphKey),
        COUNTER(grayscaleAtlasGrows),
        COUNTER(colorAtlasGrows),
        COUNTER(grayscaleAtlasResets),
        COUNTER(colorAtlasResets),
        COUNTER(metricsEntryLimitResets),
        COUNTER(metricsFontLimitResets),
        COUNTER(rowsRebuilt),
        COUNTER(atlasInvalidationBuildAttempts),
    };
#undef COUNTER
    return all;
}

GpuCounters& GpuCounters::operator+=(const GpuCounters& more) {
    // The loop adds up the high-water marks, too, so their old values are needed to put that
    // right. Marks of 5 and 3 become 8 in the loop, and then 5, the larger one.
    const GpuCounters before = *this;
    for (const Name& each : names()) this->*each.counter += more.*each.counter;
    for (const auto mark : {&GpuCounters::negativeCacheHighWater, &GpuCounters::rasterFontRegistryHighWater,
                            &GpuCounters::metricsFontRegistryHighWater})
        this->*mark = std::max(before.*mark, more.*mark);
    return *this;
}

} // namespace cobaltine
