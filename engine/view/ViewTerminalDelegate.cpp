#include "engine/view/ViewTerminalDelegate.h"

#include "engine/terminal/Terminal.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/Characters.h"

#include <string>

namespace cobaltine {

namespace {

constexpr std::size_t maximumCharacters = 1000;

/// Texts from programs may have megabytes, which a window system answers by ending the connection.
std::string shortened(std::string_view text) {
    if (text.size() <= maximumCharacters) return std::string(text);
    constexpr std::size_t longestCharacter = 64;
    std::size_t end = std::min(text.size(), maximumCharacters * longestCharacter);
    while (end < text.size() && (static_cast<unsigned char>(text[end]) & 0xC0) == 0x80) --end;
    return std::string(platform::firstCharacters(text.substr(0, end), maximumCharacters));
}

} // namespace

using Kind = ViewCalls::Kind;

ViewTerminalDelegate::ViewTerminalDelegate(std::shared_ptr<const ViewToken> token,
                                           std::shared_ptr<FrameDriverSignal> frames)
    : token_(token), frames_(std::move(frames)), calls_(std::move(token)) {}

void ViewTerminalDelegate::send(Terminal&, Bytes data) {
    if (collected_) {
        collected_->insert(collected_->end(), data.begin(), data.end());
        return;
    }
    if (program_) return program_(data);
    const bool isFirst = replies_->withLock([&](std::vector<std::uint8_t>& waiting) {
        const bool wasEmpty = waiting.empty();
        waiting.insert(waiting.end(), data.begin(), data.end());
        return wasEmpty && !data.empty();
    });
    if (!isFirst) return; // the call that is on its way takes these along
    calls_.post(Kind::input, 0, [replies = replies_](TerminalView& view) { deliver(*replies, view); });
}

void ViewTerminalDelegate::deliver(ReplyBox& replies, TerminalView& view) {
    const auto bytes = replies.withLock([](auto& waiting) { return std::exchange(waiting, {}); });
    const ViewOwner& owner = view.parts().owner;
    if (owner && !bytes.empty()) owner->send(view, bytes);
}

std::set<std::uint8_t> ViewTerminalDelegate::terminalControlBytesForPaste(Terminal& source) {
    const auto known = pasteControls ? pasteControls() : std::nullopt;
    return known ? *known : TerminalDelegate::terminalControlBytesForPaste(source);
}

void ViewTerminalDelegate::setTerminalTitle(Terminal&, std::string_view title) {
    std::string text = shortened(title);
    const std::size_t size = text.size();
    calls_.post(Kind::title, size, [text = std::move(text)](TerminalView& view) {
        if (const ViewOwner& owner = view.parts().owner) owner->setTerminalTitle(view, text);
    });
}

void ViewTerminalDelegate::sizeChanged(Terminal& source) {
    calls_.post(Kind::size, 0, [cols = source.cols(), rows = source.rows()](TerminalView& view) {
        view.parts().gridChanged({.cols = cols, .rows = rows});
    });
}

/// The end comes from a timer, too, when a program forgets it.
void ViewTerminalDelegate::synchronizedOutputChanged(Terminal&, bool active) {
    if (!active) requestFrame();
}

std::optional<TerminalDelegate::CellSize> ViewTerminalDelegate::cellSizeInPixels(Terminal&) {
    return screen.withLock(
        [](const auto& current) { return current ? std::optional(current->cell) : std::nullopt; });
}

void ViewTerminalDelegate::createImage(Terminal& source, InlineImage& image,
                                       const ImagePlacement& placement) {
    const auto current = screen.withLock([](const auto& known) { return known; });
    if (current) insertInlineImage(source, std::move(image), placement, *current);
}

void ViewTerminalDelegate::createImageFromBitmap(Terminal& source, std::vector<std::uint8_t>& bytes,
                                                 std::int64_t width, std::int64_t height) {
    const auto current = screen.withLock([](const auto& known) { return known; });
    if (current) insertBitmap(source, {width, height, std::move(bytes)}, *current);
}

void ViewTerminalDelegate::hostCurrentDirectoryUpdated(Terminal& source) {
    const std::size_t size = source.hostCurrentDirectory ? source.hostCurrentDirectory->size() : 0;
    calls_.post(Kind::directory, size, [directory = source.hostCurrentDirectory](TerminalView& view) {
        view.parts().links.forgetAnswers();
        if (const ViewOwner& owner = view.parts().owner) owner->hostCurrentDirectoryUpdate(view, directory);
    });
}

void ViewTerminalDelegate::mouseModeChanged(Terminal& source) {
    mouseMode.withLock([&](MouseMode& mode) { mode = source.mouse.mode; });
    mouseShiftCapture.withLock([&](bool& captured) { captured = source.mouse.shiftCapture; });
    events.post(TerminalEvent::mouseModeChanged);
}

void ViewTerminalDelegate::mousePointerShapeChanged(Terminal& source) {
    pointerShape.withLock([&](auto& shape) { shape = source.buffer().pointerShape(); });
    events.post(TerminalEvent::mousePointerShapeChanged);
}

void ViewTerminalDelegate::copyColors(const Terminal& source) {
    const TerminalColors& colors = source.colors;
    colors_.withLock([&](TerminalColorsInUse& current) {
        current = {.foreground = colors.foreground,
                   .background = colors.background,
                   .cursor = colors.cursor,
                   .areReversed = source.modes.reverseColors};
    });
    requestFrame();
}

/// The window is the user's. Questions are answered by the terminal.
std::optional<std::vector<std::uint8_t>>
ViewTerminalDelegate::windowCommand(Terminal& source, const WindowManipulationCommand& command) {
    if (const auto* size = std::get_if<window::ResizeWindowTo>(&command))
        source.logInfo("Request to resize to " + std::to_string(size->width) + "x" +
                       std::to_string(size->height));
    return std::nullopt;
}

void ViewTerminalDelegate::clipboardCopy(Terminal&, KittyClipboardLocation location, Bytes content) {
    const bool isPrimary = location == KittyClipboardLocation::primary;
    calls_.post(isPrimary ? Kind::primarySelectionCopy : Kind::clipboardCopy, content.size(),
                [location, bytes = std::vector(content.begin(), content.end())](TerminalView& view) {
                    if (const ViewOwner& owner = view.parts().owner)
                        owner->clipboardCopy(view, location, bytes);
                });
}

bool ViewTerminalDelegate::clipboardReadRequest(Terminal&, std::string_view selection) {
    calls_.post(Kind::clipboardRead, 0, [name = std::string(selection)](TerminalView& view) {
        view.parts().clipboard.requested(name);
    });
    return true;
}

// Never many at once: the protocol waits for one answer before it asks for the next. So each call gets one,
// also when the view is gone.

KittyClipboardCapabilities ViewTerminalDelegate::kittyClipboardCapabilities(Terminal&) {
    return clipboardCapabilities.withLock([](const auto& current) { return current; });
}

template <typename Result, typename Body>
bool ViewTerminalDelegate::askView(KittyClipboardAccess direction, KittyClipboardLocation location,
                                   std::function<void(Result)> completion, Result withoutView, Body body) {
    const auto needed = capability(direction, location);
    if (!clipboardCapabilities.withLock([&](const auto& current) { return current.contains(needed); }))
        return false;
    viewCallQueue()->async([token = token_, completion = std::move(completion),
                            withoutView = std::move(withoutView), body = std::move(body)]() mutable {
        if (!token->view) return completion(std::move(withoutView));
        body(token->view->parts().kittyClipboard, std::move(completion));
    });
    return true;
}

bool ViewTerminalDelegate::kittyClipboardAvailableMimeTypes(
    Terminal&, KittyClipboardLocation location,
    std::function<void(std::optional<std::vector<std::string>>)> completion) {
    return askView(KittyClipboardAccess::read, location, std::move(completion), {},
                   [location](ViewKittyClipboard& clipboard, const auto& answer) {
                       answer(clipboard.mimeTypes(location));
                   });
}

bool ViewTerminalDelegate::kittyClipboardRead(Terminal&, KittyClipboardLocation location,
                                              std::string_view mimeType,
                                              std::function<void(KittyClipboardReadResult)> completion) {
    return askView(
        KittyClipboardAccess::read, location, std::move(completion),
        KittyClipboardReadResult(KittyClipboardReadFailure::unavailable),
        [location, type = std::string(mimeType)](ViewKittyClipboard& clipboard, const auto& answer) {
            answer(clipboard.read(location, type));
        });
}

bool ViewTerminalDelegate::kittyClipboardWrite(Terminal&, KittyClipboardLocation location,
                                               const KittyClipboardWriteContent& content,
                                               std::function<void(KittyClipboardWriteResult)> completion) {
    return askView(KittyClipboardAccess::write, location, std::move(completion),
                   KittyClipboardWriteResult::ioError,
                   [location, content](ViewKittyClipboard& clipboard, const auto& answer) {
                       answer(clipboard.write(location, content));
                   });
}

bool ViewTerminalDelegate::kittyClipboardRequestPermission(
    Terminal&, const KittyClipboardPermissionRequest& request,
    std::function<void(KittyClipboardPermissionResult)> completion) {
    return askView(
        request.direction, request.location, std::move(completion), KittyClipboardPermissionResult(),
        [request](ViewKittyClipboard& clipboard, auto answer) { clipboard.ask(request, std::move(answer)); });
}

void ViewTerminalDelegate::notify(Terminal&, std::string_view title, std::string_view body) {
    std::string shortTitle = shortened(title);
    std::string shortBody = shortened(body);
    const std::size_t size = shortTitle.size() + shortBody.size();
    calls_.post(Kind::notification, size,
                [heading = std::move(shortTitle), text = std::move(shortBody)](TerminalView& view) {
                    const ViewOwner& owner = view.parts().owner;
                    if (owner && view.parts().isActive()) owner->notification(view, heading, text);
                });
}

void ViewTerminalDelegate::progressReport(Terminal&, const ProgressReport& report) {
    calls_.post(Kind::progress, 0, [report](TerminalView& view) { view.parts().progress.report(report); });
}

void ViewTerminalDelegate::programStatusChanged(Terminal&, std::span<const TerminalProgramStatus> records) {
    programStatus.withLock([&](auto& current) { current.assign(records.begin(), records.end()); });
    events.post(TerminalEvent::programStatusChanged);
}

void ViewTerminalDelegate::iTermContent(Terminal&, Bytes content) {
    calls_.post(Kind::iTermContent, content.size(),
                [bytes = std::vector(content.begin(), content.end())](TerminalView& view) {
                    if (const ViewOwner& owner = view.parts().owner) owner->iTermContent(view, bytes);
                });
}

} // namespace cobaltine
