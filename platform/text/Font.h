#pragma once

#include "platform/Geometry.h"

#include <compare>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

class FontFace;
struct FaceStyle;

/// The number of a glyph within its font; 0 stands for a missing character.
using GlyphId = std::uint16_t;

/// Unhinted, in points. Heights are measured from the baseline, upwards.
struct FontMetrics {
    double ascent = 0;
    double descent = 0; ///< how far letters reach below the baseline, as a positive number
    double leading = 0;
    double underlinePosition = 0; ///< of the line's centre, so mostly negative
    double underlineThickness = 0;
    double xHeight = 0;
};

/// A face at a size, with the fonts to ask first for characters that it lacks.
///
/// A small value that names one object for the life of the program: fonts of equal face, size and cascade are
/// the same font with the same id. Usable from any thread. A size that is not a positive number counts as 12.
class Font {
  public:
    /// The plainest face of an installed family.
    static std::optional<Font> named(std::string_view family, double size);
    /// What the system prefers for text in columns.
    static Font monospaced(double size);
    static Font of(const FontFace& face, double size);

    std::uint32_t id() const;
    const std::string& postScriptName() const;
    const std::string& family() const;
    double size() const;
    const FontMetrics& metrics() const;

    /// Fonts to ask before those of the system. They have this font's size and no cascade of their own.
    std::span<const Font> cascade() const;

    std::optional<GlyphId> glyph(char32_t character) const;
    std::optional<GlyphId> glyphNamed(std::string_view name) const;
    double advance(GlyphId glyph) const;
    /// Where the glyph's ink lies when its origin is at (0, 0); empty for a blank.
    Rect inkBox(GlyphId glyph) const;

    Font withSize(double size) const;
    Font withCascade(std::span<const Font> cascade) const;

    /// The face of the family with this style besides the one it has; the font itself when there is none. So
    /// `boldItalic` is only bold where the family has no italics.
    Font bold() const;
    Font italic() const;
    Font boldItalic() const;

    const FontFace& face() const;

    bool operator==(const Font&) const = default;

  private:
    struct Data;
    struct Table;

    explicit Font(const Data& data) : data_(&data) {}
    static Font interned(const FontFace& face, double size, std::vector<Font> cascade);
    Font styled(const FaceStyle& wanted) const;

    const Data* data_;
};

} // namespace platform

template <>
struct std::hash<platform::Font> {
    std::size_t operator()(const platform::Font& font) const noexcept { return font.id(); }
};
