/*
 * Builds the four faces of a view, each with an ordered list of fonts to ask for the characters it
 * lacks. resolve derives the styles of the view's font and of each fallback font, gathers one list
 * for each style, and withCascade puts that list before the one the face already had. fontSet then
 * adds a signature of the outcome, which is 0 when no face has a list.
 */
#include "engine/glyphs/FontCascade.h"

#include <algorithm>
#include <array>

namespace cobaltine {

using platform::Font;

namespace {

struct StyledFaces {
    Font normal;
    Font bold;
    Font italic;
    Font boldItalic;
};

StyledFaces stylesOf(const Font& font) {
    return {.normal = font, .bold = font.bold(), .italic = font.italic(), .boldItalic = font.boldItalic()};
}

void appendNew(std::vector<Font>& fonts, const Font& font) {
    if (std::ranges::find(fonts, font) == fonts.end()) fonts.push_back(font);
}

/// The face asks `preferred`, then what it asked before; never itself, and none twice.
Font withCascade(const Font& face, std::span<const Font> preferred) {
    // The preferred fonts come without cascades, so the face has to lose its own before it is
    // compared with them.
    const Font alone = face.withCascade({});
    std::vector<Font> cascade;
    for (const std::span<const Font> fonts : {preferred, face.cascade()})
        for (const Font& font : fonts)
            if (font != alone) appendNew(cascade, font);
    return face.withCascade(cascade);
}

/// FNV-1a over the fonts' ids, which stand for their cascades too.
std::uint64_t signature(const StyledFaces& faces) {
    const std::array all = {faces.normal, faces.bold, faces.italic, faces.boldItalic};
    if (std::ranges::all_of(all, [](const Font& face) { return face.cascade().empty(); })) return 0;
    std::uint64_t hash = 0xCBF29CE484222325;
    for (const Font& face : all)
        for (int shift = 0; shift < 32; shift += 8)
            hash = (hash ^ (face.id() >> shift & 0xFF)) * 0x100000001B3;
    // 0 is kept for faces without any cascade, so a hash that happens to be 0 becomes 1.
    return std::max<std::uint64_t>(hash, 1);
}

FrameFontSet fontSet(const StyledFaces& faces) {
    return {.normal = faces.normal,
            .bold = faces.bold,
            .italic = faces.italic,
            .boldItalic = faces.boldItalic,
            .cascadeSignature = signature(faces)};
}

} // namespace

FrameFontSet FontCascade::resolve(const Font& font, std::span<const Font> fallbackFonts) {
    const StyledFaces base = stylesOf(font);
    if (fallbackFonts.empty()) return fontSet(base);

    // A styled face takes a plainer one of its own family before another family.
    const StyledFaces primary = stylesOf(font.withCascade({}));
    std::vector<Font> forNormal;
    std::vector<Font> forBold{primary.normal};
    std::vector<Font> forItalic{primary.normal};
    std::vector<Font> forBoldItalic{primary.bold, primary.italic, primary.normal};
    for (const Font& fallback : fallbackFonts) {
        // A fallback font takes the size of the view's font, and its own cascade is dropped so
        // that the order is decided here alone.
        const StyledFaces next = stylesOf(fallback.withCascade({}).withSize(font.size()));
        forNormal.push_back(next.normal);
        // With the fallbacks A and B, the bold face asks its own normal face, then A bold, A
        // normal, B bold, B normal. The order counts, because of equal fonts the first one stays.
        forBold.insert(forBold.end(), {next.bold, next.normal});
        forItalic.insert(forItalic.end(), {next.italic, next.normal});
        forBoldItalic.insert(forBoldItalic.end(), {next.boldItalic, next.bold, next.italic, next.normal});
    }

    return fontSet({.normal = withCascade(base.normal, forNormal),
                    .bold = withCascade(base.bold, forBold),
                    .italic = withCascade(base.italic, forItalic),
                    .boldItalic = withCascade(base.boldItalic, forBoldItalic)});
}

} // namespace cobaltine
