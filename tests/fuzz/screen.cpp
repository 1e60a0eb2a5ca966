// Whatever a program writes and however its window changes, the screen stays in one piece, and looks the same
// however the stream was cut into feeds and whether these waited for pictures.

#include "engine/graphics/FeedingTurns.h"
#include "engine/graphics/InlineImages.h"
#include "engine/graphics/KittyRenderModel.h"
#include "engine/graphics/RasterImages.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/Terminal.h"
#include "platform/Check.h"

#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

using namespace cobaltine;

namespace {

/// These stand in the input before the new size of the window, and the new length of the scrollback.
constexpr std::uint8_t resizeMark = 0xFF;
constexpr std::uint8_t historyMark = 0xFE;

/// Limits that a few bytes can reach.
TerminalOptions smallOptions() {
    TerminalOptions options{.cols = 10, .rows = 4, .scrollback = 5, .enableRectangularAreaChecksum = true};
    options.kittyGraphics.storageLimitBytesPerScreen = 1000;
    options.kittyGraphics.maximumPlacementCells = 20;
    options.inlineImages.maximumPixelDimension = 50;
    options.inlineImages.maximumDecodedBytes = 5000;
    return options;
}

/// Who has the terminal while a picture is decoded.
enum class Meanwhile { itself, nobody, others };

class Viewer : public TerminalDelegate {
  public:
    Viewer(Bytes input, std::size_t feedLength, Meanwhile meanwhile)
        : input_(input), feedLength_(feedLength), meanwhile_(meanwhile) {
        terminal_->synchronizedOutput.timeoutSeconds = 1000;
    }

    void watch() {
        selection_.select(0);
        for (Bytes input = input_; !input.empty();) {
            if (input[0] == resizeMark && input.size() > 2) {
                terminal_->resize({.cols = input[1] % 20, .rows = input[2] % 8});
                input = input.subspan(3);
            } else if (input[0] == historyMark && input.size() > 1) {
                terminal_->changeScrollback(input[1] % 12);
                input = input.subspan(2);
            } else {
                std::size_t length = 1;
                while (length < std::min(feedLength_, input.size()) && input[length] < historyMark) ++length;
                feed(std::vector(input.begin(), input.begin() + length));
                input = input.subspan(length);
            }
            check(terminal_->normalBuffer());
            check(terminal_->altBuffer());
            const Buffer& buffer = terminal_->buffer();
            CHECK(buffer.cols() == terminal_->cols() && buffer.rows() == terminal_->rows());
        }
    }

    std::string picture() {
        const Buffer& buffer = terminal_->buffer();
        std::string text = std::to_string(buffer.x()) + " " + std::to_string(buffer.y()) +
                           (buffer.pendingWrap() ? "+" : " ") + replies_;
        for (std::int64_t row = 0; row < buffer.lines().count(); ++row) {
            const BufferLine& line = buffer.lines()[row];
            text += "\n" + std::to_string(static_cast<int>(line.wrapCause()));
            for (const PackedCell cell : line.cells())
                text += line.arena()->text(cell) + line.arena()->attribute(cell).sgrParameters();
        }
        const auto add = [&](double number) { text += " " + std::to_string(number); };
        const KittyGraphicsRenderSnapshot snapshot = kittyGraphicsRenderSnapshot(*terminal_);
        for (const KittyGraphicsRenderPlacement& placement : snapshot.placements) {
            const KittyGraphicsRenderImage& image = snapshot.imagesById.at(placement.imageId);
            const KittyGraphicsPixelRect& source = placement.visibleSource;
            CHECK(source.x >= 0 && source.width > 0 && source.x + source.width <= image.width);
            CHECK(source.y >= 0 && source.height > 0 && source.y + source.height <= image.height);
            add(placement.imageId);
            add(static_cast<double>(placement.geometry.row));
            add(static_cast<double>(placement.geometry.rows));
            add(placement.drawnRows);
        }
        for (const TerminalRasterPlacement& placement : rasterImagePlacements(*terminal_)) {
            add(static_cast<double>(placement.row));
            add(placement.band.sourceY);
        }
        return text;
    }

  private:
    void feed(const std::vector<std::uint8_t>& bytes) {
        if (meanwhile_ == Meanwhile::itself) {
            terminal_->parse(bytes);
            return;
        }
        FeedingTurns turns(*terminal_, bytes);
        while (!turns.isDone()) {
            turns.take();
            if (meanwhile_ == Meanwhile::others) interfere();
            turns.loadPicture();
        }
    }

