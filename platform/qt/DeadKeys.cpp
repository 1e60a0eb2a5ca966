#include "platform/qt/DeadKeys.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <link.h>
#include <string_view>
#include <xkbcommon/xkbcommon-compose.h>

namespace platform {

namespace {

const char* localeName() {
    for (const char* variable : {"LC_ALL", "LC_CTYPE", "LANG"}) {
        const char* value = std::getenv(variable);
        if (value && *value) return value;
    }
    return "C";
}

xkb_compose_table* loadTable() {
    xkb_context* context = xkb_context_new(XKB_CONTEXT_NO_FLAGS);
    xkb_compose_table* table =
        xkb_compose_table_new_from_locale(context, localeName(), XKB_COMPOSE_COMPILE_NO_FLAGS);
    // The plain locale has no table, and yet the user has dead keys.
    if (!table)
        table = xkb_compose_table_new_from_locale(context, "en_US.UTF-8", XKB_COMPOSE_COMPILE_NO_FLAGS);
    xkb_context_unref(context);
    return table;
}

/// Qt tells nobody what it has found, but it loads this library only to use it.
bool qtComposes() {
    const auto isIt = [](dl_phdr_info* library, std::size_t, void*) -> int {
        return std::string_view(library->dlpi_name).ends_with("/libcomposeplatforminputcontextplugin.so");
    };
    return dl_iterate_phdr(isIt, nullptr) != 0;
}

} // namespace

bool hasInputMethod() {
    const char* name = std::getenv("QT_IM_MODULE");
    return name && *name && name != std::string_view("compose") && !qtComposes();
}

DeadKeys::DeadKeys() = default;

DeadKeys::~DeadKeys() {
    xkb_compose_state_unref(state_);
    xkb_compose_table_unref(table_);
}

DeadKeys::Answer DeadKeys::press(std::uint32_t symbol) {
    const bool mayBegin =
        (symbol >= XKB_KEY_dead_grave && symbol <= XKB_KEY_dead_greek) || symbol == XKB_KEY_Multi_key;
    if (!state_ && mayBegin) { // most people have none, and the table takes its time
        table_ = loadTable();
        state_ = table_ ? xkb_compose_state_new(table_, XKB_COMPOSE_STATE_NO_FLAGS) : nullptr;
    }
    if (!state_ || xkb_compose_state_feed(state_, symbol) == XKB_COMPOSE_FEED_IGNORED) return Answer::none;
    switch (xkb_compose_state_get_status(state_)) {
    case XKB_COMPOSE_COMPOSING: return Answer::waiting;
    case XKB_COMPOSE_COMPOSED: return Answer::text;
    default: return Answer::none;
    }
}

std::string DeadKeys::text() const {
    std::array<char, 256> text{};
    const int length = xkb_compose_state_get_utf8(state_, text.data(), text.size());
    return {text.data(), std::min(static_cast<std::size_t>(std::max(length, 0)), text.size() - 1)};
}

void DeadKeys::reset() {
    if (state_) xkb_compose_state_reset(state_);
}

} // namespace platform
