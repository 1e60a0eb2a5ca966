#pragma once

#include "platform/Geometry.h"
#include "platform/text/Font.h"

#include <cstdint>
#include <optional>

namespace cobaltine {

/// Space around a glyph as fractions of one cell.
struct TerminalGlyphPadding {
    double top = 0;
    double left = 0;
    double bottom = 0;
    double right = 0;

    bool operator==(const TerminalGlyphPadding&) const = default;
};

/// How a glyph of the host's own font is fitted into its cells.
struct TerminalGlyphPlacementPolicy {
    enum class Placement : std::uint8_t { icon, cover, stretch, explicitWidth, grouped };

    Placement placement = Placement::icon;
    std::optional<int> maximumCellWidth = {}; ///< in cells
    /// For `grouped`: the part of the group's box that this glyph fills.
    std::optional<platform::Rect> relativeBounds = {};
    TerminalGlyphPadding padding = {};

    bool operator==(const TerminalGlyphPlacementPolicy&) const = default;
};

/// An embedder's own glyphs for characters that the view's font lacks. Called on any thread that prepares or
/// paints a frame.
class TerminalGlyphFallbackProvider {
  public:
    virtual ~TerminalGlyphFallbackProvider() = default;

    /// None leaves the character to the fonts of the view and of the system.
    virtual std::optional<TerminalGlyphPlacementPolicy> placementPolicy(char32_t character) const = 0;
    virtual std::optional<platform::Font> fallbackFont(double pointSize) const = 0;
    /// Another number whenever the answers change.
    virtual std::int64_t revision() const = 0;

    /// Tells caches of another provider and of new answers.
    std::uint64_t cacheIdentity() const;
};

} // namespace cobaltine
