#include "platform/text/ShapedText.h"

#include "platform/text/Fallback.h"
#include "platform/text/FontFace.h"
#include "platform/text/Graphemes.h"

#include <algorithm>
#include <functional>
#include <mutex>
#include <string>
#include <unicode/uchar.h>
#include <unicode/utf16.h>
#include <unordered_map>

namespace platform {

namespace {

/// What HarfBuzz shapes at once.
struct Item {
    Font font;
    hb_script_t script;
    std::uint32_t begin;
    std::uint32_t end;
};

class Itemizer {
  public:
    Itemizer(std::u16string_view text, const Font& font) : text_(text), font_(font) {}

    std::vector<Item>& items() {
        Graphemes graphemes(text_);
        for (std::uint32_t begin = 0; begin < text_.size();) {
            const std::uint32_t end = graphemes.endAfter(begin);
            addGrapheme(begin, end);
            begin = end;
        }
        return items_;
    }

  private:
    void addGrapheme(std::uint32_t begin, std::uint32_t end) {
        if (end - begin == 1 && isPlain(text_[begin]) && font_.glyph(text_[begin])) {
            add(text_[begin], font_, begin, end);
            return;
        }
        std::u32string characters;
        for (std::uint32_t i = begin; i < end;) characters += characterAt(i);
        if (const auto font = fontCovering(font_, characters)) {
            add(characters[0], *font, begin, end);
            return;
        }
        // No font has the letter together with its marks: each character then comes from where it is.
        for (std::uint32_t i = begin; i < end;) {
            const std::uint32_t start = i;
            const char32_t character = characterAt(i);
            add(character, fontCovering(font_, {&character, 1}).value_or(font_), start, i);
        }
    }

    char32_t characterAt(std::uint32_t& index) const {
        UChar32 character = 0;
        U16_NEXT_OR_FFFD(text_.data(), index, text_.size(), character);
        return static_cast<char32_t>(character);
    }

    void add(char32_t first, const Font& font, std::uint32_t begin, std::uint32_t end) {
        const hb_script_t script = hb_unicode_script(hb_unicode_funcs_get_default(), first);
        if (!items_.empty() && items_.back().font == font && canJoin(items_.back().script, script)) {
            Item& last = items_.back();
            last.end = end;
            if (isNeutral(last.script)) last.script = script;
        } else {
            items_.push_back({font, script, begin, end});
        }
    }

    static bool isNeutral(hb_script_t script) {
        return script == HB_SCRIPT_COMMON || script == HB_SCRIPT_INHERITED;
    }
    static bool canJoin(hb_script_t before, hb_script_t after) {
        const auto isBackward = [](hb_script_t script) {
            return hb_script_get_horizontal_direction(script) == HB_DIRECTION_RTL;
        };
        return (before == after || isNeutral(before) || isNeutral(after)) && !isBackward(before) &&
               !isBackward(after);
    }

