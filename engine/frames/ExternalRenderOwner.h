#pragma once

#include "engine/frames/FrameViewState.h"
#include "engine/frames/SnapshotUpdate.h"
#include "engine/frames/TerminalExternalFrame.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace cobaltine {

/// Makes the frames of a host into what painters read, and tells what changed. On the main thread.
class ExternalRenderOwner {
  public:
    struct Damage {
        enum class Kind : std::uint8_t {
            none,
            rows, ///< without any, only the caret has to be placed anew
            all,
        };
        Kind kind = Kind::none;
        std::vector<std::int64_t> rows = {}; ///< of the frame, in order

        bool operator==(const Damage&) const = default;
    };
    struct Prepared {
        Damage damage;
        std::optional<SnapshotCursor> cursor;
        std::int64_t rows = 0;
        std::int64_t columns = 0;
    };
    Prepared prepare(const TerminalExternalFrame& frame, const TerminalRowStore& store,
                     const TerminalExternalLines& lines, const FrameViewState& viewState);

    /// Of the frame that was prepared last; for painters, who may keep it for a while.
    const std::shared_ptr<const TerminalSnapshot>& snapshot() const { return update_.snapshot(); }
    /// False before the first frame, and after a reset.
    bool hasSnapshot() const { return hasSnapshot_; }
    /// The next frame is damaged as a whole.
    void invalidate() { shown_.reset(); }
    /// The same, and nothing is shown until it comes.
    void reset() {
        invalidate();
        hasSnapshot_ = false;
    }

  private:
    using HostLine = SnapshotLines::HostLine;
    using Pictures = std::map<std::shared_ptr<const platform::Bitmap>, std::shared_ptr<TerminalRasterImage>>;

    /// What damage is found by.
    struct Shown {
        struct Look {
            std::int64_t topLine = 0;
            bool isAlternateBuffer = false;
            platform::Size cell;
            platform::Rect bounds;
            std::uint64_t appearance = 0;
            bool operator==(const Look&) const = default;
        };
        struct Caret {
            std::optional<SnapshotCursor> place;
            CursorStyle style = CursorStyle::blinkBlock;
            bool operator==(const Caret&) const = default;
        };
        Look look;
        Caret caret;
        std::vector<std::uint64_t> rows; ///< revisions
    };

    std::int64_t findLines(const TerminalExternalFrame& frame, const TerminalRowStore& store,
                           const TerminalExternalLines& lines, BidiHostPolicy policy);
    void placeImages(const TerminalExternalFrame& frame, std::span<HostLine> rows);
    void takeKittyImages(const TerminalExternalFrame& frame);
    Shown shownNow(const FrameViewState& viewState) const;
    static Damage difference(const std::optional<Shown>& before, const Shown& now);

    SnapshotUpdate update_;
    bool hasSnapshot_ = false;
    std::optional<Shown> shown_;
    std::unique_ptr<BufferLine> blank_; ///< stands in for lines that the host doesn't have
    std::vector<HostLine> lines_;       ///< of the frame, and around it what its paragraphs need
    Pictures pictures_;                 ///< of the last frame
    std::uint64_t kittyGeneration_ = 0;
    std::vector<KittyGraphicsRenderPlacement> kittyPlacements_; ///< as the host told them
};

} // namespace cobaltine
