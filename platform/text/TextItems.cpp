#include "platform/text/TextItems.h"

#include "platform/text/Fallback.h"
#include "platform/text/Graphemes.h"

#include <string>
#include <unicode/utf16.h>

namespace platform {

namespace {

class Itemizer {
  public:
    Itemizer(std::u16string_view text, const Font& font) : text_(text), font_(font) {}

    std::vector<TextItem> items() {
        Graphemes graphemes(text_);
        for (std::uint32_t begin = 0; begin < text_.size();) {
            const std::uint32_t end = graphemes.endAfter(begin);
            addGrapheme(begin, end);
            begin = end;
        }
        return std::move(items_);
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
            TextItem& last = items_.back();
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
    std::vector<TextItem> items_;
};

} // namespace

std::vector<TextItem> itemized(std::u16string_view text, const Font& font) {
    return Itemizer(text, font).items();
}

} // namespace platform
