#pragma once

#include "platform/text/FontFace.h"

#include <memory>
#include <string_view>
#include <vector>

namespace platform {

/// Patterns of installed faces, as fontconfig hands them out.
using FontSet = std::unique_ptr<FcFontSet, void (*)(FcFontSet*)>;

/// The faces of an installed family; none when it is not installed. A family may also come in files that only
/// fontconfig reads, such as Type 1 and web fonts: these are left out.
std::vector<const FontFace*> facesOfFamily(std::string_view family);

/// The faces to ask for characters, the closest to this family and style first.
FontSet facesByPreference(const FaceStyle& style);

/// Without the old bitmap fonts, which can be drawn in no other size than theirs, and without variable fonts
/// as a whole: their named styles are faces of their own.
std::vector<FcPattern*> usablePatterns(const FontSet& set);

} // namespace platform
