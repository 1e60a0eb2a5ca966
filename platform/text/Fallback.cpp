/*
 * Finds a font that can draw one grapheme. The text becomes a Wanted, which is put to the given
 * font, then to its cascade, then to the installed faces; if nothing has it in the wanted
 * presentation, the same round is made once more without regard to colour. The installed faces sit
 * in one SystemFaces for each starting face, which keeps its answers, failures too, for later
 * calls. One lock guards the table of these lists and another in each list guards its answers, so
 * threads may ask at the same time.
 */
#include "platform/text/Fallback.h"

#include "platform/text/FontCatalog.h"

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unordered_map>

namespace platform {

namespace {

// Based on char32_t so that a value can stand as the first character of the key in
// SystemFaces::find.
enum class Presentation : char32_t { any, monochrome, color };

/// What a face must have, and whether it should have it in colour.
struct Wanted {
    // Without the default ignorable characters, such as joiners and variation selectors, because a
    // face that lacks these can still draw the text.
    std::u32string characters;
    std::u32string composed; ///< what serves as well: accented letters in one piece
    Presentation presentation = Presentation::any;

    // One spelling must be there as a whole; a mix of both does not count. The test for empty is
    // needed because all_of is true for an empty string, and every face would then serve.
    bool isFound(const auto& has) const {
        return std::ranges::all_of(characters, has) ||
               (!composed.empty() && std::ranges::all_of(composed, has));
    }
    bool isCoveredBy(const FontFace& face) const {
        return isFound([&](char32_t character) {
            hb_codepoint_t glyph = 0;
            return hb_font_get_nominal_glyph(face.shaper(), character, &glyph) != 0;
        });
    }
    // Looks at the flag of the whole face, not at the single glyph.
    bool accepts(const FontFace& face) const {
        return presentation == Presentation::any ||
               face.hasColorGlyphs() == (presentation == Presentation::color);
    }
};

/// Empty when no letter joins its accents.
std::u32string composed(std::u32string_view characters) {
    if (characters.size() < 2) return {};
    UErrorCode error = U_ZERO_ERROR;
    const UNormalizer2* const rules = unorm2_getNFCInstance(&error);
    std::u32string result;
    for (const char32_t character : characters) {
        // U_SENTINEL is negative, like the answer for a pair that does not compose, so the first
        // character and a failed lookup both end in the branch that appends. U+0061 U+0302 U+0301
        // first becomes U+00E2, then U+1EA5.
        const UChar32 whole = result.empty() || U_FAILURE(error)
                                  ? U_SENTINEL
                                  : unorm2_composePair(rules, static_cast<UChar32>(result.back()),
                                                       static_cast<UChar32>(character));
        if (whole >= 0)
            result.back() = static_cast<char32_t>(whole);
        else
            result += character;
    }
    // Every join shortens the result by one, so equal length means that nothing was joined.
    return result.size() < characters.size() ? result : std::u32string();
}

// The presentation comes from the characters first and from the selectors after them, so a
// selector overrules. The digit 1 with U+FE0F and U+20E3 is wanted in colour, though none of its
// characters asks for that by itself. With both selectors present, the one for text wins, being
// tested last.
Wanted wantedFor(std::u32string_view grapheme) {
    constexpr char32_t textSelector = 0xFE0E;
    constexpr char32_t emojiSelector = 0xFE0F;
    Wanted wanted;
    for (const char32_t character : grapheme) {
        const auto code = static_cast<UChar32>(character);
        if (!u_hasBinaryProperty(code, UCHAR_DEFAULT_IGNORABLE_CODE_POINT)) wanted.characters += character;
        if (u_hasBinaryProperty(code, UCHAR_EMOJI_PRESENTATION)) wanted.presentation = Presentation::color;
    }
    if (grapheme.contains(emojiSelector)) wanted.presentation = Presentation::color;
    if (grapheme.contains(textSelector)) wanted.presentation = Presentation::monochrome;
    wanted.composed = composed(wanted.characters);
    return wanted;
}

/// The installed faces in the order in which one font asks them.
class SystemFaces {
  public:
    // The address serves as key because a FontFace lives as long as the program. The list is built
    // under the lock, so two threads cannot build it twice, and it is never deleted, so the
    // reference stays valid.
    static SystemFaces& of(const FontFace& face) {
        static std::mutex mutex;
        static auto& all = *new std::map<const FontFace*, SystemFaces*>;
        const std::lock_guard lock(mutex);
        auto& faces = all[&face];
        if (!faces) faces = new SystemFaces(face);
        return *faces;
    }

