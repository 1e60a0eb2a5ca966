#include "platform/qt/Keymap.h"

#include <QGuiApplication>
#include <algorithm>
#include <array>
#include <xkbcommon/xkbcommon-x11.h>
#include <xkbcommon/xkbcommon.h>

// The header has a field called "explicit".
#define explicit explicit_
#include <xcb/xkb.h>
#undef explicit

namespace platform {

namespace {

// The modifiers of an X event. The bits are fixed but for the last one, which every current keymap has there.
constexpr std::uint32_t shift = 1 << 0;
constexpr std::uint32_t altGr = 1 << 7;

constexpr int groupBit = 13;
constexpr std::uint32_t groupMask = 3;

xcb_connection_t* connection() {
    const auto* application = qobject_cast<QGuiApplication*>(QCoreApplication::instance());
    const auto* x11 =
        application ? application->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return x11 ? x11->connection() : nullptr;
}

/// Without this, a held key sends releases too, and some of them look like true ones.
void asksForDetectableRepeat(xcb_connection_t* server) {
    constexpr std::uint32_t flag = XCB_XKB_PER_CLIENT_FLAG_DETECTABLE_AUTO_REPEAT;
    const auto cookie = xcb_xkb_per_client_flags(server, XCB_XKB_ID_USE_CORE_KBD, flag, flag, 0, 0, 0);
    xcb_discard_reply(server, cookie.sequence);
}

} // namespace

Keymap& Keymap::shared() {
    static Keymap& keymap = *new Keymap; // ends with the program, after Qt
    return keymap;
}

Keymap::Keymap() {
    xcb_connection_t* server = connection();
    const auto* extension = server ? xcb_get_extension_data(server, &xcb_xkb_id) : nullptr;
    if (!extension || !extension->present) return;
    firstEvent_ = extension->first_event;
    context_ = xkb_context_new(XKB_CONTEXT_NO_FLAGS);
    asksForDetectableRepeat(server);
    qGuiApp->installNativeEventFilter(this);
}

void Keymap::load() {
    isCurrent_ = true;
    xkb_state_unref(state_);
    xkb_keymap_unref(keymap_);
    xcb_connection_t* server = connection();
    keymap_ = xkb_x11_keymap_new_from_device(context_, server, xkb_x11_get_core_keyboard_device_id(server),
                                             XKB_KEYMAP_COMPILE_NO_FLAGS);
    state_ = keymap_ ? xkb_state_new(keymap_) : nullptr;
}

std::optional<Keymap::Texts> Keymap::texts(std::uint32_t scanCode, std::uint32_t nativeModifiers) {
    if (!firstEvent_ || scanCode == 0) return std::nullopt;
    if (!isCurrent_) load();
    if (!state_) return std::nullopt;
    const std::uint32_t group = nativeModifiers >> groupBit & groupMask;
    return Texts{.plain = text(scanCode, 0, group),
                 .shifted = text(scanCode, shift, group),
                 .typed = text(scanCode, nativeModifiers & (shift | altGr), group)};
}

std::string Keymap::text(std::uint32_t scanCode, std::uint32_t modifiers, std::uint32_t group) {
    xkb_state_update_mask(state_, modifiers, 0, 0, 0, 0, group);
    std::array<char, 64> text{};
    const int length = xkb_state_key_get_utf8(state_, scanCode, text.data(), text.size());
    return {text.data(), std::min(static_cast<std::size_t>(std::max(length, 0)), text.size() - 1)};
}

/// Qt tells nobody of a new keyboard or layout.
bool Keymap::nativeEventFilter(const QByteArray& type, void* message, qintptr*) {
    if (type != "xcb_generic_event_t") return false;
    const auto* event = static_cast<const xcb_generic_event_t*>(message);
    if ((event->response_type & 0x7F) != *firstEvent_) return false;
    const std::uint8_t kind = event->pad0; // the extension's own number of the event
    if (kind == XCB_XKB_NEW_KEYBOARD_NOTIFY || kind == XCB_XKB_MAP_NOTIFY) isCurrent_ = false;
    return false;
}

} // namespace platform
