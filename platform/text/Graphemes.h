#pragma once

#include <cstdint>
#include <string_view>

struct UBreakIterator;

namespace platform {

/// A unit of text that never forms a grapheme with another one like it, and looks the same in every
/// presentation: most of what terminals show.
constexpr bool isPlain(char16_t unit) {
    return (unit >= 0x20 && unit < 0x7F) || (unit >= 0xC0 && unit < 0x300) ||
           (unit >= 0x370 && unit < 0x483) || (unit >= 0x48A && unit < 0x530) ||
           (unit >= 0x4E00 && unit < 0xA000);
}

/// Divides text into what people see as characters. For one thread, one text at a time.
class Graphemes {
  public:
    explicit Graphemes(std::u16string_view text) : text_(text) {}

    /// The end of the grapheme that starts at `begin`.
    std::uint32_t endAfter(std::uint32_t begin);

  private:
    std::u16string_view text_;
    UBreakIterator* boundaries_ = nullptr; ///< asked only where the text is not plain
};

} // namespace platform
