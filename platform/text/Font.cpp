/*
 * Gives each combination of face, size and cascade one permanent Data, and hands out Font values
 * that merely point to it. Whatever makes a font, from a family name to a change of size, cascade
 * or style, ends in interned, which measures the face and assigns the id once. Glyph questions go
 * to the face's HarfBuzz font, which answers in units of the face, and are scaled to points here.
 * Changes of style look through the family's installed faces and keep the cascade.
 */
#include "platform/text/Font.h"

#include "platform/Log.h"
#include "platform/text/FontCatalog.h"

#include <algorithm>
#include <cmath>
#include <harfbuzz/hb-ot.h>
#include <map>
#include <mutex>
#include <set>
#include <tuple>

namespace platform {

// Filled in under the lock of interned and only read afterwards, so the accessors need no lock.
struct Font::Data {
    std::uint32_t id;
    const FontFace* face;
    double size;
    std::vector<Font> cascade;
    FontMetrics metrics;

    // In a face of 1000 units, 500 units at size 12 are 6 points.
    double points(double units) const { return units * size / face->unitsPerEm(); }
};

namespace {

// NaN must not get into the key of the font table, because it has no place in the order of a map.
double validSize(double size) {
    return std::isfinite(size) && size > 0 ? size : 12;
}

FontMetrics measured(const FontFace& face, double size) {
    hb_font_extents_t extents{};
    // Without line extents of its own, a face of 1000 units gets 800 above the baseline and 200
    // below; the line gap stays 0.
    if (!hb_font_get_h_extents(face.shaper(), &extents)) {
        extents.ascender = static_cast<int>(face.unitsPerEm() * 0.8);
        extents.descender = -static_cast<int>(face.unitsPerEm() * 0.2);
    }
    const double scale = size / face.unitsPerEm();
    const auto metric = [&](hb_ot_metrics_tag_t tag) {
        hb_position_t value = 0;
        hb_ot_metrics_get_position_with_fallback(face.shaper(), tag, &value);
        return value * scale;
    };
    // The offset is taken as the line's upper edge, and half the thickness leads to its centre: an
    // offset of -100 with a thickness of 50 gives -125.
    const double thickness = metric(HB_OT_METRICS_TAG_UNDERLINE_SIZE);
    return {.ascent = extents.ascender * scale,
            .descent = -extents.descender * scale,
            .leading = extents.line_gap * scale,
            .underlinePosition = metric(HB_OT_METRICS_TAG_UNDERLINE_OFFSET) - thickness / 2,
            .underlineThickness = thickness,
            .xHeight = metric(HB_OT_METRICS_TAG_X_HEIGHT)};
}

/// The face closest to the wanted weight among those of this boldness, slant and width.
const FontFace* closestFace(const std::vector<const FontFace*>& faces, const FaceStyle& wanted) {
    const FontFace* closest = nullptr;
    // Weight decides, then slant. File and index settle ties, so the choice does not depend on the
    // order in which fontconfig lists the faces. For a wanted weight of 200, a face of 205 beats
    // one of 180.
    const auto distance = [&](const FontFace& face) {
        return std::tuple(std::abs(face.style().weight - wanted.weight),
                          std::abs(face.style().slant - wanted.slant), face.file(), face.index());
    };
    for (const FontFace* face : faces) {
        const FaceStyle& style = face->style();
        if (style.isBold() != wanted.isBold() || style.isItalic() != wanted.isItalic() ||
            style.width != wanted.width)
            continue;
        if (!closest || distance(*face) < distance(*closest)) closest = face;
    }
    return closest;
}

// Normal width counts before upright, and upright before regular weight, so a bold face of normal
// width beats a condensed regular one. Null for an empty list.
const FontFace* plainestFace(const std::vector<const FontFace*>& faces) {
    const auto distance = [](const FontFace* face) {
        const FaceStyle& style = face->style();
        return std::tuple(std::abs(style.width - FC_WIDTH_NORMAL), style.isItalic(),
                          std::abs(style.weight - FC_WEIGHT_REGULAR), face->file(), face->index());
    };
    const auto plainest = std::ranges::min_element(faces, {}, distance);
    return plainest == faces.end() ? nullptr : *plainest;
}

// Compares a letter that is narrow in proportional fonts with one that is wide. A font without
// either of them does not qualify.
bool hasEqualWidths(const Font& font) {
    const auto narrow = font.glyph(U'i');
    const auto wide = font.glyph(U'W');
    return narrow && wide && font.advance(*narrow) == font.advance(*wide);
}

// A style that the family lacks returns a font already in the set, which leaves fewer than four
// ids.
bool hasFourStyles(const Font& font) {
    return std::set{font.id(), font.bold().id(), font.italic().id(), font.boldItalic().id()}.size() == 4;
}

} // namespace

std::optional<Font> Font::named(std::string_view family, double size) {
    const FontFace* face = plainestFace(facesOfFamily(family));
    if (!face) return std::nullopt;
    return interned(*face, size, {});
}

Font Font::monospaced(double size) {
    // Chosen once, at the first call, and kept for the life of the program. The 12 below serves
    // only the comparison; the requested size is applied at the end.
    static const FontFace& preferred = []() -> const FontFace& {
        std::optional<Font> best;
        std::optional<Font> readable;
        std::set<std::string> seen;
        for (const FcPattern* pattern : usablePatterns(facesByPreference({.family = "monospace"}))) {
            const std::string family = FontFace::from(pattern).style().family;
            // The list holds single faces, so a family turns up several times; only its first
            // appearance is examined.
            if (!seen.insert(family).second) continue;
            const auto font = named(family, 12);
            if (!font) continue;
            // Remembers the first font that can at least show letters, in case none has equal
            // widths.
            if (!readable && font->glyph(U'W')) readable = font;
            if (!hasEqualWidths(*font)) continue;
            // The first family with equal widths and all four styles ends the search. Otherwise
            // the first with equal widths is taken.
            if (hasFourStyles(*font)) return font->face();
            if (!best) best = font;
        }
        if (best) return best->face();
        log(LogLevel::error, "text", "no monospaced font is installed");
        return readable ? readable->face() : FontFace::none();
    }();
    return interned(preferred, size, {});
}

Font Font::of(const FontFace& face, double size) {
    return interned(face, size, {});
}

/// Fonts are never given back: they are few, small, and their ids must not be used again.
Font Font::interned(const FontFace& face, double size, std::vector<Font> cascade) {
    using Key = std::tuple<const FontFace*, double, std::vector<std::uint32_t>>;
    static std::mutex mutex;
    static auto& fonts = *new std::map<Key, const Data*>;

    // Corrected before it enters the key, so that sizes of -1 and 12 name the same font.
    size = validSize(size);
    Key key{&face, size, {}};
    // The ids can stand for the fonts of the cascade because each id names exactly one interned
    // font. Their order matters.
    for (const Font& font : cascade) std::get<2>(key).push_back(font.id());
    const std::lock_guard lock(mutex);
    auto& known = fonts[key];
    // The new entry is already in the map and counted, so ids begin at 1. Nothing is ever erased,
    // so no number comes twice.
    if (!known)
        known = new Data{.id = static_cast<std::uint32_t>(fonts.size()),
                         .face = &face,
                         .size = size,
                         .cascade = std::move(cascade),
                         .metrics = measured(face, size)};
    return Font(*known);
}

std::uint32_t Font::id() const {
    return data_->id;
}
const std::string& Font::postScriptName() const {
    return data_->face->postScriptName();
}
const std::string& Font::family() const {
    return data_->face->style().family;
}
double Font::size() const {
    return data_->size;
}
const FontMetrics& Font::metrics() const {
    return data_->metrics;
}
std::span<const Font> Font::cascade() const {
    return data_->cascade;
}
const FontFace& Font::face() const {
    return *data_->face;
}

std::optional<GlyphId> Font::glyph(char32_t character) const {
    hb_codepoint_t glyph = 0;
    if (!hb_font_get_nominal_glyph(face().shaper(), character, &glyph)) return std::nullopt;
    return static_cast<GlyphId>(glyph);
}

std::optional<GlyphId> Font::glyphNamed(std::string_view name) const {
    hb_codepoint_t glyph = 0;
    if (!hb_font_get_glyph_from_name(face().shaper(), name.data(), static_cast<int>(name.size()), &glyph))
        return std::nullopt;
    return static_cast<GlyphId>(glyph);
}

double Font::advance(GlyphId glyph) const {
    return data_->points(hb_font_get_glyph_h_advance(face().shaper(), glyph));
}

// HarfBuzz gives the upper edge and a negative height. A bearing of 700 with a height of -900 puts
// the lower edge at -200 and makes the box 900 high, before scaling.
Rect Font::inkBox(GlyphId glyph) const {
    hb_glyph_extents_t box{};
    if (!hb_font_get_glyph_extents(face().shaper(), glyph, &box)) return {};
    return {.x = data_->points(box.x_bearing),
            .y = data_->points(box.y_bearing + box.height), // measured downwards
            .width = data_->points(box.width),
            .height = data_->points(-box.height)};
}

// The cascade is resized along with the font, as its fonts must have the same size. The recursion
// ends there, because withCascade leaves those fonts no cascade of their own.
Font Font::withSize(double size) const {
    size = validSize(size);
    if (size == data_->size) return *this;
    std::vector<Font> cascade;
    for (const Font& font : data_->cascade) cascade.push_back(font.withSize(size));
    return interned(face(), size, std::move(cascade));
}

// Replaces the present cascade. Each font is reduced to its face and interned anew at this size,
// whatever size or cascade it came with.
Font Font::withCascade(std::span<const Font> cascade) const {
    std::vector<Font> own;
    for (const Font& font : cascade) own.push_back(interned(font.face(), size(), {}));
    return interned(face(), size(), std::move(own));
}

// Only the weight changes; slant and width are kept. A demibold face already counts as bold and is
// returned as it is.
Font Font::bold() const {
    FaceStyle wanted = face().style();
    if (wanted.isBold()) return *this;
    wanted.weight = FC_WEIGHT_BOLD;
    return styled(wanted);
}
Font Font::italic() const {
    FaceStyle wanted = face().style();
    if (wanted.isItalic()) return *this;
    wanted.slant = FC_SLANT_ITALIC;
    return styled(wanted);
}
Font Font::boldItalic() const {
    return bold().italic(); // many families have no italics, but bold text must look bold
}

// The cascade is passed on unchanged, so its fonts do not take on the new style.
Font Font::styled(const FaceStyle& wanted) const {
    const FontFace* found = closestFace(facesOfFamily(wanted.family), wanted);
    return found ? interned(*found, size(), data_->cascade) : *this;
}

} // namespace platform
