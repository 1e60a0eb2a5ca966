/*
 * Gathers the base64 pieces of a clipboard write into decoded representations and hands them over
 * as one content. Each piece goes through the decoder of its representation, and only the newest
 * representation may grow. Aliases are held apart, under lower-case keys, and may come before
 * their target does. Limits on bytes, representations and aliases are tested as the pieces arrive,
 * but completeness only when the content is taken. The content can then be flattened into a plain
 * list, in which aliases share the data of their targets.
 */
#include "engine/graphics/KittyClipboardWriteTransaction.h"

#include "engine/graphics/KittyClipboardMetadata.h"

#include <algorithm>
#include <set>
#include <utility>

namespace cobaltine {
namespace {

// In decoded bytes, for one list. Alias lists don't count towards limits_.bytes.
constexpr std::size_t longestAliasList = 65536;

using Decoded = KittyClipboardBase64Decoder::Result;

} // namespace

auto KittyClipboardWriteTransaction::appendChunk(std::string_view mimeType, std::string_view base64)
    -> Fault {
    if (!isValidKittyClipboardMimeType(mimeType)) return Fault::invalid;
    Fault fault = Fault::none;
    const std::optional<std::size_t> index = representationFor(mimeType, fault);
    if (!index) return fault;
    KittyClipboardBase64Decoder& decoder = representations_[*index].decoder;
    // What the other representations hold, so that the limit spans them all. With a limit of 100
    // and 70 bytes decoded, 30 of them here, others is 40 and the decoder is given 60.
    const std::size_t others = decodedBytes_ - decoder.bytes().size();
    const Decoded result = decoder.append(base64, limits_.bytes - others);
    if (result == Decoded::invalid) return Fault::invalid;
    if (result == Decoded::tooLarge) return Fault::tooLarge;
    decodedBytes_ = others + decoder.bytes().size();
    return Fault::none;
}

/// The last one goes on under its name; any other name begins a new one.
std::optional<std::size_t> KittyClipboardWriteTransaction::representationFor(std::string_view mimeType,
                                                                             Fault& fault) {
    const std::string key = asciiLowercased(mimeType);
    const std::size_t next = representations_.size();
    if (const auto known = indexByMime_.find(key); known != indexByMime_.end()) {
        // Only the last index may go on: with three representations, that is index 2.
        if (known->second + 1 == next) return known->second;
        fault = Fault::invalid;
    } else if (aliasIndexByName_.contains(key)) {
        // A name is either a representation or an alias; addAlias refuses the opposite clash.
        fault = Fault::invalid;
    } else if (next >= limits_.representations) {
        fault = Fault::tooLarge;
    } else {
        representations_.push_back({.mimeType = std::string(mimeType), .decoder = {}});
        indexByMime_.emplace(key, next);
        return next;
    }
    return std::nullopt;
}

// The whole list has to come in one call, as the decoder lives no longer than that. Names added
// before a faulty one stay.
auto KittyClipboardWriteTransaction::addAliases(std::string_view target, std::string_view base64) -> Fault {
    if (!isValidKittyClipboardMimeType(target)) return Fault::invalid;
    KittyClipboardBase64Decoder decoder;
    const Decoded result = decoder.append(base64, longestAliasList);
    if (result == Decoded::tooLarge) return Fault::tooLarge;
    if (result == Decoded::invalid || !decoder.isComplete()) return Fault::invalid;
    const std::vector<std::uint8_t>& bytes = decoder.bytes();
    for (const std::string_view name : wordsOf({reinterpret_cast<const char*>(bytes.data()), bytes.size()}))
        if (const Fault fault = addAlias(name, target); fault != Fault::none) return fault;
    return Fault::none;
}

auto KittyClipboardWriteTransaction::addAlias(std::string_view name, std::string_view target) -> Fault {
    if (!isValidKittyClipboardMimeType(name)) return Fault::invalid;
    const std::string key = asciiLowercased(name);
    // Tested before the lookup below, which would refuse this harmless case once the target has
    // data.
    if (key == asciiLowercased(target)) return Fault::none;
    if (indexByMime_.contains(key)) return Fault::invalid;
    KittyClipboardAlias alias{.name = std::string(name), .target = std::string(target)};
    // A repeated alias gets the new target in its old place, so it passes even when the limit is
    // reached.
    if (const auto known = aliasIndexByName_.find(key); known != aliasIndexByName_.end()) {
        aliases_[known->second] = std::move(alias);
        return Fault::none;
    }
    if (aliases_.size() >= limits_.aliases) return Fault::tooLarge;
    aliasIndexByName_.emplace(key, aliases_.size());
    aliases_.push_back(std::move(alias));
    return Fault::none;
}

std::optional<KittyClipboardWriteContent> KittyClipboardWriteTransaction::takeContent() {
    // Tested before anything is moved out, so that a refusal leaves the transaction as it was.
    if (!std::ranges::all_of(representations_,
                             [](const Representation& one) { return one.decoder.isComplete(); }))
        return std::nullopt;
    KittyClipboardWriteContent content;
    for (Representation& one : representations_)
        content.representations.push_back(
            {.mimeType = std::move(one.mimeType),
             .data = std::make_shared<const std::vector<std::uint8_t>>(one.decoder.takeBytes())});
    // indexByMime_ has its own copies of the names, so it still answers after the move above.
    for (KittyClipboardAlias& alias : aliases_)
        if (indexByMime_.contains(asciiLowercased(alias.target))) content.aliases.push_back(std::move(alias));
    return content;
}

std::vector<KittyClipboardRepresentation> KittyClipboardWriteContent::flattened() const {
    std::vector<KittyClipboardRepresentation> all = representations;
    std::set<std::string> names;
    for (const KittyClipboardRepresentation& one : representations)
        names.insert(asciiLowercased(one.mimeType));
    for (const KittyClipboardAlias& alias : aliases) {
        const auto target = std::ranges::find(representations, asciiLowercased(alias.target),
                                              [](const auto& one) { return asciiLowercased(one.mimeType); });
        // The first holder of a name keeps it, and representations come before aliases. An alias
        // without a target doesn't claim its name, since the insertion is then not reached.
        if (target == representations.end() || !names.insert(asciiLowercased(alias.name)).second) continue;
        all.push_back({.mimeType = alias.name, .data = target->data});
    }
    return all;
}

} // namespace cobaltine
