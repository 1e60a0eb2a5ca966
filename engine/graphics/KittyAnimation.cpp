// Images that move: their frames, and the clock that shows them.

#include "engine/graphics/KittyGraphicsCommand.h"
#include "engine/graphics/KittyPlaceholders.h"
#include "engine/graphics/PixelRects.h"
#include "engine/model/TimerQueue.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <cstdlib>

namespace cobaltine {

namespace {

using PlaybackState = KittyGraphicsAnimation::PlaybackState;

constexpr KittyGraphicsError noFrameStorage = "ENOSPC: animation frame storage full";
// A new frame whose command has a z value of 0 stays up for this many milliseconds.
constexpr std::uint32_t usualGap = 40;

/// A negative gap means that the frame is never shown by itself.
std::uint32_t gapOf(std::int64_t milliseconds) {
    // A gap of -1 becomes 0 here, and nextFrame passes over frames whose gap is 0.
    return static_cast<std::uint32_t>(std::max<std::int64_t>(milliseconds, 0));
}

PixelMode pixelMode(bool replaces) {
    return replaces ? PixelMode::replace : PixelMode::blend;
}

// The colour's highest byte comes first: 0x11223344 fills the canvas with 11 22 33 44 over and
// over. Colour 0 needs no loop, as the vector starts out zeroed.
std::vector<std::uint8_t> canvasOf(std::int64_t color, std::int64_t bytes) {
    std::vector<std::uint8_t> canvas(static_cast<std::size_t>(bytes));
    if (color != 0)
        for (std::size_t at = 0; at < canvas.size(); ++at)
            canvas[at] = static_cast<std::uint8_t>(color >> (24 - 8 * (at % 4)));
    return canvas;
}

// Commands count frames from 1. Zero, negative numbers and numbers past the end are no frame.
bool isFrame(std::int64_t number, const KittyGraphicsImage& image) {
    return number >= 1 && number <= std::ssize(image.animation.frames);
}

// The number must have passed isFrame, since 0 would wrap round to a huge index.
KittyGraphicsAnimationFrame& frameOf(KittyGraphicsImage& image, std::int64_t number) {
    return image.animation.frames[static_cast<std::size_t>(number - 1)];
}

} // namespace

// Sends the error itself, so a caller just returns when the result is empty. A command that names
// an image which isn't there gets ENOENT, one that names none gets EINVAL.
std::optional<std::uint32_t> KittyGraphicsCommand::imageToAnimate() const {
    const std::optional<std::uint32_t> id = screen_.findImage(control_);
    if (!id)
        sendError(control_.imageId || control_.imageNumber ? "ENOENT: image not found"
                                                           : "EINVAL: image ID or number required");
    return id;
}

// Only starts the load; storeFrame is handed over as the step that takes the result. A number that
// is no frame yet asks for a new one.
void KittyGraphicsCommand::loadFrame(KittyGraphicsPayload payload) {
    const std::optional<std::uint32_t> id = imageToAnimate();
    if (!id) return;
    const KittyGraphicsImage& image = *screen_.findImage(*id);
    KittyGraphicsRequest wanted = request();
    wanted.frameOf = {image.width, image.height};
    const bool isNew = !isFrame(control_.rows, image);
    // Asks whether this image alone, with one more frame, stays within the quota. The true claim
    // on the storage is made later, in addFrame.
    const bool hasRoom = image.byteSize() + image.frameBytes() <= quota() &&
                         screen_.frameCount() < KittyGraphicsScreenState::mostOfEach;
    // The refusal travels with the request instead of being sent from here. Changing a frame that
    // exists needs no further storage, so it is let through even when the store is full.
    if (isNew && !hasRoom) wanted.refusal = noFrameStorage;
    load(std::move(wanted), std::move(payload), &KittyGraphicsCommand::storeFrame);
}

void KittyGraphicsCommand::storeFrame(Loaded loaded) {
    // The image is looked up again, because only the loaded pixels are passed on from the start of
    // the load.
    const std::optional<std::uint32_t> id = imageToAnimate();
    if (!id) return;
    if (!loaded) return sendError(loaded.error());
    KittyGraphicsImage& image = *screen_.findImage(*id);
    if (loaded->width > image.width || loaded->height > image.height)
        return sendError("EINVAL: frame dimensions exceed image");

    std::int64_t number = control_.rows;
    // Any number that is no frame appends one: 9 in an image with 3 frames creates frame 4, and
    // the reply then carries 4. For an existing frame, a z value of 0 leaves its gap as it was.
    if (!isFrame(number, image)) {
        if (!addFrame(*id, image)) return;
        number = std::ssize(image.animation.frames);
    } else if (control_.zIndex != 0) {
        frameOf(image, number).gapMilliseconds = gapOf(control_.zIndex);
    }
    // The patch is cut at the image's right and lower edges: 50 columns laid at x = 80 in an image
    // 100 wide leave 20. An offset at or beyond the edge leaves nothing to copy, yet the command
    // still succeeds.
    const std::int64_t width = std::min(loaded->width, image.width - control_.cropX);
    const std::int64_t height = std::min(loaded->height, image.height - control_.cropY);
    if (width > 0 && height > 0)
        copyPixels(frameOf(image, number).rgba.edit(), image.width, {loaded->rgba, loaded->width},
                   {.toX = control_.cropX,
                    .toY = control_.cropY,
                    .width = width,
                    .height = height,
                    .mode = pixelMode(control_.pixelOffsetX == 1)});

    KittyGraphicsAnimation& animation = image.animation;
    const std::uint64_t generation = screen_.noteChange();
    // Only a change to the frame on show needs a repaint. Dropping its time gives the changed
    // frame its whole gap again, since advance reads a missing time as now.
    if (static_cast<std::size_t>(number - 1) == animation.currentIndex) {
        image.contentGeneration = generation;
        animation.frameShownAtNanoseconds.reset();
        markRowsShowing(terminal_, {*id});
    }
    // A further frame can give a running animation something to show next, so what is due must be
    // worked out again.
    if (animation.isPlaying()) kittyGraphicsScheduleAnimationTimer(terminal_);
    sendOK({id, control_.imageNumber, control_.placementId, number});
}

/// What the new frame's data are laid upon: another frame, or a plain colour.
bool KittyGraphicsCommand::addFrame(std::uint32_t imageId, KittyGraphicsImage& image) {
    // The columns value names the frame to copy as a base. At 0 or below, the canvas is filled
    // with the colour in pixelOffsetY instead.
    const std::int64_t base = control_.columns;
    const auto fail = [&](KittyGraphicsError text) {
        sendError(text);
        return false;
    };
    if (base > 0 && !isFrame(base, image)) return fail("EINVAL: base frame not found");
    // The frames that are there already count as the image's own: room is made for all of them at once.
    const bool hasRoom = screen_.frameCount() < KittyGraphicsScreenState::mostOfEach &&
                         screen_.makeRoom(image.frameBytes(), quota(), imageId);
    if (!hasRoom) return fail(noFrameStorage);
    KittyPixels canvas(base > 0 ? frameOf(image, base).rgba.bytes()
                                : canvasOf(control_.pixelOffsetY, image.frameBytes()));
    // Unlike in storeFrame, where 0 keeps the old gap, a new frame has none to keep: 0 gives 40,
    // -1 gives 0 and 100 stays 100.
    const std::uint32_t gap = control_.zIndex == 0 ? usualGap : gapOf(control_.zIndex);
    image.animation.frames.push_back({std::move(canvas), gap});
    screen_.changeBytes(image.frameBytes());
    return true;
}

// Each setting stands by itself: a value out of its range leaves that part as it is and raises no
// error. Once the image is found, no reply is sent, not even an OK.
void KittyGraphicsCommand::controlAnimation() {
    const std::optional<std::uint32_t> id = imageToAnimate();
    if (!id) return;
    KittyGraphicsImage& image = *screen_.findImage(*id);
    KittyGraphicsAnimation& animation = image.animation;
    if (isFrame(control_.rows, image) && control_.zIndex != 0)
        frameOf(image, control_.rows).gapMilliseconds = gapOf(control_.zIndex);
    // A jump to a frame also drops the time, so that the frame gets its full gap however long the
    // one before had been up.
    if (isFrame(control_.columns, image)) {
        animation.currentIndex = static_cast<std::size_t>(control_.columns - 1);
        animation.frameShownAtNanoseconds.reset();
        image.contentGeneration = screen_.noteChange();
        markRowsShowing(terminal_, {*id});
    }
    // The count is stored less one: 3 becomes 2 and 1 becomes 0, while 0 in the command leaves the
    // limit alone. hasLoopsLeft decides what the stored number allows.
    if (control_.height > 0) animation.maxLoops = static_cast<std::uint32_t>(control_.height - 1);
    // The values 1 to 3 are cast to the enumerators 0 to 2, so the order of PlaybackState is bound
    // to the protocol's numbers.
    if (control_.width >= 1 && control_.width <= 3) {
        // This must be read before the state changes. Only a start from standstill drops the time;
        // an old one would make the frame's gap look long over and skip it at once. A switch
        // between two running states keeps the time.
        const bool wasStopped = !animation.isPlaying();
        animation.playbackState = static_cast<PlaybackState>(control_.width - 1);
        animation.currentLoop = 0;
        if (wasStopped && animation.isPlaying()) animation.frameShownAtNanoseconds.reset();
    }
    screen_.noteChange();
    if (animation.isPlaying()) kittyGraphicsScheduleAnimationTimer(terminal_);
}

// checkComposition has to pass before anything is touched, since frameOf doesn't check its numbers
// and the copy needs both rectangles inside the image.
void KittyGraphicsCommand::composeFrames() {
    const std::optional<std::uint32_t> id = imageToAnimate();
    if (!id) return;
    KittyGraphicsImage& image = *screen_.findImage(*id);
    if (const auto error = checkComposition(image)) return sendError(*error);

    const std::span<std::uint8_t> target = frameOf(image, control_.columns).rgba.edit();
    copyPixels(target, image.width, {frameOf(image, control_.rows).rgba.bytes(), image.width},
               {.fromX = control_.pixelOffsetX,
                .fromY = control_.pixelOffsetY,
                .toX = control_.cropX,
                .toY = control_.cropY,
                .width = control_.cropWidth > 0 ? control_.cropWidth : image.width,
                .height = control_.cropHeight > 0 ? control_.cropHeight : image.height,
                .mode = pixelMode(control_.cursorPolicy != 0)});

    // Asked before becomeStill, which works on the same animation, so that the answer concerns the
    // frame that was on show during the copy.
    const bool isShown = static_cast<std::size_t>(control_.columns - 1) == image.animation.currentIndex;
    if (!image.isAnimated()) image.animation.becomeStill();
    const std::uint64_t generation = screen_.noteChange();
    if (isShown) {
        image.contentGeneration = generation;
        markRowsShowing(terminal_, {*id});
    }
    sendOK({id, control_.imageNumber, control_.placementId});
}

// The rows value is the source frame and columns the destination. The order of the checks decides
// which error is sent when several apply. A crop width or height of 0 stands for that of the whole
// image.
std::optional<KittyGraphicsError>
KittyGraphicsCommand::checkComposition(const KittyGraphicsImage& image) const {
    if (!isFrame(control_.rows, image)) return "ENOENT: source frame not found";
    if (!isFrame(control_.columns, image)) return "ENOENT: destination frame not found";
    const std::int64_t width = control_.cropWidth > 0 ? control_.cropWidth : image.width;
    const std::int64_t height = control_.cropHeight > 0 ? control_.cropHeight : image.height;
    const std::int64_t fromX = control_.pixelOffsetX;
    const std::int64_t fromY = control_.pixelOffsetY;
    const std::int64_t toX = control_.cropX;
    const std::int64_t toY = control_.cropY;
    if (toX + width > image.width || toY + height > image.height)
        return "EINVAL: destination rectangle out of bounds";
    if (fromX + width > image.width || fromY + height > image.height)
        return "EINVAL: source rectangle out of bounds";
    // Rectangles overlap only if they do so on both axes: with a width of 10, x = 0 and x = 9
    // share a column, while 0 and 10 merely touch. This matters within a single frame, where the
    // copy could read pixels it has already written.
    const bool overlap = std::abs(fromX - toX) < width && std::abs(fromY - toY) < height;
    if (control_.rows == control_.columns && overlap)
        return "EINVAL: source and destination rectangles overlap";
    return std::nullopt;
}

namespace {

constexpr std::uint64_t nanosecondsPerMillisecond = 1'000'000;

/// One image's way through its frames.
struct Playback {
    // A reference, so advance and nextFrame change the image's own animation.
    KittyGraphicsAnimation& animation;
    std::uint64_t now;

