#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct UBiDi;

namespace platform {

enum class ReadingDirection : std::uint8_t { leftToRight, rightToLeft };

/// Puts a paragraph of cells in the order in which people read it, by the Unicode bidirectional algorithm.
///
/// Each cell counts as one character, whatever marks it holds. For one thread; it keeps its memory for the
/// next paragraph.
class ReadingOrder {
  public:
    ReadingOrder();
    ~ReadingOrder();
    ReadingOrder(const ReadingOrder&) = delete;
    ReadingOrder& operator=(const ReadingOrder&) = delete;

    void setParagraph(std::u32string_view cells, ReadingDirection base);

    struct Cell {
        std::size_t index = 0; ///< within the line
        bool isRightToLeft = false;
    };
    /// A part of the paragraph that stands on one line, from its left edge on. Valid until the next call.
    const std::vector<Cell>& line(std::size_t start, std::size_t count);

  private:
    struct Close {
        void operator()(UBiDi* bidi) const;
    };
    using Handle = std::unique_ptr<UBiDi, Close>;

    Handle paragraph_;
    Handle line_;
    std::u16string text_;
    std::vector<std::int32_t> map_;
    std::vector<Cell> cells_;
};

/// The direction that a letter or a mark of direction gives to its text; none for other characters.
std::optional<ReadingDirection> strongDirection(char32_t character);

} // namespace platform