    const FontFace* find(const Wanted& wanted) {
        constexpr std::size_t limit = 1 << 16;
        // The presentation is part of the key, since the same characters may have different
        // answers in colour and without. The composed spelling follows from the characters and
        // need not be in it.
        const std::u32string key = static_cast<char32_t>(wanted.presentation) + wanted.characters;
        const std::lock_guard lock(mutex_);
        // A stored null is an answer as well: no installed face serves.
        if (const auto known = found_.find(key); known != found_.end()) return known->second;
        // At 65536 answers all are dropped and sought again on demand; the faces they point to are
        // not affected.
        if (found_.size() >= limit) found_.clear();
        return found_[key] = search(wanted);
    }

  private:
    explicit SystemFaces(const FontFace& face)
        : set_(facesByPreference(face.style())),
          patterns_(usablePatterns(set_)),
          characters_(FcCharSetCreate(), FcCharSetDestroy) {
        // The union of all character sets lets search refuse in one step what no face has.
        for (const FcPattern* pattern : patterns_)
            if (const FcCharSet* characters = charactersOf(pattern))
                FcCharSetMerge(characters_.get(), characters, nullptr);
    }

    // The set still belongs to the pattern and must not be destroyed here.
    static const FcCharSet* charactersOf(const FcPattern* pattern) {
        FcCharSet* characters = nullptr;
        return FcPatternGetCharSet(pattern, FC_CHARSET, 0, &characters) == FcResultMatch ? characters
                                                                                         : nullptr;
    }

    static bool hasAll(const FcCharSet* characters, const Wanted& wanted) {
        return characters &&
               wanted.isFound([&](char32_t character) { return FcCharSetHasChar(characters, character); });
    }

    const FontFace* search(const Wanted& wanted) const {
        // What nobody has would be sought everywhere.
        if (!hasAll(characters_.get(), wanted)) return nullptr;
        for (const FcPattern* pattern : patterns_) {
            // The character set is asked before the face, because FontFace::from opens the font
            // file when it first meets a face.
            if (!hasAll(charactersOf(pattern), wanted)) continue;
            // fontconfig also lists formats that HarfBuzz cannot read.
            const FontFace& face = FontFace::from(pattern);
            if (wanted.accepts(face) && wanted.isCoveredBy(face)) return &face;
        }
        // Reached when each character is somewhere, but no single acceptable face has them all.
        return nullptr;
    }

    // Owns the patterns that patterns_ points to, and must be declared before it: members are
    // initialised in this order.
    FontSet set_;
    std::vector<FcPattern*> patterns_;
    std::unique_ptr<FcCharSet, decltype(&FcCharSetDestroy)> characters_; ///< of all these faces
    std::mutex mutex_;
    std::unordered_map<std::u32string, const FontFace*> found_;
};

std::optional<Font> find(const Font& font, const Wanted& wanted) {
    const auto serves = [&](const Font& candidate) {
        return wanted.accepts(candidate.face()) && wanted.isCoveredBy(candidate.face());
    };
    if (serves(font)) return font;
    const auto cascade = font.cascade();
    if (const auto found = std::ranges::find_if(cascade, serves); found != cascade.end()) return *found;
    // The face comes at the size of the asking font and without a cascade.
    if (const FontFace* face = SystemFaces::of(font.face()).find(wanted)) return Font::of(*face, font.size());
    return std::nullopt;
}

} // namespace

std::optional<Font> fontCovering(const Font& font, std::u32string_view grapheme) {
    Wanted wanted = wantedFor(grapheme);
    // Nothing visible is wanted, so any font would do and the current one is kept.
    if (wanted.characters.empty()) return font;
    if (const auto found = find(font, wanted)) return found;
    // The first round had no restriction to lift, so a second would end the same way.
    if (wanted.presentation == Presentation::any) return std::nullopt;
    wanted.presentation = Presentation::any;
    return find(font, wanted);
}

} // namespace platform
