#include "engine/terminal/Hyperlinks.h"

#include "engine/reports/OscServices.h"
#include "engine/reports/Payload.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <functional>

namespace cobaltine {

namespace {

using Codes = Hyperlinks::Codes;

/// The table of codes holds up to 65,534 payloads.
constexpr std::size_t maximumPayloadBytes = 16 << 10;
constexpr std::size_t knownLinks = 1024;
constexpr std::int64_t linksBetweenCollections = 256; ///< at least, in a full table
constexpr std::int64_t linesPerLinkBetween = 8;       ///< that are searched

/// The place of a link among the known ones; another link may stand there.
Hyperlinks::Known& knownLink(Hyperlinks& links, std::string_view payload) {
    links.known.resize(knownLinks);
    return links.known[std::hash<std::string_view>()(payload) % knownLinks];
}

Codes codesInUse(Terminal& terminal) {
    Codes used;
    const auto& active = terminal.hyperlinks.active;
    if (const TinyAtom* atom = active ? std::get_if<TinyAtom>(&*active) : nullptr) used.set(atom->code);
    for (Buffer* buffer : {&terminal.normalBuffer(), &terminal.altBuffer()})
        for (std::int64_t row = 0; row < buffer->lines().count(); ++row)
            for (const PackedCell cell : buffer->lines()[row].cells()) used.set(cell.payload());
    return used;
}

void releaseUnused(Hyperlinks& links, const Codes& used) {
    const Codes unused = links.held & ~used;
    std::vector<std::uint16_t> codes;
    for (std::size_t code = unused._Find_first(); code < unused.size(); code = unused._Find_next(code))
        codes.push_back(static_cast<std::uint16_t>(code));
    if (codes.empty()) return;
    links.held &= used;
    for (Hyperlinks::Known& known : links.known)
        if (unused[known.code]) known = {};
    TinyAtom::state().withLock([&](TinyAtom::State& table) { table.release(codes); });
}

void collectUnused(Terminal& terminal) {
    Hyperlinks& links = terminal.hyperlinks;
    releaseUnused(links, codesInUse(terminal));
    links.collectAtCount = std::max(Hyperlinks::leastCountToCollect, 2 * links.held.count());
}

/// A full table is not searched for unused codes with every link: the more lines there are, the more links
/// come before the next search, perhaps in vain.
std::optional<TinyAtom> makeCode(Terminal& terminal, const std::string& payload) {
    Hyperlinks& links = terminal.hyperlinks;
    if (links.held.count() >= links.collectAtCount) collectUnused(terminal);
    if (links.linksUntilCollectRetry > 0) --links.linksUntilCollectRetry;
    if (const auto atom = makePayload(terminal, payload)) return atom;
    if (links.linksUntilCollectRetry > 0) return std::nullopt;
    collectUnused(terminal);
    links.linksUntilCollectRetry =
        std::max(linksBetweenCollections, terminal.normalBuffer().lines().count() / linesPerLinkBetween);
    return makePayload(terminal, payload);
}

Hyperlinks::Active resolved(Terminal& terminal, const std::string& payload) {
    Hyperlinks::Known& known = knownLink(terminal.hyperlinks, payload);
    if (known.code != 0 && known.payload == payload) return TinyAtom{known.code};
    const auto atom = makeCode(terminal, payload);
    if (!atom) return Hyperlinks::Unavailable();
    known = {.payload = payload, .code = atom->code};
    return *atom;
}

} // namespace

void oscHyperlink(Terminal& terminal, Bytes payload) {
    terminal.hyperlinks.active.reset();
    if (!terminal.options().enableOsc8Hyperlinks || payload.size() > maximumPayloadBytes) return;
    std::optional<std::string_view> address = textOf(payload);
    takeField(address, ';'); // the parameters, which are kept with the address
    if (address && !address->empty())
        terminal.hyperlinks.active = std::string(utf8TextOf(payload).value_or(""));
}

std::uint16_t resolveActiveHyperlinkPayloadCode(Terminal& terminal) {
    auto& active = terminal.hyperlinks.active;
    if (!active) return 0;
    if (const std::string* payload = std::get_if<std::string>(&*active))
        active = resolved(terminal, *payload);
    const TinyAtom* atom = std::get_if<TinyAtom>(&*active);
    return atom ? atom->code : 0;
}

std::optional<TinyAtom> makePayload(Terminal& terminal, std::any value) {
    const auto atom = TinyAtom::lookup(std::move(value));
    if (atom) terminal.hyperlinks.held.set(atom->code);
    return atom;
}

void releaseHyperlinks(Terminal& terminal) {
    releaseUnused(terminal.hyperlinks, {});
}

} // namespace cobaltine
