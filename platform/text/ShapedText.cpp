/*
 * Shapes text with HarfBuzz into runs of positioned glyphs and remembers the results. `shape`
 * first looks in a store shared by the threads; on a miss the thread's own `Shaper` does the work
 * outside the store's lock. The shaper takes the items of a text in order: `shapeItem` fills its
 * one buffer, and `append` reads it before the next item overwrites it. The pen and the last
 * letter carry over from item to item, so that positions run through the whole text.
 */
#include "platform/text/ShapedText.h"

#include "platform/text/Graphemes.h"
#include "platform/text/TextItems.h"

#include <algorithm>
#include <functional>
#include <mutex>
#include <string>
#include <unicode/uchar.h>
#include <unordered_map>

namespace platform {

namespace {

class Shaper {
  public:
    ShapedText shape(std::u16string_view text, const Font& font) {
        text_ = text;
        pen_ = 0;
        letter_ = {};
        ShapedText shaped;
        const std::vector<TextItem> items = itemized(text, font);
        for (const TextItem& item : items) {
            // Neighbouring items with the same font share a run, even if their scripts differ.
            if (shaped.runs.empty() || shaped.runs.back().font != item.font)
                shaped.runs.push_back({item.font, item.begin, item.end, {}});
            shaped.runs.back().end = item.end;
            shapeItem(item);
            append(item, shaped.runs.back().glyphs);
        }
        return shaped;
    }

    Shaper() = default;
    ~Shaper() { hb_buffer_destroy(buffer_); }
    Shaper(const Shaper&) = delete;
    Shaper& operator=(const Shaper&) = delete;

  private:
    void shapeItem(const TextItem& item) {
        // The first result stands unless it has a narrow ligature; then the second pass replaces
        // it in the buffer.
        run(item, {});
        if (hasNarrowLigature(item)) {
            const hb_feature_t noLigatures{HB_TAG('l', 'i', 'g', 'a'), 0, HB_FEATURE_GLOBAL_START,
                                           HB_FEATURE_GLOBAL_END};
            run(item, {&noLigatures, 1});
        }
    }

    void run(const TextItem& item, std::span<const hb_feature_t> features) {
        // Without its neighbours, which would make Arabic letters join.
        const std::u16string_view text = text_.substr(item.begin, item.end - item.begin);
        // After shaping, the buffer holds glyphs and not characters, so it is emptied and
        // described anew.
        hb_buffer_clear_contents(buffer_);
        hb_buffer_set_flags(buffer_,
                            static_cast<hb_buffer_flags_t>(HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES |
                                                           HB_BUFFER_FLAG_DO_NOT_INSERT_DOTTED_CIRCLE));
        // With this direction cluster numbers don't fall from one glyph to the next, which the
        // walks over clusters below rely on.
        hb_buffer_set_direction(buffer_, HB_DIRECTION_LTR);
        hb_buffer_set_script(buffer_, item.script);
        hb_buffer_set_language(buffer_, language_);
        const int length = static_cast<int>(text.size());
        // Clusters count from the start of the item; `item.begin` must be added to get a place in
        // the text.
        hb_buffer_add_utf16(buffer_, reinterpret_cast<const std::uint16_t*>(text.data()), length, 0, length);
        hb_shape(item.font.face().shaper(), buffer_, features.data(), static_cast<unsigned>(features.size()));
    }

    /// In a grid of cells a ligature must fill the cells of its letters.
    bool hasNarrowLigature(const TextItem& item) const {
        if (item.script != HB_SCRIPT_LATIN && item.script != HB_SCRIPT_GREEK &&
            item.script != HB_SCRIPT_CYRILLIC)
            return false;
        const auto glyphs = infos();
        // A ligature leaves fewer glyphs than units, so other items are done without measuring.
        if (glyphs.size() >= item.end - item.begin) return false;
        for (std::size_t i = 0; i < glyphs.size();) {
            const std::uint32_t cluster = glyphs[i].cluster;
            int width = 0;
            // The widest glyph stands for the cluster, since marks in it may have no width. If
            // three letters of 600 become one glyph of 600, that is less than 1800 and too narrow;
            // a glyph of 1800 would pass.
            for (; i < glyphs.size() && glyphs[i].cluster == cluster; ++i)
                width = std::max(width, advance(item, glyphs[i].codepoint));
            const std::uint32_t end = i < glyphs.size() ? item.begin + glyphs[i].cluster : item.end;
            if (width < widthOfLetters(item, item.begin + cluster, end)) return true;
        }
        return false;
    }

