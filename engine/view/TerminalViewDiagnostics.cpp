#include "engine/view/TerminalViewDiagnostics.h"

namespace cobaltine {

auto TerminalViewDiagnostics::fields() -> std::span<const Field> {
#define FIELD(name) {#name, &TerminalViewDiagnostics::name}
    static constexpr Field all[] = {
        FIELD(bytesFed),
        FIELD(batches),
        FIELD(ticks),
        FIELD(frames),
        FIELD(idleTicks),
        FIELD(pauses),
        FIELD(immediateTicks),
        FIELD(renders),
        FIELD(mainHops),
        FIELD(renderLoopFrames),
        FIELD(renderLoopCoalesced),
        FIELD(metricsCacheLookups),
        FIELD(metricsCacheHits),
        FIELD(metricsCacheMisses),
        FIELD(glyphAtlasLookups),
        FIELD(glyphAtlasHits),
        FIELD(glyphAtlasMisses),
        FIELD(permanentEmptyGlyphHits),
        FIELD(fullGlyphCacheMisses),
        FIELD(glyphRasterizations),
        FIELD(bitmapRasterizationResults),
        FIELD(emptyRasterizationResults),
        FIELD(transientRasterizationFailures),
        FIELD(glyphBoundsQueries),
        FIELD(glyphDrawCalls),
        FIELD(negativeGlyphCacheEvictions),
        FIELD(negativeGlyphCacheHighWater),
        FIELD(rasterFontRegistryLookups),
        FIELD(rasterFontRegistryHits),
        FIELD(rasterFontRegistryMisses),
        FIELD(rasterFontRegistryHighWater),
        FIELD(rasterFontRegistryTeardowns),
        FIELD(drawableHitsAvoidedMetricsLookup),
        FIELD(drawableHitsRequiredMetricsLookup),
        FIELD(metricsReusedFromDrawableMiss),
        FIELD(metricsFontRegistryHighWater),
        FIELD(fullIdentityTokensAliasingRasterIdentity),
        FIELD(fullCacheKeysAliasingRasterGlyphKey),
        FIELD(grayscaleAtlasGrows),
        FIELD(colorAtlasGrows),
        FIELD(grayscaleAtlasResets),
        FIELD(colorAtlasResets),
        FIELD(metricsEntryLimitResets),
        FIELD(metricsFontLimitResets),
        FIELD(gpuRowsRebuilt),
        FIELD(atlasInvalidationBuildAttempts),
    };
#undef FIELD
    return all;
}

} // namespace cobaltine
