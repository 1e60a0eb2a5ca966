#include "engine/model/TinyAtom.h"

#include <utility>

namespace cobaltine {

namespace {

std::size_t textBytes(const std::any& value) {
    const auto* text = std::any_cast<std::string>(&value);
    return text ? text->size() : 0;
}

} // namespace

Locked<TinyAtom::State>& TinyAtom::state() {
    static auto& table = *new Locked<State>; // threads that parse may outlive the end of main
    return table;
}

std::optional<TinyAtom> TinyAtom::lookup(std::any value) {
    return state().withLock([&](State& table) { return table.intern(std::move(value)); });
}

void TinyAtom::release(std::uint16_t code) {
    state().withLock([&](State& table) { table.release({&code, 1}); });
}

std::any TinyAtom::target() const {
    if (code == 0) return {};
    return state().withLock([&](const State& table) { return table.target(code); });
}

std::optional<TinyAtom> TinyAtom::State::intern(std::any value) {
    const bool hasCode = !free_.empty() || map_.size() <= highestCode;
    const std::size_t bytes = textBytes_ + textBytes(value);
    if (!hasCode || bytes > mostTextBytes) return std::nullopt;
    textBytes_ = bytes;
    if (!free_.empty()) {
        const TinyAtom atom{free_.front()};
        free_.pop_front();
        map_[atom.code] = std::move(value);
        return atom;
    }
    map_.push_back(std::move(value));
    return TinyAtom{static_cast<std::uint16_t>(map_.size() - 1)};
}

void TinyAtom::State::release(std::span<const std::uint16_t> codes) {
    for (const std::uint16_t released : codes) {
        if (released >= map_.size() || !map_[released].has_value()) continue;
        textBytes_ -= textBytes(map_[released]);
        map_[released].reset();
        free_.push_back(released);
    }
}

std::any TinyAtom::State::target(std::uint16_t of) const {
    return of < map_.size() ? map_[of] : std::any();
}

} // namespace cobaltine