    // The factor has 64 bits, which widens the product; in 32 bits, gaps above 4294 ms would
    // overflow.
    std::uint64_t end(std::uint64_t start) const {
        return start + animation.frames[animation.currentIndex].gapMilliseconds * nanosecondsPerMillisecond;
    }

    /// Returns when something is to happen next, if ever.
    std::optional<std::uint64_t> advance() {
        std::optional<std::uint64_t>& shownAt = animation.frameShownAtNanoseconds;
        // Without a time, the frame counts as shown from now. A time that lies ahead is pulled
        // back to now, so the wait can't exceed one gap.
        const std::uint64_t start = std::min(shownAt.value_or(now), now);
        if (end(start) > now) {
            shownAt = start;
            return end(start);
        }
        const std::optional<std::size_t> next = nextFrame();
        // With no next frame, the present one stays up and nothing further is due.
        if (!next) return std::nullopt;
        animation.currentIndex = *next;
        // The new frame is timed from now, not from when the old one ended, so a late call doesn't
        // race through missed frames. With gaps of 40 ms and a call after 200 ms, one frame is
        // shown and its end lies 40 ms ahead.
        shownAt = now;
        return end(now);
    }

    // Leaves currentIndex alone but counts a loop at each wrap. With gaps of 40, 0 and 40, index 0
    // leads to 2, and 2 wraps round to 0. It needs one frame with a gap above 0, or it might never
    // return; canPlay sees to that.
    std::optional<std::size_t> nextFrame() {
        std::size_t index = animation.currentIndex;
        while (true) {
            if (++index == animation.frames.size()) {
                // In this state the last frame is held without counting a loop, and a frame
                // appended later is picked up from there.
                if (animation.playbackState == PlaybackState::runningWait) return std::nullopt;
                ++animation.currentLoop;
                if (!animation.hasLoopsLeft()) return std::nullopt;
                index = 0;
            }
            if (animation.frames[index].gapMilliseconds > 0) return index;
        }
    }
};

bool canPlay(const KittyGraphicsImage& image) {
    const KittyGraphicsAnimation& animation = image.animation;
    return animation.isPlaying() && image.isAnimated() && animation.hasLoopsLeft() &&
           std::ranges::any_of(animation.frames, [](const auto& frame) { return frame.gapMilliseconds > 0; });
}

} // namespace

// Moves the placed images on to the given moment and returns the earliest time at which one is due
// again, or none. Images without a placement stand still.
std::optional<std::uint64_t> kittyGraphicsAdvanceAnimations(Terminal& terminal,
                                                            std::uint64_t monotonicNanoseconds) {
    KittyGraphicsScreenState& screen = terminal.graphics->screen(terminal);
    // A set, so an image with several placements is advanced once per call. Each placement's image
    // must still be stored, as the lookup below is dereferenced unchecked.
    std::set<std::uint32_t> placed;
    for (const KittyPlacementRecord& placement : screen.placements()) placed.insert(placement.key.imageId);

    std::optional<std::uint64_t> earliest;
    std::set<std::uint32_t> changed;
    for (const std::uint32_t id : placed) {
        KittyGraphicsImage& image = *screen.findImage(id);
        if (!canPlay(image)) continue;
        const std::size_t shown = image.animation.currentIndex;
        const auto next = Playback{image.animation, monotonicNanoseconds}.advance();
        if (next) earliest = std::min(earliest.value_or(*next), *next);
        // An animation with a single frame to show may wrap back to it: its time starts anew, but
        // there is nothing to repaint.
        if (image.animation.currentIndex == shown) continue;
        image.contentGeneration = screen.noteChange();
        changed.insert(id);
    }
    markRowsShowing(terminal, changed);
    return earliest;
}

// Advances the animations as well as setting the timer, so it suits both a change by a command and
// the timer's own call. One timer serves all images of the screen, armed for the earliest moment
// and dropped when nothing is due.
void kittyGraphicsScheduleAnimationTimer(Terminal& terminal) {
    std::unique_ptr<platform::Timer>& timer = terminal.graphics->kitty.animationTimer;
    // Counted from the epoch of the clock that the timer uses, so the result can be turned
    // straight back into an Instant for arm.
    const auto now = std::chrono::nanoseconds(platform::Clock::now().time_since_epoch());
    const auto next = kittyGraphicsAdvanceAnimations(terminal, static_cast<std::uint64_t>(now.count()));
    if (!next) return timer.reset();
    // The callback holds the terminal weakly: the terminal owns the timer, and a strong pointer
    // would keep both alive for good.
    if (!timer)
        timer = std::make_unique<platform::Timer>(ioTimerQueue(), [weak = terminal.weak_from_this()] {
            const std::shared_ptr<Terminal> owner =
                weak.lock(); // perhaps the last one: it goes after the lock
            if (!owner) return;
            owner->terminalLock.withLock([&] { kittyGraphicsScheduleAnimationTimer(*owner); });
        });
    timer->arm(platform::Instant(std::chrono::nanoseconds(*next)));
}

} // namespace cobaltine
