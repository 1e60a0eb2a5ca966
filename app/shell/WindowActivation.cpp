#include "app/shell/WindowActivation.h"

#include <QGuiApplication>
#include <QWidget>
#include <charconv>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <xcb/xcb.h>

namespace tidewell {

namespace {

template <typename Reply>
using Owned = std::unique_ptr<Reply, decltype(&std::free)>;

/// A short visit to the X server, apart from Qt's own connection.
///
/// Qt asks for the focus with the time of its last event. A window manager takes that for older than what the
/// person did since, and leaves the window behind.
class X11Visit {
  public:
    X11Visit() : server_(xcb_connect(nullptr, nullptr)) {
        if (xcb_connection_has_error(server_)) return;
        root_ = xcb_setup_roots_iterator(xcb_get_setup(server_)).data->root;
        own_ = xcb_generate_id(server_);
        const std::uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
        xcb_create_window(server_, XCB_COPY_FROM_PARENT, own_, root_, -1, -1, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK, &events);
    }
    ~X11Visit() {
        // Only its answer tells that the server has read what was asked. It drops the rest at the end.
        std::free(xcb_get_input_focus_reply(server_, xcb_get_input_focus(server_), nullptr));
        xcb_disconnect(server_);
    }
    X11Visit(const X11Visit&) = delete;
    X11Visit& operator=(const X11Visit&) = delete;

    void activate(xcb_window_t window, std::optional<std::uint32_t> time) {
        if (!root_) return;
        xcb_client_message_event_t event{};
        event.response_type = XCB_CLIENT_MESSAGE;
        event.format = 32;
        event.window = window;
        event.type = atom("_NET_ACTIVE_WINDOW");
        event.data.data32[0] = 1; // an application asks
        event.data.data32[1] = time ? *time : now();
        send(event, XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT);
    }

    /// The pointer stops showing that a program starts.
    void endStartup(const std::string& id) {
        if (!root_) return;
        std::string quoted;
        for (const char character : id) {
            if (character == '"' || character == '\\') quoted += '\\';
            quoted += character;
        }
        const std::string message = "remove: ID=\"" + quoted + "\"";
        xcb_client_message_event_t event{};
        event.response_type = XCB_CLIENT_MESSAGE;
        event.format = 8;
        event.window = own_;
        event.type = atom("_NET_STARTUP_INFO_BEGIN");
        constexpr std::size_t piece = sizeof event.data.data8;
        for (std::size_t i = 0; i <= message.size(); i += piece) { // a zero ends the text
            std::memset(event.data.data8, 0, piece);
            message.copy(reinterpret_cast<char*>(event.data.data8), piece, i);
            send(event, XCB_EVENT_MASK_PROPERTY_CHANGE);
            event.type = atom("_NET_STARTUP_INFO");
        }
    }

  private:
    xcb_atom_t atom(const char* name) {
        const auto cookie = xcb_intern_atom(server_, 0, static_cast<std::uint16_t>(std::strlen(name)), name);
        const Owned<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(server_, cookie, nullptr),
                                                   std::free);
        return reply ? reply->atom : XCB_ATOM_NONE;
    }

    /// The server tells its time with each event.
    std::uint32_t now() {
        xcb_change_property(server_, XCB_PROP_MODE_APPEND, own_, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8, 0, "");
        xcb_flush(server_);
        const Owned<xcb_generic_event_t> event(xcb_wait_for_event(server_), std::free);
        if (!event || (event->response_type & 0x7f) != XCB_PROPERTY_NOTIFY) return XCB_CURRENT_TIME;
        return reinterpret_cast<const xcb_property_notify_event_t&>(*event).time;
    }

    void send(const xcb_client_message_event_t& event, std::uint32_t mask) {
        xcb_send_event(server_, 0, root_, mask, reinterpret_cast<const char*>(&event));
        xcb_flush(server_);
    }

    xcb_connection_t* server_;
    xcb_window_t root_ = XCB_NONE;
    xcb_window_t own_ = XCB_NONE;
};

/// When the person started the program. It stands at the end of the id.
std::optional<std::uint32_t> timeIn(const std::string& startupId) {
    constexpr std::string_view mark = "_TIME";
    const std::size_t place = startupId.rfind(mark);
    if (place == std::string::npos) return std::nullopt;
    const char* const end = startupId.data() + startupId.size();
    std::uint32_t time = 0;
    const auto [last, error] = std::from_chars(startupId.data() + place + mark.size(), end, time);
    return error == std::errc() && last == end && time != 0 ? std::optional(time) : std::nullopt;
}

} // namespace

void bringToFront(QWidget& window, const LaunchToken& token) {
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    window.raise();
    if (QGuiApplication::platformName() == "xcb") {
        X11Visit visit;
        visit.activate(static_cast<xcb_window_t>(window.winId()), timeIn(token.startupId));
        if (!token.startupId.empty()) visit.endStartup(token.startupId);
    } else {
        // Launchers with a GLib before 2.76 know only the variable that X11 has for it.
        const std::string& activation = token.activation.empty() ? token.startupId : token.activation;
        if (!activation.empty()) qputenv("XDG_ACTIVATION_TOKEN", activation.c_str());
        window.activateWindow();
    }
}

} // namespace tidewell