    int widthOfLetters(const TextItem& item, std::uint32_t begin, std::uint32_t end) const {
        int width = 0;
        // Marks and signs in the cluster add nothing. A letter without a glyph counts with the
        // width of glyph 0.
        for (std::uint32_t i = begin; i < end; ++i)
            if (u_isalpha(text_[i])) width += advance(item, item.font.glyph(text_[i]).value_or(0));
        return width;
    }

    /// In units of the face, so that equal widths are equal.
    static int advance(const TextItem& item, hb_codepoint_t glyph) {
        return hb_font_get_glyph_h_advance(item.font.face().shaper(), glyph);
    }

    void append(const TextItem& item, std::vector<ShapedGlyph>& glyphs) {
        // From units of the face to the size of the font: at size 15 with 1000 units per em, an
        // advance of 600 becomes 9.
        const double scale = item.font.size() / item.font.face().unitsPerEm();
        const auto shaped = infos();
        const std::uint32_t first = firstSeen(item, shaped);
        const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer_, nullptr);
        glyphs.reserve(glyphs.size() + shaped.size());
        // Asked once for the item, to spare most text the search in `accentOf` for each glyph.
        const bool hasAccents =
            std::ranges::any_of(text_.substr(item.begin, item.end - item.begin), isAccent);
        bool isLed = false; // by a glyph with an advance
        std::size_t clusterStart = glyphs.size();
        for (std::size_t i = 0; i < shaped.size(); ++i) {
            if (i > 0 && shaped[i].cluster != shaped[i - 1].cluster) {
                isLed = false;
                clusterStart = glyphs.size();
            }
            ShapedGlyph& glyph = glyphs.emplace_back(
                ShapedGlyph{.glyph = static_cast<GlyphId>(shaped[i].codepoint),
                            .offset = item.begin + std::max(shaped[i].cluster, first),
                            .position = {pen_ + positions[i].x_offset * scale, positions[i].y_offset * scale},
                            .advance = positions[i].x_advance * scale});
            // An accent needs a letter before it, possibly from an earlier item; without one it is
            // placed like other glyphs.
            if (const char16_t accent = hasAccents && letter_.width > 0 ? accentOf(item, shaped, i) : 0) {
                // An offset of its own means that the font has attached the mark, so its place is
                // kept.
                if (positions[i].x_offset == 0) standOverLetter(accent, item.font, glyph);
                // Even a mark that the font gives a width must not push the next letter away.
                glyph.advance = 0;
            }
            // Set before the pen moves on, so that `start` is the left edge of the letter.
            if (glyph.advance > 0) letter_ = {pen_, glyph.advance};
            pen_ += glyph.advance;
            if (!isLed && glyph.advance > 0) {
                isLed = true;
                // Moves the first glyph with an advance to the front of its cluster: mark, mark,
                // letter becomes letter, mark, mark. Positions are already stored, so nothing
                // shifts on the screen. `glyph` refers to another element afterwards, so this has
                // to come last.
                std::rotate(glyphs.begin() + static_cast<std::ptrdiff_t>(clusterStart), glyphs.end() - 1,
                            glyphs.end());
            }
        }
    }

    /// Characters without a glyph, such as soft hyphens, are counted to the letter behind them when the text
    /// begins with them.
    std::uint32_t firstSeen(const TextItem& item, std::span<const hb_glyph_info_t> shaped) const {
        const auto next = std::ranges::find_if(shaped, [](const auto& glyph) { return glyph.cluster > 0; });
        const std::uint32_t end = next == shaped.end() ? item.end - item.begin : next->cluster;
        std::uint32_t first = 0;
        // At least one character is left for the glyph. If a soft hyphen and a letter make up the
        // first cluster, `end` is 2 and the result is 1, the letter's place.
        while (first + 1 < end &&
               u_hasBinaryProperty(text_[item.begin + first], UCHAR_DEFAULT_IGNORABLE_CODE_POINT))
            ++first;
        return first;
    }

    /// Some fonts draw marks like letters, and attach them to a few only: they would stand over the next
    /// letter.
    void standOverLetter(char16_t accent, const Font& font, ShapedGlyph& glyph) const {
        const Rect ink = font.inkBox(glyph.glyph);
        const double inkMiddle = ink.x + ink.width / 2;
        // Such ink already reaches back over the letter before the pen. For a letter 8 wide, a
        // middle at -4 is left alone.
        if (inkMiddle < -letter_.width / 4) return;
        // These marks span two letters, so they are centered on the edge between them.
        const bool joinsLetters = accent >= 0x35C && accent <= 0x362;
        const double place = letter_.start + (joinsLetters ? letter_.width : letter_.width / 2);
        const double width = font.advance(glyph.glyph);
        // Centers the advance, or the ink if there is no advance. Over a letter from 10 to 18 the
        // place is 14: a mark 8 wide starts at 10, one without width and with its ink's middle at
        // 1 starts at 13.
        glyph.position.x = place - (width > 0 ? width / 2 : inkMiddle);
    }

