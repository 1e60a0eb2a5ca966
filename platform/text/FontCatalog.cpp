/*
 * Asks fontconfig for installed faces, either those of one family or all of them sorted by
 * closeness to a style. The first way returns finished FontFace objects, which outlive the query;
 * the second returns the raw set, which callers pass through usablePatterns. The patterns from
 * there still belong to the set and are valid only as long as it is.
 */
#include "platform/text/FontCatalog.h"

#include <string>

namespace platform {

namespace {

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

// The copy supplies the closing zero that a string_view need not have; fontconfig copies the text
// in turn.
Pattern familyPattern(std::string_view family) {
    Pattern pattern(FcPatternCreate(), FcPatternDestroy);
    FcPatternAddString(pattern.get(), FC_FAMILY,
                       reinterpret_cast<const FcChar8*>(std::string(family).c_str()));
    return pattern;
}

} // namespace

std::vector<const FontFace*> facesOfFamily(std::string_view family) {
    const Pattern pattern = familyPattern(family);
    // The listed patterns carry only the properties named here. FontFace::from keeps what it reads
    // at the first meeting, so a property that it needs must be in this list.
    const std::unique_ptr<FcObjectSet, decltype(&FcObjectSetDestroy)> properties(
        FcObjectSetBuild(FC_FILE, FC_INDEX, FC_SCALABLE, FC_VARIABLE, FC_FAMILY, FC_WEIGHT, FC_SLANT,
                         FC_WIDTH, FC_COLOR, FC_POSTSCRIPT_NAME, nullptr),
        FcObjectSetDestroy);
    const FontSet found(FcFontList(nullptr, pattern.get(), properties.get()), FcFontSetDestroy);

    std::vector<const FontFace*> faces;
    for (const FcPattern* face : usablePatterns(found))
        if (const FontFace& readable = FontFace::from(face); readable.isReadable())
            faces.push_back(&readable);
    return faces;
}

FontSet facesByPreference(const FaceStyle& style) {
    const Pattern pattern = familyPattern(style.family);
    FcPatternAddInteger(pattern.get(), FC_WEIGHT, style.weight);
    FcPatternAddInteger(pattern.get(), FC_SLANT, style.slant);
    FcPatternAddInteger(pattern.get(), FC_WIDTH, style.width);
    // Both substitutions have to come before the sort, the configured ones first.
    FcConfigSubstitute(nullptr, pattern.get(), FcMatchPattern);
    FcDefaultSubstitute(pattern.get());
    FcResult result = FcResultMatch;
    // FcFalse keeps faces that add no new characters to those before them.
    return {FcFontSort(nullptr, pattern.get(), FcFalse, nullptr, &result), FcFontSetDestroy};
}

std::vector<FcPattern*> usablePatterns(const FontSet& set) {
    std::vector<FcPattern*> usable;
    // A null set gives an empty list. A pattern that does not say whether it is scalable is left
    // out.
    for (int i = 0; set && i < set->nfont; ++i) {
        FcBool isScalable = FcFalse;
        FcBool isVariable = FcFalse;
        FcPatternGetBool(set->fonts[i], FC_SCALABLE, 0, &isScalable);
        FcPatternGetBool(set->fonts[i], FC_VARIABLE, 0, &isVariable);
        if (isScalable && !isVariable) usable.push_back(set->fonts[i]);
    }
    return usable;
}

} // namespace platform
