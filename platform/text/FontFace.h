#pragma once

#include <cstdint>
#include <fontconfig/fontconfig.h>
#include <harfbuzz/hb.h>
#include <span>
#include <string>

namespace platform {

/// What fontconfig says about a face, in its own units.
struct FaceStyle {
    std::string family;
    int weight = FC_WEIGHT_REGULAR;
    int slant = FC_SLANT_ROMAN;
    int width = FC_WIDTH_NORMAL;

    bool isBold() const { return weight >= FC_WEIGHT_DEMIBOLD; }
    bool isItalic() const { return slant != FC_SLANT_ROMAN; }
};

/// One face of a font file. Lives as long as the program and never changes, so that any thread may measure
/// and shape with it.
class FontFace {
  public:
    /// The face behind one of fontconfig's patterns, the same object for the same face.
    static const FontFace& from(const FcPattern* pattern);
    /// Stands in where no font is installed: it has no characters.
    static const FontFace& none();

    const std::string& file() const { return file_; }
    int index() const { return index_; } ///< as FreeType counts: a named instance in the upper bits
    const FaceStyle& style() const { return style_; }
    bool hasColorGlyphs() const { return hasColorGlyphs_; }
    bool isReadable() const { return hb_face_get_glyph_count(hb_font_get_face(shaper_)) > 0; }
    const std::string& postScriptName() const { return postScriptName_; }

    /// Measures in units of the face, `unitsPerEm` to its size.
    hb_font_t* shaper() const { return shaper_; }
    double unitsPerEm() const { return unitsPerEm_; }

    /// The whole font file as it was when the face was opened.
    std::span<const std::uint8_t> bytes() const;

    FontFace(const FontFace&) = delete;
    FontFace& operator=(const FontFace&) = delete;

  private:
    FontFace() = default;
    void open(hb_face_t* face);

    std::string file_;
    int index_ = 0;
    FaceStyle style_;
    bool hasColorGlyphs_ = false;
    std::string postScriptName_;
    hb_font_t* shaper_ = nullptr;
    double unitsPerEm_ = 0;
};

} // namespace platform
