/*
 * Builds the escape sequences that answer clipboard requests. message writes the common head and
 * field the optional parts; each public function adds the terminator itself. A status reply is one
 * message, while lists of types and data are framed by an OK and a DONE message with DATA in
 * between.
 */
#include "engine/graphics/KittyClipboardReplies.h"

#include "platform/Base64.h"

#include <algorithm>

namespace cobaltine {
namespace {

constexpr std::string_view terminator = "\033\\";
constexpr std::size_t chunkBytes = 4096;

// An empty value drops the whole field, so callers can pass an absent id or password without
// checking.
std::string field(std::string_view key, std::string_view value) {
    return value.empty() ? std::string() : ":" + std::string(key) + "=" + std::string(value);
}

std::string message(std::string_view operation, std::string_view status, std::string_view fields) {
    return "\033]5522;type=" + std::string(operation) + ":status=" + std::string(status) +
           std::string(fields);
}

} // namespace

std::string kittyClipboardStatusReply(const KittyClipboardMetadata& request, std::string_view status) {
    // Chunks and aliases belong to a write, so their faults are reported as type=write too.
    const bool isRead = request.operation == KittyClipboardOperation::read;
    return message(isRead ? "read" : "write", status, field("id", request.id)) + std::string(terminator);
}

std::string_view statusWord(KittyClipboardWriteResult result) {
    switch (result) {
    case KittyClipboardWriteResult::success: return "DONE";
    case KittyClipboardWriteResult::denied: return "EPERM";
    case KittyClipboardWriteResult::unsupported: return "ENOSYS";
    case KittyClipboardWriteResult::busy: return "EBUSY";
    case KittyClipboardWriteResult::invalidData: return "EINVAL";
    case KittyClipboardWriteResult::ioError: return "EIO";
    case KittyClipboardWriteResult::tooLarge: return "EFBIG";
    }
    // Reached only by a value outside the enumerators.
    return "EIO";
}

std::string kittyClipboardTypesReply(std::span<const std::string> types,
                                     const KittyClipboardReplyHead& head) {
    std::string list;
    // Two types give "text/plain text/html" and a final line end. Without types the DATA message
    // still goes out, with an empty payload.
    for (const std::string& type : types) list += (list.empty() ? "" : " ") + type;
    if (!types.empty()) list += '\n';
    const std::string id = field("id", head.id);
    const std::string location = head.location == KittyClipboardLocation::primary ? ":loc=primary" : "";
    std::string reply =
        message("read", "OK", location + id + field("pw", platform::base64Encoded(head.password)));
    reply += terminator;
    reply += message("read", "DATA", id + ":mime=Lg==;") + platform::base64Encoded(list);
    reply += terminator;
    reply += message("read", "DONE", id);
    reply += terminator;
    return reply;
}

std::string kittyClipboardDataReply(std::string_view id,
                                    std::span<const KittyClipboardRepresentation> found) {
    const std::string idField = field("id", id);
    std::string reply = message("read", "OK", idField) + std::string(terminator);
    // Only an estimate, to spare reallocations. Doubling the OK message makes room for DONE. For
    // 10000 bytes it counts 10000 / 4096 + 1 = 3 chunks and 10000 / 3 * 4 = 13332 characters of
    // base64.
    std::size_t size = reply.size() * 2;
    for (const auto& one : found)
        size += (one.data->size() / chunkBytes + 1) * (idField.size() + 2 * one.mimeType.size() + 80) +
                one.data->size() / 3 * 4;
    reply.reserve(size);
    for (const auto& one : found) {
        const std::string head =
            message("read", "DATA", idField + field("mime", platform::base64Encoded(one.mimeType))) + ";";
        std::span<const std::uint8_t> rest = *one.data;
        // The body runs at least once, so an empty representation still gets a DATA message. 10000
        // bytes go out as 4096, 4096 and 1808, each chunk encoded on its own under the same head.
        do {
            const auto chunk = rest.first(std::min(chunkBytes, rest.size()));
            rest = rest.subspan(chunk.size());
            reply += head;
            reply += platform::base64Encoded(chunk);
            reply += terminator;
        } while (!rest.empty());
    }
    reply += message("read", "DONE", idField);
    reply += terminator;
    return reply;
}

} // namespace cobaltine