    std::u16string_view text_;
    const Font& font_;
    std::vector<Item> items_;
};

class Shaper {
  public:
    ShapedText shape(std::u16string_view text, const Font& font) {
        text_ = text;
        pen_ = 0;
        ShapedText shaped;
        for (const Item& item : Itemizer(text, font).items()) {
            if (shaped.runs.empty() || shaped.runs.back().font != item.font)
                shaped.runs.push_back(
                    {.font = item.font, .begin = item.begin, .end = item.end, .glyphs = {}});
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
    void shapeItem(const Item& item) {
        run(item, {});
        if (hasNarrowLigature(item)) {
            const hb_feature_t noLigatures{HB_TAG('l', 'i', 'g', 'a'), 0, HB_FEATURE_GLOBAL_START,
                                           HB_FEATURE_GLOBAL_END};
            run(item, {&noLigatures, 1});
        }
    }

    void run(const Item& item, std::span<const hb_feature_t> features) {
        // Without its neighbours, which would make Arabic letters join.
        const std::u16string_view text = text_.substr(item.begin, item.end - item.begin);
        hb_buffer_clear_contents(buffer_);
        hb_buffer_set_flags(buffer_,
                            static_cast<hb_buffer_flags_t>(HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES |
                                                           HB_BUFFER_FLAG_DO_NOT_INSERT_DOTTED_CIRCLE));
        hb_buffer_set_direction(buffer_, HB_DIRECTION_LTR);
        hb_buffer_set_script(buffer_, item.script);
        hb_buffer_set_language(buffer_, language_);
        const int length = static_cast<int>(text.size());
        hb_buffer_add_utf16(buffer_, reinterpret_cast<const std::uint16_t*>(text.data()), length, 0, length);
        hb_shape(item.font.face().shaper(), buffer_, features.data(), static_cast<unsigned>(features.size()));
    }

    /// In a grid of cells a ligature must fill the cells of its letters.
    bool hasNarrowLigature(const Item& item) const {
        if (item.script != HB_SCRIPT_LATIN && item.script != HB_SCRIPT_GREEK &&
            item.script != HB_SCRIPT_CYRILLIC)
            return false;
        const auto glyphs = infos();
        if (glyphs.size() >= item.end - item.begin) return false;
        for (std::size_t i = 0; i < glyphs.size(); ++i) {
            const std::uint32_t begin = item.begin + glyphs[i].cluster;
            const std::uint32_t end = i + 1 < glyphs.size() ? item.begin + glyphs[i + 1].cluster : item.end;
            if (end - begin > 1 && item.font.advance(static_cast<GlyphId>(glyphs[i].codepoint)) <
                                       widthOfLetters(item.font, begin, end))
                return true;
        }
        return false;
    }

    double widthOfLetters(const Font& font, std::uint32_t begin, std::uint32_t end) const {
        double width = 0;
        for (std::uint32_t i = begin; i < end; ++i)
            if (u_isalpha(text_[i])) width += font.advance(font.glyph(text_[i]).value_or(0));
        return width;
    }

    void append(const Item& item, std::vector<ShapedGlyph>& glyphs) {
        const double scale = item.font.size() / item.font.face().unitsPerEm();
        const auto shaped = infos();
        const hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer_, nullptr);
        glyphs.reserve(glyphs.size() + shaped.size());
        bool isLed = false; // by a glyph with an advance
        std::size_t clusterStart = glyphs.size();
        for (std::size_t i = 0; i < shaped.size(); ++i) {
            if (i > 0 && shaped[i].cluster != shaped[i - 1].cluster) {
                isLed = false;
                clusterStart = glyphs.size();
            }
            glyphs.push_back({static_cast<GlyphId>(shaped[i].codepoint),
                              item.begin + shaped[i].cluster,
                              {pen_ + positions[i].x_offset * scale, positions[i].y_offset * scale}});
            if (!isLed && positions[i].x_advance > 0) {
                isLed = true;
                std::rotate(glyphs.begin() + static_cast<std::ptrdiff_t>(clusterStart), glyphs.end() - 1,
                            glyphs.end());
            }
            pen_ += positions[i].x_advance * scale;
        }
    }

    std::span<const hb_glyph_info_t> infos() const {
        unsigned count = 0;
        const hb_glyph_info_t* first = hb_buffer_get_glyph_infos(buffer_, &count);
        return {first, count};
    }

    hb_buffer_t* buffer_ = hb_buffer_create();
    hb_language_t language_ = hb_language_get_default();
    std::u16string_view text_;
    double pen_ = 0;
};

struct Piece {
    Font font;
    std::u16string text;
};
struct PieceView {
    Font font;
    std::u16string_view text;

    PieceView(const Font& itsFont, std::u16string_view itsText) : font(itsFont), text(itsText) {}
    PieceView(const Piece& piece)
        : font(piece.font), text(piece.text) {} // NOLINT: so that both are looked up
};
struct PieceHash {
    using is_transparent = void;
    std::size_t operator()(const PieceView& piece) const {
        return std::hash<std::u16string_view>()(piece.text) ^
               std::hash<Font>()(piece.font) * 0x9E3779B97F4A7C15;
    }
};
struct SamePiece {
    using is_transparent = void;
    bool operator()(const PieceView& a, const PieceView& b) const {
        return a.font == b.font && a.text == b.text;
    }
};

/// Starts anew when it is full: the words on the screen are soon back.
class ShapedPieces {
  public:
    std::shared_ptr<const ShapedText> find(const PieceView& piece) {
        const std::lock_guard lock(mutex_);
        const auto found = pieces_.find(piece);
        return found == pieces_.end() ? nullptr : found->second;
    }

    void keep(const PieceView& piece, const std::shared_ptr<const ShapedText>& shaped) {
        constexpr std::size_t limit = 1 << 20;
        constexpr std::size_t weightOfPiece = 16;
        const std::lock_guard lock(mutex_);
        if (weight_ > limit) {
            pieces_.clear();
            weight_ = 0;
        }
        weight_ += weightOfPiece + piece.text.size();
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
    thread_local Shaper shaper;
    const PieceView piece(font, text);
    if (auto known = pieces.find(piece)) return known;
    auto shaped = std::make_shared<const ShapedText>(shaper.shape(text, font));
    pieces.keep(piece, shaped);
    return shaped;
}

} // namespace platform
