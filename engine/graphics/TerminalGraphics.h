#pragma once

#include "engine/graphics/KittyGraphicsPayload.h"
#include "engine/graphics/KittyGraphicsScreenState.h"
#include "engine/graphics/RasterPictures.h"
#include "engine/terminal/Terminal.h"
#include "platform/Queue.h"

#include <cstdint>
#include <functional>
#include <optional>

namespace cobaltine {

class FeedingTurns;

/// A graphics command whose payload comes in pieces.
struct KittyGraphicsPending {
    KittyGraphicsControl control;
    KittyGraphicsPayload payload;
    bool overflowed = false;
};

/// The images of both screens, and the command that is under way.
struct KittyGraphicsState {
    KittyGenerations generations;
    KittyGraphicsScreenState primary{generations};
    KittyGraphicsScreenState alternate{generations};
    std::optional<KittyGraphicsPending> pending;
    std::unique_ptr<platform::Timer> animationTimer;
};

/// What is left of a command once its picture is there.
using PictureResult = std::move_only_function<void(Terminal&)>;
/// The long part of a command: loading, decoding and scaling a picture. It does without the terminal.
using PictureWork = std::move_only_function<PictureResult()>;

/// The pictures that programs sent to a terminal.
class TerminalGraphics {
  public:
    KittyGraphicsState kitty;
    RasterPictures pictures;

    KittyGraphicsScreenState& screen(const Terminal& terminal);

    /// Does the work and the rest of the command: at once, or without the terminal's lock when the terminal
    /// is fed in turns. Whatever follows in the stream comes after it.
    void load(Terminal& terminal, PictureWork work);
    /// At the beginning of a feed. False when it can't go on yet.
    bool finishPicture(Terminal& terminal);
    /// Whoever still feeds what the program wrote ends with the picture that is under way.
    void programEnded() {
        ++programEnds_;
        kitty.pending.reset();
    }

  private:
    friend FeedingTurns;

    std::uint64_t programEnds_ = 0;
    FeedingTurns* turns_ = nullptr; ///< whoever feeds at the moment and can wait for pictures
};

} // namespace cobaltine