    /// What a host may do between two turns.
    void interfere() {
        constexpr std::string_view feeds[] = {"\x1B[2J", "\x1B[?1049h", "\x1B_Ga=d,d=I,i=1;\x1B\\",
                                              "\x1B[?1049l",
                                              "\x1B"
                                              "c"};
        const std::size_t turn = interferences_++;
        if (turn % 2 == 0)
            terminal_->resize({.cols = static_cast<std::int64_t>(turn % 7), .rows = 3});
        else
            terminal_->feed(feeds[turn / 2 % std::size(feeds)]);
    }

    std::optional<CellSize> cellSizeInPixels(Terminal&) override { return CellSize{2, 4}; }
    void createImage(Terminal& source, InlineImage& image, const ImagePlacement& placement) override {
        insertInlineImage(source, std::move(image), placement, {.cell = {2, 4}});
    }
    void createImageFromBitmap(Terminal& source, std::vector<std::uint8_t>& bytes, std::int64_t width,
                               std::int64_t height) override {
        insertBitmap(source, {width, height, std::move(bytes)}, {.cell = {2, 4}});
    }
    void send(Terminal&, Bytes data) override {
        // A shell would run what stands before it.
        CHECK(std::ranges::find_first_of(data, std::string_view("\r\n")) == data.end());
        replies_.append(data.begin(), data.end());
    }

    void check(const Buffer& buffer) {
        const std::int64_t count = buffer.lines().count();
        if (count == 0) return; // the alternate screen before its first use
        CHECK(count == buffer.yBase() + buffer.rows());
        CHECK(count <= buffer.rows() + buffer.scrollback().value_or(0));
        CHECK(0 <= buffer.yDisp() && buffer.yDisp() <= buffer.yBase());
        CHECK(buffer.x() < buffer.cols() && buffer.y() < buffer.rows());
        CHECK(0 <= buffer.scrollTop() && buffer.scrollTop() <= buffer.scrollBottom() &&
              buffer.scrollBottom() < buffer.rows());
        CHECK(0 <= buffer.marginLeft() && buffer.marginLeft() <= buffer.marginRight() &&
              buffer.marginRight() < buffer.cols());
        std::int64_t withImages = 0;
        for (std::int64_t row = 0; row < count; ++row) {
            check(buffer.lines()[row], buffer);
            withImages += buffer.lines()[row].hasImages();
        }
        CHECK(withImages == buffer.linesWithImagesCount());
    }

    void check(const BufferLine& line, const Buffer& buffer) {
        CHECK(line.count() == buffer.cols() || (!buffer.hasScrollback() && line.count() > buffer.cols()));
        CHECK(line.arena() == buffer.cellArena());
        for (std::int64_t column = 0; column < line.count(); ++column) {
            const PackedCell cell = line[column];
            CHECK(cell.isSpacerTail() == (column > 0 && line[column - 1].isWide()));
            CHECK(!cell.isWide() || line.mayHoldWide());
            CHECK(cell == line.tailBlankCell() || line.usedRange().contains(column));
            CHECK(cell.attribute() < line.arena()->attributeCount());
        }

        // Whoever remembers a line looks at its generation alone.
        const auto [known, isNew] = seenLines_.try_emplace(line.renderIdentity());
        const SeenLine now{line.generation(),
                           line.isWrapped(),
                           line.renderMode(),
                           {line.cells().begin(), line.cells().end()}};
        CHECK(isNew || known->second.generation != now.generation || known->second == now);
        known->second = now;
    }

    struct SeenLine {
        std::uint64_t generation = 0;
        bool isWrapped = false;
        RenderLineMode renderMode = RenderLineMode::single;
        std::vector<PackedCell> cells;
        bool operator==(const SeenLine&) const = default;
    };

    const Bytes input_;
    const std::size_t feedLength_;
    const Meanwhile meanwhile_;
    std::size_t interferences_ = 0;
    std::string replies_;
    std::unordered_map<BufferLine::RenderIdentity, SeenLine> seenLines_;
    std::shared_ptr<Terminal> terminal_ = std::make_shared<Terminal>(this, smallOptions());
    std::unique_lock<TerminalLock> lock_{terminal_->terminalLock};
    SelectionService selection_{*terminal_};
};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    const Bytes input{data + 1, size - 1};
    const std::size_t feedLength = 1 + data[0] % 16;
    Viewer whole(input, size, Meanwhile::itself);
    whole.watch();
    Viewer cut(input, feedLength, Meanwhile::itself);
    cut.watch();
    CHECK(whole.picture() == cut.picture());
    Viewer waiting(input, size, Meanwhile::nobody);
    waiting.watch();
    CHECK(whole.picture() == waiting.picture());
    Viewer shared(input, size, Meanwhile::others);
    shared.watch();
    shared.picture();
    return 0;
}
