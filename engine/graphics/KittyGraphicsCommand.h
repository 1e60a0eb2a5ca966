#pragma once

#include "engine/graphics/KittyPlacementOrigins.h"
#include "engine/graphics/TerminalGraphics.h"

#include <string_view>

namespace cobaltine {

/// Takes one APC string without its "G": a command, or a piece of one.
void handleKittyGraphics(Terminal& terminal, Bytes command);

/// One whole command on the images of the screen that is shown.
///
/// What needs a picture first is done in two steps. The second one makes a command of its own, since the
/// terminal may have changed between them.
class KittyGraphicsCommand {
  public:
    KittyGraphicsCommand(Terminal& terminal, const KittyGraphicsControl& control)
        : terminal_(terminal), control_(control), screen_(terminal.graphics->screen(terminal)) {}

    void execute(KittyGraphicsPayload payload);
    void sendError(KittyGraphicsError text) const;

  private:
    using Loaded = std::expected<platform::Picture, KittyGraphicsError>;
    struct Names {
        std::optional<std::uint32_t> imageId;
        std::optional<std::uint32_t> imageNumber;
        std::optional<std::uint32_t> placementId;
        std::int64_t frame = 0;
    };
    void sendOK(const Names& names) const;
    void reply(const Names& names, std::string_view message) const;

    /// Loads the picture and goes on with `then` on a command for the same control data.
    void load(KittyGraphicsRequest request, KittyGraphicsPayload payload,
              void (KittyGraphicsCommand::*then)(Loaded));
    KittyGraphicsRequest request() const;
    std::int64_t quota() const;

    // Images
    void query(KittyGraphicsPayload payload);
    void answerQuery(Loaded loaded);
    void store(Loaded loaded);

    // Placements
    void put();
    bool place(std::uint32_t imageId);
    struct Parent {
        KittyPlacementKey key;
        KittyPlacementOrigin origin;
    };
    std::expected<std::optional<Parent>, KittyGraphicsError> resolveParent(std::uint32_t imageId);
    const KittyPlacementRecord* chooseParent();
    std::optional<KittyGraphicsError> checkChain(const KittyPlacementRecord& parent, std::uint32_t imageId);
    std::optional<KittyGraphicsError> fit(KittyPlacementRecord& placement, const KittyGraphicsImage& image);
    void moveCursorBehind(const KittyPlacementRecord& placement);

    // Deletion
    void remove();
    void removeFrame();

    // Animation
    std::optional<std::uint32_t> imageToAnimate() const;
    void loadFrame(KittyGraphicsPayload payload);
    void storeFrame(Loaded loaded);
    bool addFrame(std::uint32_t imageId, KittyGraphicsImage& image);
    void controlAnimation();
    void composeFrames();
    std::optional<KittyGraphicsError> checkComposition(const KittyGraphicsImage& image) const;

    Terminal& terminal_;
    const KittyGraphicsControl control_;
    KittyGraphicsScreenState& screen_;
};

/// Shows what is due by now, and comes back for the next frame.
void kittyGraphicsScheduleAnimationTimer(Terminal& terminal);

/// Brings the animations of the screen that is shown to a moment of the monotonic clock. Returns when the
/// next frame is due; none when nothing waits for its turn.
std::optional<std::uint64_t> kittyGraphicsAdvanceAnimations(Terminal& terminal,
                                                            std::uint64_t monotonicNanoseconds);

} // namespace cobaltine
