#pragma once

#include "engine/graphics/KittyGraphicsRenderSnapshot.h"
#include "engine/model/Attribute.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <set>
#include <string_view>
#include <vector>

namespace cobaltine {

class Terminal;

/// Reads the characters of one row that stand for pieces of images, from the left. A cell may leave out what
/// follows from its neighbour.
class KittyPlaceholderReader {
  public:
    static constexpr char32_t placeholder = 0x10EEEE;

    explicit KittyPlaceholderReader(std::int64_t row) : row_(row) {}

    /// None for any other character.
    std::optional<KittyPlaceholderCell> read(std::int64_t col, std::u32string_view text,
                                             const Attribute& attribute);

  private:
    std::int64_t row_;
    std::optional<KittyPlaceholderCell> left_;
    Attribute::Color leftForeground_;
    std::optional<Attribute::Color> leftUnderline_;
};

/// In image pixels or on the screen, in whatever the cell's size was given in; from the top left corner.
struct TerminalKittyPlaceholderRect {
    double x = 0;
    double y = 0;
    double width = 0;
    double height = 0;

    bool operator==(const TerminalKittyPlaceholderRect&) const = default;
};

/// The piece of an image that one cell shows.
struct TerminalKittyPlaceholderPlacement {
    std::uint32_t imageId = 0;
    std::uint64_t token = 0;
    std::uint64_t insertionOrder = 0;
    TerminalKittyPlaceholderRect source;
    TerminalKittyPlaceholderRect destination;

    bool operator==(const TerminalKittyPlaceholderPlacement&) const = default;
};

struct KittyPlaceholderCellSize {
    double width = 0;
    double height = 0;
};
/// Row by row. The caller holds the terminal's lock.
std::vector<TerminalKittyPlaceholderPlacement>
visibleKittyPlaceholderPlacements(Terminal& terminal, const KittyGraphicsRenderSnapshot& snapshot,
                                  KittyPlaceholderCellSize cell);

/// The rows of the view with placeholders of these images, some of them more than once.
void forEachRowShowing(Terminal& terminal, const std::set<std::uint32_t>& images,
                       const std::function<void(std::int64_t row)>& body);

/// Has the rows painted anew that show one of the images, and tells the host; nothing when none is in view.
void markRowsShowing(Terminal& terminal, const std::set<std::uint32_t>& images);

} // namespace cobaltine
