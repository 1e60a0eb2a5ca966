/*
 * Answers a terminal's clipboard requests from two lists in memory, one for each location. Reads,
 * writes and permission questions call their completion before they return, so a test needs no
 * waiting. Questions are also recorded as events, whatever the answer.
 */
#include "tools/vt/ClipboardHost.h"

#include <algorithm>

namespace vt {

using namespace cobaltine;

// Shows at most the first 256 bytes of each item, but its full size: 1000 bytes give a size of
// 1000 and 256 bytes of data.
QJsonObject ClipboardHost::clipboards() const {
    static constexpr std::size_t shownBytes = 256;
    const auto list = [](const Representations& representations) {
        QJsonArray items;
        for (const auto& [type, data] : representations) {
            const std::string start(data->begin(), data->begin() + std::min(data->size(), shownBytes));
            items.append(QJsonObject{
                {"type", utf8Text(type)}, {"size", qint64(data->size())}, {"data", byteText(start)}});
        }
        return items;
    };
    return {{"standard", list(standard_)}, {"primary", list(primary_)}};
}

bool ClipboardHost::kittyClipboardAvailableMimeTypes(
    Terminal&, Location location, std::function<void(std::optional<std::vector<std::string>>)> completion) {
    std::vector<std::string> types;
    for (const auto& one : at(location)) types.push_back(one.mimeType);
    // An empty clipboard gives an empty list, not a missing one.
    completion(std::move(types));
    return true;
}

bool ClipboardHost::kittyClipboardRead(Terminal&, Location location, std::string_view mimeType,
                                       std::function<void(KittyClipboardReadResult)> completion) {
    const Representations& all = at(location);
    const auto found = std::ranges::find(all, mimeType, &KittyClipboardRepresentation::mimeType);
    if (found == all.end())
        completion(KittyClipboardReadFailure::unavailable);
    else
        completion(*found->data);
    return true;
}

// Replaces everything at that location, so types that the new content lacks are gone afterwards.
bool ClipboardHost::kittyClipboardWrite(Terminal&, Location location,
                                        const KittyClipboardWriteContent& content,
                                        std::function<void(KittyClipboardWriteResult)> completion) {
    (location == Location::primary ? primary_ : standard_) = content.flattened();
    completion(KittyClipboardWriteResult::success);
    return true;
}

bool ClipboardHost::kittyClipboardRequestPermission(
    Terminal&, const KittyClipboardPermissionRequest& request,
    std::function<void(KittyClipboardPermissionResult)> completion) {
    add(clipboardQuestion(request));
    // Without a set answer the program gets the same result as for "deny".
    completion(answer.value_or(KittyClipboardPermissionResult()));
    return true;
}

} // namespace vt
