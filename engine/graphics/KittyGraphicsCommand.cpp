/*
 * Takes graphics commands from their bytes to an effect on the screen and an answer to the
 * program. Pieces are first joined in the one pending transfer of the terminal, under the control
 * data of the first piece. The whole command is then executed according to its action. Actions
 * that need a picture hand a job to the graphics loader and continue in a new command object once
 * it is there. Answers pass through one place, which names the image and heeds the wish for
 * silence.
 */
#include "engine/graphics/KittyGraphicsCommand.h"

#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <limits>
#include <string>

namespace cobaltine {

namespace {

// 68,157,440 bytes for a single piece, control data included. Longer ones are dropped without an
// answer.
constexpr std::size_t longestCommand = 65 << 20;

/// How many bytes the pieces of a command may carry, once they are decoded.
std::int64_t payloadLimit(const KittyGraphicsControl& control, const KittyGraphicsConfiguration& limits) {
    // No result exceeds maximumImageBytes. If 1,000,000 bytes can be stored and the control data
    // lets 40,000 be expected, raw data may take 40,000 and compressed data 40,000 + 10,000 + 1024
    // = 51,024. For action 'f' the expected size isn't asked for, and the storage bound stands in.
    const std::int64_t most = limits.maximumImageBytes;
    const std::int64_t stored = std::min<std::int64_t>(most, limits.storageLimitBytesPerScreen);
    if (control.format == 100) return std::min(2 * stored + 65'536, most);
    std::int64_t raw = stored;
    if (control.action != 'f')
        if (const auto expected = kittyGraphicsExpectedRawBytes(control, limits))
            raw = std::min(*expected, stored);
    return control.compression ? std::min(raw + raw / 4 + 1024, most) : raw;
}

// An image of the same id goes with the first piece, not when the new one is complete.
void beginTransfer(Terminal& terminal, const KittyGraphicsControl& control) {
    const bool replaces = (control.action == 't' || control.action == 'T') && control.imageId;
    if (replaces) terminal.graphics->screen(terminal).deleteImage(*control.imageId);
    KittyGraphicsPending transfer{.control = control, .payload = {}};
    const KittyGraphicsConfiguration& limits = terminal.options().kittyGraphics;
    // Compressed data has no size known beforehand. The reservation is capped, so a huge width and
    // height can't claim more than the payload may hold.
    if (!control.compression)
        if (const auto size = kittyGraphicsExpectedRawBytes(control, limits))
            transfer.payload.reserve(std::min(*size, payloadLimit(control, limits)));
    terminal.graphics->kitty.pending = std::move(transfer);
}

/// All but the payload and the wish for silence was said with the first piece.
void continueTransfer(KittyGraphicsPending& transfer, const ParsedKittyGraphicsCommand& piece,
                      const KittyGraphicsConfiguration& limits) {
    transfer.control.suppressResponses =
        std::max(transfer.control.suppressResponses, piece.control.suppressResponses);
    // After an overflow the pieces are still taken in, but not kept. That way they aren't mistaken
    // for new commands, and the one error comes with the last piece.
    if (transfer.overflowed) return;
    transfer.payload.append(piece.payload);
    if (transfer.payload.size() <= payloadLimit(transfer.control, limits)) return;
    transfer.overflowed = true;
    transfer.payload = {};
}

void handle(Terminal& terminal, const ParsedKittyGraphicsCommand& command) {
    std::optional<KittyGraphicsPending>& pending = terminal.graphics->kitty.pending;
    const KittyGraphicsConfiguration& limits = terminal.options().kittyGraphics;
    const KittyGraphicsControl& control = command.control;
    if (control.invalidControl) {
        // A later piece may carry no names, so the error is told under those of the transfer it
        // breaks off. The stricter wish for silence of the two wins.
        KittyGraphicsControl told = pending ? std::exchange(pending, {})->control : control;
        told.suppressResponses = std::max(told.suppressResponses, control.suppressResponses);
        return KittyGraphicsCommand(terminal, told).sendError("EINVAL: invalid control data");
    }
    if (control.imageId && control.imageNumber)
        return KittyGraphicsCommand(terminal, control)
            .sendError("EINVAL: image ID and number are mutually exclusive");
    // Otherwise the deletion would be taken for the next piece of the transfer.
    if (control.action == 'd' || control.action == 'D') pending.reset();

    if (!pending && !control.more) {
        KittyGraphicsPayload payload;
        payload.append(command.payload);
        return KittyGraphicsCommand(terminal, control).execute(std::move(payload));
    }
    // With pieces m=1, m=1 and m=0, the first begins the transfer, all three add their payload,
    // and the last gets past the return below.
    if (!pending) beginTransfer(terminal, control);
    continueTransfer(*pending, command, limits);
    if (control.more) return;
    // Taken out before it is executed, so that the next command starts afresh.
    KittyGraphicsPending transfer = *std::exchange(pending, {});
    KittyGraphicsCommand whole(terminal, transfer.control);
    if (transfer.overflowed) return whole.sendError("EFBIG: payload too large");
    whole.execute(std::move(transfer.payload));
}

} // namespace

void handleKittyGraphics(Terminal& terminal, Bytes command) {
    // A storage limit of 0 turns graphics off, and programs get no answer at all.
    if (terminal.options().kittyGraphics.storageLimitBytesPerScreen == 0) return;
    if (command.size() > longestCommand) return;
    handle(terminal, parseKittyGraphicsCommand(command));
    terminal.endLongTurn();
}

void KittyGraphicsCommand::execute(KittyGraphicsPayload payload) {
    switch (control_.action) {
    case 'q': return query(std::move(payload));
    case 't':
    case 'T': return load(request(), std::move(payload), &KittyGraphicsCommand::store);
    case 'p': return put();
    case 'd':
    case 'D': return remove();
    case 'f': return loadFrame(std::move(payload));
    case 'a': return controlAnimation();
    case 'c': return composeFrames();
    default: sendError("EINVAL: unsupported action");
    }
}

void KittyGraphicsCommand::sendError(KittyGraphicsError text) const {
    // Without an id or number the program couldn't tell which command is meant, so nothing is
    // sent.
    if (control_.suppressResponses >= 2 || (!control_.imageId && !control_.imageNumber)) return;
    reply({control_.imageId, control_.imageNumber, control_.placementId}, text);
}

void KittyGraphicsCommand::sendOK(const Names& names) const {
    if (control_.suppressResponses > 0 || (!names.imageId && !names.imageNumber)) return;
    reply(names, "OK");
}

// Id 5 with placement 2 gives "Gi=5,p=2;OK". Frames count from 1, so 0 leaves "r=" out.
void KittyGraphicsCommand::reply(const Names& names, std::string_view message) const {
    std::string text;
    const auto add = [&](const char* key, std::uint64_t value) {
        text += (text.empty() ? "" : ",") + std::string(key) + std::to_string(value);
    };
    if (names.imageId) add("i=", *names.imageId);
    if (names.imageNumber) add("I=", *names.imageNumber);
    if (names.placementId) add("p=", *names.placementId);
    if (names.frame > 0) add("r=", static_cast<std::uint64_t>(names.frame));
    terminal_.sendApc("G" + text + ";" + std::string(message));
}

KittyGraphicsRequest KittyGraphicsCommand::request() const {
    return {.control = control_, .limits = terminal_.options().kittyGraphics, .frameOf = {}, .refusal = {}};
}

std::int64_t KittyGraphicsCommand::quota() const {
    return terminal_.options().kittyGraphics.storageLimitBytesPerScreen;
}

void KittyGraphicsCommand::load(KittyGraphicsRequest request, KittyGraphicsPayload payload,
                                void (KittyGraphicsCommand::*then)(Loaded)) {
    // The job must not capture this command, which may be gone when it ends. It carries the
    // control data and the next step instead, and a new command looks up the screen afresh. The
    // payload is moved out, so the job can run only once.
    terminal_.graphics->load(
        terminal_,
        [request = std::move(request), payload = std::move(payload), then]() mutable -> PictureResult {
            return [control = request.control, then,
                    loaded = loadKittyGraphics(request, std::move(payload))](Terminal& terminal) mutable {
                (KittyGraphicsCommand(terminal, control).*then)(std::move(loaded));
            };
        });
}

void KittyGraphicsCommand::query(KittyGraphicsPayload payload) {
    // A number alone isn't enough here. With neither of the two, sendError stays silent.
    if (!control_.imageId) return sendError("EINVAL: image ID required");
    load(request(), std::move(payload), &KittyGraphicsCommand::answerQuery);
}

void KittyGraphicsCommand::answerQuery(Loaded loaded) {
    if (!loaded) return sendError(loaded.error());
    sendOK({control_.imageId, {}, control_.placementId});
}

void KittyGraphicsCommand::store(Loaded loaded) {
    // Done before the result is looked at, so a failed load also leaves no image under this id.
    // One may have appeared while the picture was loading.
    if (control_.imageId) screen_.deleteImage(*control_.imageId);
    if (!loaded) return sendError(loaded.error());
    const std::uint32_t id = screen_.nameForImage(control_);
    KittyGraphicsImage image;
    image.width = loaded->width;
    image.height = loaded->height;
    image.animation.frames.push_back({KittyPixels(std::move(loaded->rgba))});
    image.imageNumber = control_.imageNumber;
    image.transient = control_.usage & 1;
    if (!screen_.insertImage(id, std::move(image), quota())) return sendError("ENOMEM: out of memory");
    if (control_.action == 'T' && !place(id)) return;
    // By now id has a value in any case, so sendOK couldn't tell that the program gave no name.
    // The answer carries the id even if only a number was sent.
    const bool isNamed = control_.imageId || control_.imageNumber;
    if (isNamed) sendOK({id, control_.imageNumber, control_.placementId});
}

} // namespace cobaltine
