#include "engine/view/ViewKittyClipboard.h"

#include "engine/graphics/KittyClipboardMetadata.h"
#include "engine/graphics/KittyClipboardProtocol.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/Text.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

namespace cobaltine {

namespace {

constexpr platform::Duration patience = std::chrono::seconds(1);

std::vector<std::uint8_t> bytesOf(const QByteArray& data) {
    return {data.begin(), data.end()};
}

} // namespace

ClipboardFormats::ClipboardFormats(const std::vector<std::string>& names) {
    const auto plainName = [](std::string_view name) {
        return asciiLowercased(platform::trimmed(name.substr(0, name.find(';'))));
    };
    const auto isPlain = [](std::string_view name) { return name.find(';') == name.npos; };
    std::set<std::string> plain;
    for (const std::string& name : names)
        if (isPlain(name)) plain.insert(asciiLowercased(name));
    std::set<std::string> known;
    for (const std::string& name : names) {
        std::string type = plainName(name);
        if (!isValidKittyClipboardMimeType(type) || type == "application/x-qt-image") continue;
        if (!isPlain(name) && plain.contains(type)) continue;
        if (known.insert(type).second) formats.push_back({.mimeType = std::move(type), .name = name});
    }
}

std::vector<std::string> ClipboardFormats::mimeTypes() const {
    std::vector<std::string> types;
    for (const Format& format : formats) types.push_back(format.mimeType);
    return types;
}

auto ClipboardFormats::find(std::string_view mimeType) const -> const Format* {
    const auto found = std::ranges::find(formats, asciiLowercased(mimeType), &Format::mimeType);
    return found == formats.end() ? nullptr : &*found;
}

platform::Pasteboard& ViewKittyClipboard::pasteboard(Location location) const {
    return parts_.pointer.clipboard.pasteboard(location);
}

/// The owner is asked before anything is locked: it may want to know something of its terminal.
void ViewKittyClipboard::refreshCapabilities() {
    const auto now =
        parts_.owner ? parts_.owner->kittyClipboardCapabilities(parts_.view) : KittyClipboardCapabilities();
    parts_.delegate.clipboardCapabilities.withLock([&](auto& known) { known = now; });
    parts_.locked([](Terminal& terminal) { terminal.clipboard->refreshCapabilities(); });
}

// ---- What programs want

template <typename Look>
auto ViewKittyClipboard::lookedAt(Location location, Look look) -> decltype(look()) {
    const platform::Pasteboard& board = pasteboard(location);
    std::optional<std::int64_t>& hanging = hangingSince(location);
    if (hanging == board.changeCount()) return {};
    const platform::Instant start = clock();
    auto seen = look();
    const bool isEmpty = seen == decltype(seen)();
    if (isEmpty && clock() - start > patience) hanging = board.changeCount();
    return seen;
}

std::optional<std::vector<std::string>> ViewKittyClipboard::mimeTypes(Location location) {
    if (parts_.owner)
        if (auto types = parts_.owner->kittyClipboardAvailableMimeTypes(parts_.view, location)) return types;
    return ClipboardFormats(lookedAt(location, [&] { return pasteboard(location).types(); })).mimeTypes();
}

KittyClipboardReadResult ViewKittyClipboard::read(Location location, std::string_view mimeType) {
    if (parts_.owner)
        if (auto result = parts_.owner->kittyClipboardRead(parts_.view, location, mimeType)) return *result;
    const ClipboardFormats formats(lookedAt(location, [&] { return pasteboard(location).types(); }));
    return readFormat(location, formats.find(mimeType));
}

KittyClipboardReadResult ViewKittyClipboard::readFormat(Location location,
                                                        const ClipboardFormats::Format* format) {
    if (!format) return KittyClipboardReadFailure::unavailable;
    const auto data = lookedAt(location, [&] { return pasteboard(location).data(format->name); });
    if (!data) return KittyClipboardReadFailure::unavailable;
    return bytesOf(*data);
}

KittyClipboardWriteResult ViewKittyClipboard::write(Location location,
                                                    const KittyClipboardWriteContent& content) {
    const auto result = parts_.owner ? parts_.owner->kittyClipboardWrite(parts_.view, location, content)
                                     : KittyClipboardWriteResult::unsupported;
    return result == KittyClipboardWriteResult::unsupported ? publish(location, content) : result;
}

/// In lower case: other programs compare types exactly. All names of one content share its bytes.
KittyClipboardWriteResult ViewKittyClipboard::publish(Location location,
                                                      const KittyClipboardWriteContent& content) {
    std::map<const std::vector<std::uint8_t>*, QByteArray> copies;
    std::vector<platform::Pasteboard::Item> items;
    for (const KittyClipboardRepresentation& one : content.flattened()) {
        if (!isValidKittyClipboardMimeType(one.mimeType)) return KittyClipboardWriteResult::invalidData;
        const auto [copy, isNew] = copies.try_emplace(one.data.get());
        if (isNew)
            copy->second = QByteArray(reinterpret_cast<const char*>(one.data->data()),
                                      static_cast<qsizetype>(one.data->size()));
        items.push_back({.type = asciiLowercased(one.mimeType), .data = copy->second});
    }
    return pasteboard(location).set(std::move(items)) ? KittyClipboardWriteResult::success
                                                      : KittyClipboardWriteResult::ioError;
}

void ViewKittyClipboard::ask(const KittyClipboardPermissionRequest& request,
                             std::function<void(KittyClipboardPermissionResult)> answer) {
    if (!parts_.owner) return answer({});
    parts_.owner->kittyClipboardRequestPermission(parts_.view, request, answer);
}

// ---- What the user pastes

bool ViewKittyClipboard::sendPasteEvent(Location location) {
    refreshCapabilities();
    const bool isPossible =
        parts_.locked([&](Terminal& terminal) { return terminal.clipboard->pasteEventPossible(location); });
    if (!isPossible) return false;
    std::optional<std::vector<std::string>> types;
    std::optional<ClipboardFormats> formats;
    if (parts_.owner) types = parts_.owner->kittyClipboardAvailableMimeTypes(parts_.view, location);
    if (!types) {
        hangingSince(location).reset(); // for a person it is always worth another look
        formats.emplace(lookedAt(location, [&] { return pasteboard(location).types(); }));
        types = formats->mimeTypes();
        if (types->empty()) return false;
    }
    return paste({.text = {}, .snapshot = snapshot(location, std::move(*types), std::move(formats))}) !=
           TerminalPasteResult::failed;
}

/// What lies there now, to be read later. With formats it is the clipboard's own, or else the owner's.
TerminalClipboardSnapshot ViewKittyClipboard::snapshot(Location location, std::vector<std::string> types,
                                                       std::optional<ClipboardFormats> formats) const {
    TerminalClipboardSnapshot pasted;
    pasted.location = location;
    pasted.mimeTypes = std::move(types);
    pasted.identity = static_cast<std::uint64_t>(pasteboard(location).changeCount());
    pasted.read = [token = parts_.token, seen = pasted, formats = std::move(formats)](
                      std::string_view mimeType, std::function<void(KittyClipboardReadResult)> completion) {
        viewCallQueue()->async(
            [token, seen, formats, type = std::string(mimeType), completion = std::move(completion)] {
                if (!token->view) return completion(KittyClipboardReadFailure::unavailable);
                completion(token->view->parts().kittyClipboard.readSnapshot(seen, formats, type));
            });
        return true;
    };
    return pasted;
}

KittyClipboardReadResult ViewKittyClipboard::readSnapshot(const TerminalClipboardSnapshot& pasted,
                                                          const std::optional<ClipboardFormats>& formats,
                                                          std::string_view mimeType) {
    const auto current = static_cast<std::uint64_t>(pasteboard(pasted.location).changeCount());
    if (current != pasted.identity) return KittyClipboardReadFailure::unavailable;
    return formats ? readFormat(pasted.location, formats->find(mimeType)) : read(pasted.location, mimeType);
}

void ViewKittyClipboard::pasteText(std::string_view text) {
    paste({.text = std::string(text), .snapshot = {}});
}

/// On the road of what the user types. A text that isn't safe goes out all the same, made harmless.
TerminalPasteResult ViewKittyClipboard::paste(TerminalPasteRequest request) {
    request.isNotedByHost = true;
    auto result = TerminalPasteResult::failed;
    const std::vector<std::uint8_t> bytes = parts_.locked([&](Terminal& terminal) {
        return parts_.delegate.collecting([&] {
            result = terminal.paste(request, false);
            if (result == TerminalPasteResult::rejected) result = terminal.paste(request, true);
        });
    });
    if (bytes.empty()) return result;
    parts_.inputMethod.cancel(); // what is being composed gives way
    parts_.input.send(bytes);
    return result;
}

} // namespace cobaltine
