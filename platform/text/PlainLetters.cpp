/*
 * Finds out whether a font's plain letters can be drawn one by one, without shaping them together.
 * For each of four scripts `canChange` asks the font's substitution tables whether other glyphs
 * can arise, and `giveTheirOwnGlyphs` confirms by shaping the letters once. The answer is worked
 * out once for a face and kept under a lock.
 */
#include "platform/text/PlainLetters.h"

#include "platform/text/FontFace.h"

#include <array>
#include <harfbuzz/hb-ot.h>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace platform {

namespace {

using GlyphSet = std::unique_ptr<hb_set_t, decltype(&hb_set_destroy)>;

GlyphSet emptySet() {
    return {hb_set_create(), hb_set_destroy};
}

constexpr hb_feature_t without(hb_tag_t feature) {
    return {feature, 0, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END};
}
/// On by default, but they act only around a fraction slash.
constexpr std::array fractions{without(HB_TAG('f', 'r', 'a', 'c')), without(HB_TAG('n', 'u', 'm', 'r')),
                               without(HB_TAG('d', 'n', 'o', 'm'))};

struct Letters {
    std::vector<char32_t> characters;
    std::vector<hb_codepoint_t> glyphs;
};

// The two lists run in parallel: the glyph at an index belongs to the character there. Characters
// that the font lacks are left out and don't count against it.
Letters lettersOf(const FontFace& face) {
    Letters letters;
    for (char32_t character = 0; character < plainLettersEnd; ++character) {
        hb_codepoint_t glyph = 0;
        if (!isPlainLetter(character) || !hb_font_get_nominal_glyph(face.shaper(), character, &glyph))
            continue;
        letters.characters.push_back(character);
        letters.glyphs.push_back(glyph);
    }
    return letters;
}

/// Whether any substitution could turn these glyphs, in any order, into others.
bool canChange(const FontFace& face, const Letters& letters, const hb_segment_properties_t& properties) {
    hb_face_t* const tables = hb_font_get_face(face.shaper());
    // The plan holds the lookups for this script with the fraction features off; left on, their
    // special digits would count as changes.
    const std::unique_ptr<hb_shape_plan_t, decltype(&hb_shape_plan_destroy)> plan(
        hb_shape_plan_create_cached(tables, &properties, fractions.data(), fractions.size(), nullptr),
        hb_shape_plan_destroy);
    const GlyphSet lookups = emptySet();
    hb_ot_shape_plan_collect_lookups(plan.get(), HB_OT_TAG_GSUB, lookups.get());
    const GlyphSet glyphs = emptySet();
    for (const hb_codepoint_t glyph : letters.glyphs) hb_set_add(glyphs.get(), glyph);
    // Counted in the set and not in the list, since two characters may share a glyph.
    const unsigned count = hb_set_get_population(glyphs.get());
    // Adds whatever the lookups can produce from the set, step by step. If f and i are glyphs 10
    // and 11 and a ligature makes 12, the count goes from 2 to 3.
    hb_ot_layout_lookups_substitute_closure(tables, lookups.get(), glyphs.get());
    return hb_set_get_population(glyphs.get()) != count;
}

/// Since they don't change each other, all are asked at once.
bool giveTheirOwnGlyphs(const FontFace& face, const Letters& letters,
                        const hb_segment_properties_t& properties) {
    const std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> buffer(hb_buffer_create(),
                                                                            hb_buffer_destroy);
    const int length = static_cast<int>(letters.characters.size());
    hb_buffer_add_utf32(buffer.get(), reinterpret_cast<const std::uint32_t*>(letters.characters.data()),
                        length, 0, length);
    hb_buffer_set_segment_properties(buffer.get(), &properties);
    // Default features will do here: the fraction slash, U+2044, is not among the letters.
    hb_shape(face.shaper(), buffer.get(), nullptr, 0);
    unsigned count = 0;
    const hb_glyph_info_t* const shaped = hb_buffer_get_glyph_infos(buffer.get(), &count);
    // A ligature or a split glyph changes the count. Tested first, because the loop below uses one
    // index for both lists.
    if (count != letters.glyphs.size()) return false;
    for (unsigned i = 0; i < count; ++i)
        if (shaped[i].codepoint != letters.glyphs[i]) return false;
    return true;
}

bool isApart(const FontFace& face) {
    const Letters letters = lettersOf(face);
    // Without letters both tests would pass with nothing to compare.
    if (letters.glyphs.empty()) return false;
    // Fonts list their substitutions by script, so one that leaves Latin alone may still have
    // ligatures for Cyrillic.
    for (const hb_script_t script :
         {HB_SCRIPT_COMMON, HB_SCRIPT_LATIN, HB_SCRIPT_GREEK, HB_SCRIPT_CYRILLIC}) {
        hb_segment_properties_t properties = HB_SEGMENT_PROPERTIES_DEFAULT;
        properties.direction = HB_DIRECTION_LTR;
        properties.script = script;
        properties.language = hb_language_get_default();
        if (canChange(face, letters, properties) || !giveTheirOwnGlyphs(face, letters, properties))
            return false;
    }
    return true;
}

} // namespace

bool drawsLettersApart(const Font& font) {
    static std::mutex mutex;
    static auto& answers = *new std::map<const FontFace*, bool>;
    const std::lock_guard lock(mutex);
    // A new entry starts as false and is filled in under the same lock, so another thread waits
    // for the answer and doesn't see the placeholder.
    const auto [answer, isNew] = answers.try_emplace(&font.face());
    if (isNew) answer->second = isApart(font.face());
    return answer->second;
}

bool hasAllOfAscii(const Font& font) {
    for (char32_t character = 0x20; character <= 0x7E; ++character)
        if (!font.glyph(character)) return false;
    return true;
}

} // namespace platform
