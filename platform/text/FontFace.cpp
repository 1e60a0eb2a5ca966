/*
 * Turns fontconfig's patterns into permanent FontFace objects, one for each pair of file and
 * index. The first request reads the style, opens the file and prepares a HarfBuzz font, all under
 * one lock; later requests get the same object. Once prepared, the HarfBuzz objects are immutable,
 * so threads can share them.
 */
#include "platform/text/FontFace.h"

#include <harfbuzz/hb-ot.h>
#include <map>
#include <mutex>
#include <utility>

namespace platform {

namespace {

// Takes the first value where a property has several, and an empty string where it has none.
std::string textOf(const FcPattern* pattern, const char* property) {
    FcChar8* value = nullptr;
    return FcPatternGetString(pattern, property, 0, &value) == FcResultMatch
               ? reinterpret_cast<const char*>(value)
               : "";
}

// Asking for a double also accepts properties stored as integers; the fraction is cut off.
int numberOf(const FcPattern* pattern, const char* property, int otherwise) {
    double value = otherwise; // a variable face has a range, which is no number
    FcPatternGetDouble(pattern, property, 0, &value);
    return static_cast<int>(value);
}

} // namespace

const FontFace& FontFace::from(const FcPattern* pattern) {
    static std::mutex mutex;
    static auto& faces = *new std::map<std::pair<std::string, int>, const FontFace*>;

    const std::string file = textOf(pattern, FC_FILE);
    const int index = numberOf(pattern, FC_INDEX, 0);
    const std::lock_guard lock(mutex);
    // Creates a null entry for a new face, which is filled in before the lock is released.
    auto& known = faces[{file, index}];
    if (known) return *known;

    auto* face = new FontFace;
    face->file_ = file;
    // Must be set before open, which reads the named instance from it.
    face->index_ = index;
    face->style_ = {.family = textOf(pattern, FC_FAMILY),
                    .weight = numberOf(pattern, FC_WEIGHT, FC_WEIGHT_REGULAR),
                    .slant = numberOf(pattern, FC_SLANT, FC_SLANT_ROMAN),
                    .width = numberOf(pattern, FC_WIDTH, FC_WIDTH_NORMAL)};
    face->postScriptName_ = textOf(pattern, FC_POSTSCRIPT_NAME);
    FcBool hasColor = FcFalse;
    FcPatternGetBool(pattern, FC_COLOR, 0, &hasColor);
    face->hasColorGlyphs_ = hasColor;

    // A file that cannot be read yields an empty blob and so a face without glyphs. It is kept all
    // the same, and isReadable tells it apart.
    hb_blob_t* data = hb_blob_create_from_file(file.c_str());
    // The lower 16 bits choose the face within the file: 0x00020001 is face 1 with named instance
    // 2.
    face->open(hb_face_create(data, static_cast<unsigned>(index) & 0xFFFF));
    hb_blob_destroy(data);
    known = face;
    return *face;
}

const FontFace& FontFace::none() {
    static const FontFace* face = [] {
        auto* empty = new FontFace;
        empty->open(hb_face_get_empty());
        return empty;
    }();
    return *face;
}

std::span<const std::uint8_t> FontFace::bytes() const {
    hb_blob_t* file = hb_face_reference_blob(hb_font_get_face(shaper_));
    unsigned length = 0;
    const char* bytes = hb_blob_get_data(file, &length);
    hb_blob_destroy(file); // the face holds it, too
    return {reinterpret_cast<const std::uint8_t*>(bytes), length};
}

// Takes over the caller's reference to the face; the HarfBuzz font holds its own.
void FontFace::open(hb_face_t* face) {
    hb_face_make_immutable(face);
    unitsPerEm_ = hb_face_get_upem(face);
    shaper_ = hb_font_create(face);
    hb_face_destroy(face);
    // With the scale equal to the units per em, results come in units of the face.
    hb_font_set_scale(shaper_, static_cast<int>(unitsPerEm_), static_cast<int>(unitsPerEm_));
    // Instances count from 1 in the index, where 0 means none, but from 0 in HarfBuzz, so 2
    // becomes 1.
    if (const int instance = index_ >> 16; instance > 0)
        hb_font_set_var_named_instance(shaper_, static_cast<unsigned>(instance - 1));
    // Comes last, because an immutable font ignores further settings.
    hb_font_make_immutable(shaper_);
}

} // namespace platform
