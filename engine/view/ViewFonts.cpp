#include "engine/view/ViewFonts.h"

#include "engine/glyphs/FontCascade.h"

namespace cobaltine {

FrameFontSet viewFonts(const platform::Font& primary, const std::vector<platform::Font>& fallback) {
    const FontCascade::ResolvedFaces faces = FontCascade::resolve(primary, fallback);
    return {.normal = faces.normal,
            .bold = faces.bold,
            .italic = faces.italic,
            .boldItalic = faces.boldItalic,
            .unCascadedPrimaryFaces = faces.unCascadedPrimaryFaces,
            .cascadeSignature = faces.cascadeSignature};
}

} // namespace cobaltine
