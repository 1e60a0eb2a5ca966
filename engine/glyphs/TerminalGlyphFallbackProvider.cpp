/*
 * Adds the provider's address to its revision, so changing either changes the number.
 */
#include "engine/glyphs/TerminalGlyphFallbackProvider.h"

namespace cobaltine {

std::uint64_t TerminalGlyphFallbackProvider::cacheIdentity() const {
    return reinterpret_cast<std::uintptr_t>(this) + static_cast<std::uint64_t>(revision());
}

} // namespace cobaltine