    /// Which of its cluster's marks a glyph is; 0 for a letter, and for vowel signs: they may have a width of
    /// their own.
    char16_t accentOf(const TextItem& item, std::span<const hb_glyph_info_t> shaped,
                      std::size_t index) const {
        const std::uint32_t begin = shaped[index].cluster;
        std::uint32_t end = item.end - item.begin;
        // Looks for the next cluster and stops once `end` has come down to it.
        for (std::size_t next = index + 1; next < shaped.size() && end > shaped[next].cluster; ++next)
            if (shaped[next].cluster != begin) end = shaped[next].cluster;
        // A mark is recognized by the font's own glyph for it. One that was merged into its letter
        // or replaced by another glyph does not match, and the glyph keeps its advance.
        for (const char16_t character : text_.substr(item.begin + begin, end - begin))
            if (isAccent(character) && item.font.glyph(character) == shaped[index].codepoint)
                return character;
        return 0;
    }

    static bool isAccent(char16_t character) {
        // A quick way out, as the plain ranges hold no marks.
        if (isPlain(character)) return false;
        const int type = u_charType(character);
        const hb_script_t script = hb_unicode_script(hb_unicode_funcs_get_default(), character);
        return (type == U_NON_SPACING_MARK || type == U_ENCLOSING_MARK) &&
               (script == HB_SCRIPT_INHERITED || script == HB_SCRIPT_CYRILLIC);
    }

    // Points into the buffer, so it is good until the next `run`.
    std::span<const hb_glyph_info_t> infos() const {
        unsigned count = 0;
        const hb_glyph_info_t* first = hb_buffer_get_glyph_infos(buffer_, &count);
        return {first, count};
    }

    hb_buffer_t* buffer_ = hb_buffer_create();
    hb_language_t language_ = hb_language_get_default();
    std::u16string_view text_;
    double pen_ = 0;
    struct {
        double start = 0;
        double width = 0;
    } letter_; ///< the last one
};

struct Piece {
    Font font;
    std::u16string text;
};
// Lets `find` look up a text without copying it; the key that is stored owns its text.
struct PieceView {
    Font font;
    std::u16string_view text;
};
struct PieceHash {
    using is_transparent = void;
    // Both kinds of key must hash alike, so the text is hashed as a view for either.
    std::size_t operator()(const auto& piece) const {
        return std::hash<std::u16string_view>()(piece.text) ^
               std::hash<Font>()(piece.font) * 0x9E3779B97F4A7C15;
    }
};
struct SamePiece {
    using is_transparent = void;
    bool operator()(const auto& a, const auto& b) const { return a.font == b.font && a.text == b.text; }
};

/// Starts anew when it is full: the words on the screen are soon back.
class ShapedPieces {
  public:
    // The caller shares ownership, so its text survives when the store is emptied.
    std::shared_ptr<const ShapedText> find(const PieceView& piece) {
        const std::lock_guard lock(mutex_);
        const auto found = pieces_.find(piece);
        return found == pieces_.end() ? nullptr : found->second;
    }

    void keep(const PieceView& piece, const std::shared_ptr<const ShapedText>& shaped) {
        constexpr std::size_t limit = 1 << 20;
        constexpr std::size_t weightOfPiece = 16;
        const std::lock_guard lock(mutex_);
        // Tested before adding, so the weight may pass the limit by one piece. Pieces of 4 units
        // weigh 20, which makes room for some 52,000 of them.
        if (weight_ > limit) {
            pieces_.clear();
            weight_ = 0;
        }
        weight_ += weightOfPiece + piece.text.size();
        // Two threads may shape the same piece at once; the later result replaces the earlier,
        // though both have been added to the weight.
        pieces_.insert_or_assign(Piece{piece.font, std::u16string(piece.text)}, shaped);
    }

  private:
    std::mutex mutex_;
    std::unordered_map<Piece, std::shared_ptr<const ShapedText>, PieceHash, SamePiece> pieces_;
    std::size_t weight_ = 0; ///< grows with the number of pieces and with their length
};

} // namespace

std::shared_ptr<const ShapedText> shape(std::u16string_view text, const Font& font) {
    static auto& pieces = *new ShapedPieces;
    // One for each thread, because its buffer and pen belong to the text being shaped.
    thread_local Shaper shaper;
    const PieceView piece{font, text};
    if (auto known = pieces.find(piece)) return known;
    auto shaped = std::make_shared<const ShapedText>(shaper.shape(text, font));
    pieces.keep(piece, shaped);
    return shaped;
}

} // namespace platform
