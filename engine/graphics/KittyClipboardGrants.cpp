/*
 * Keeps random words for a short time, each tied to a clipboard snapshot, and hands the snapshot
 * out once for the right word and location. Both remember and consume drop expired entries first,
 * by the time their caller passes in, so no timer is needed. Entries stay in order of arrival,
 * which lets a full list drop its first as the oldest.
 */
#include "engine/graphics/KittyClipboardGrants.h"

#include "platform/Crypto.h"

#include <array>
#include <cmath>

namespace cobaltine {
namespace {

constexpr double longestLife = 30; // seconds

platform::Duration lifetime(const std::optional<double>& wanted) {
    // No wish or NaN gives the full 30 seconds, -5 gives 0 and 100 is cut to 30. NaN is caught
    // first because clamp would pass it through.
    const double seconds =
        wanted && !std::isnan(*wanted) ? std::clamp(*wanted, 0.0, longestLife) : longestLife;
    return std::chrono::duration_cast<platform::Duration>(std::chrono::duration<double>(seconds));
}

/// Looks at every byte, wherever the first difference is.
bool isSame(std::string_view one, std::string_view other) {
    if (one.size() != other.size()) return false;
    unsigned difference = 0;
    for (std::size_t i = 0; i < one.size(); ++i) difference |= static_cast<unsigned char>(one[i] ^ other[i]);
    return difference == 0;
}

} // namespace

void KittyClipboardPasteTokens::removeExpired(platform::Instant now) {
    std::erase_if(tokens_, [&](const Token& token) { return token.deadline <= now; });
}

void KittyClipboardPasteTokens::remember(std::string token, TerminalClipboardSnapshot snapshot,
                                         platform::Instant now) {
    removeExpired(now);
    if (tokens_.size() >= most) tokens_.erase(tokens_.begin());
    const platform::Instant deadline = now + lifetime(snapshot.expiresAfter);
    tokens_.push_back({.text = std::move(token), .snapshot = std::move(snapshot), .deadline = deadline});
}

std::optional<TerminalClipboardSnapshot> KittyClipboardPasteTokens::consume(std::string_view token,
                                                                            KittyClipboardLocation location,
                                                                            platform::Instant now) {
    removeExpired(now);
    auto found = tokens_.end();
    for (auto one = tokens_.begin(); one != tokens_.end(); ++one) {
        // isSame stands first so that the text is compared even where the location differs, and
        // the loop runs on after a match.
        const bool fits = isSame(one->text, token) && one->snapshot.location == location;
        if (fits && found == tokens_.end()) found = one;
    }
    if (found == tokens_.end()) return std::nullopt;
    TerminalClipboardSnapshot snapshot = std::move(found->snapshot);
    tokens_.erase(found);
    return snapshot;
}

void KittyClipboardPasteTokens::remove(KittyClipboardLocation location) {
    std::erase_if(tokens_, [&](const Token& token) { return token.snapshot.location == location; });
}

std::optional<std::string> KittyClipboardPasteTokens::makeToken() {
    // Without characters that people take for one another.
    constexpr std::string_view alphabet = "23456789abcdefghijkmnopqrstuvwxyzABCDEFGHJKLMNPQRSTUVWXYZ";
    constexpr std::size_t length = 22;
    // With 57 characters this is 228. Without dropping the bytes from 228 up, the first 28
    // characters would come up more often than the rest.
    constexpr std::size_t evenlySpread = 256 / alphabet.size() * alphabet.size();
    std::string token;
    std::array<std::uint8_t, 32> bytes;
    while (token.size() < length) {
        if (!platform::fillRandom(bytes)) return std::nullopt;
        for (const std::uint8_t byte : bytes)
            if (byte < evenlySpread && token.size() < length) token += alphabet[byte % alphabet.size()];
    }
    return token;
}

} // namespace cobaltine
