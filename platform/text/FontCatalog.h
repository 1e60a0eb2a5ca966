#pragma once

#include "platform/text/FontFace.h"

#include <memory>
#include <string_view>
#include <vector>

namespace platform {

/// Patterns of installed faces, as fontconfig hands them out.
using FontSet = std::unique_ptr<FcFontSet, void (*)(FcFontSet*)>;

/// All faces of an installed family; none when it is not installed.
std::vector<const FontFace*> facesOfFamily(std::string_view family);

/// The faces to ask for characters, the closest to this family and style first.
FontSet facesByPreference(const FaceStyle& style);

std::vector<FcPattern*> patterns(const FontSet& set);

} // namespace platform
