#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace cobaltine {

/// The pixels of one frame, four bytes each. Painters read them without the terminal's lock, so whoever edits
/// what was shared gets a copy.
class KittyPixels {
  public:
    using Bytes = std::vector<std::uint8_t>;

    explicit KittyPixels(Bytes rgba) : rgba_(std::make_shared<Bytes>(std::move(rgba))) {}
    KittyPixels(KittyPixels&&) = default;
    KittyPixels& operator=(KittyPixels&&) = default;

    const Bytes& bytes() const { return *rgba_; }
    std::shared_ptr<const Bytes> share() {
        isShared_ = true;
        return rgba_;
    }
    std::span<std::uint8_t> edit() {
        if (std::exchange(isShared_, false)) rgba_ = std::make_shared<Bytes>(*rgba_);
        return *rgba_;
    }

  private:
    std::shared_ptr<Bytes> rgba_;
    bool isShared_ = false;
};

struct KittyGraphicsAnimationFrame {
    KittyPixels rgba;
    std::uint32_t gapMilliseconds = 0; ///< how long it shows; 0 is passed over
};

struct KittyGraphicsAnimation {
    enum class PlaybackState : std::uint8_t {
        stopped,
        runningWait, ///< waits behind the last frame for more of them
        running,
    };

    std::vector<KittyGraphicsAnimationFrame> frames; ///< at least one
    std::size_t currentIndex = 0;
    PlaybackState playbackState = PlaybackState::stopped;
    std::uint32_t maxLoops = 0; ///< 0 is without end
    std::uint32_t currentLoop = 0;
    std::optional<std::uint64_t> frameShownAtNanoseconds;

    KittyGraphicsAnimationFrame& current() { return frames[currentIndex]; }
    bool isPlaying() const { return playbackState != PlaybackState::stopped; }
    bool hasLoopsLeft() const { return maxLoops == 0 || currentLoop < maxLoops; }
    /// A still picture again, of what its only frame shows.
    void becomeStill() {
        KittyGraphicsAnimation still;
        still.frames = std::move(frames);
        still.frames[0].gapMilliseconds = 0;
        *this = std::move(still);
    }
};

/// An image that a program sent. A still one is an animation of one frame.
struct KittyGraphicsImage {
    std::int64_t width = 0;
    std::int64_t height = 0;
    KittyGraphicsAnimation animation;
    std::optional<std::uint32_t> imageNumber;
    bool transient = false; ///< the first to go when room is needed
    std::uint64_t lastAccessTick = 0;
    std::uint64_t contentGeneration = 0; ///< another one whenever other pixels are to be shown

    std::int64_t frameBytes() const { return width * height * 4; }
    std::int64_t byteSize() const { return frameBytes() * std::ssize(animation.frames); }
    bool isAnimated() const { return animation.frames.size() > 1; }
};

} // namespace cobaltine
