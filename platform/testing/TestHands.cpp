#include "platform/testing/TestHands.h"

#include "platform/Check.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <unistd.h>
#include <xcb/xtest.h>

namespace platform {

namespace {

constexpr std::string_view displayVariable = "DISPLAY=";

xcb_connection_t* connect(const TestDisplay& display) {
    for (const std::string& entry : display.environment())
        if (entry.starts_with(displayVariable))
            return xcb_connect(entry.c_str() + displayVariable.size(), nullptr);
    CHECK(false);
}

template <typename Reply>
std::unique_ptr<Reply, decltype(&std::free)> owned(Reply* reply) {
    return {reply, &std::free};
}

} // namespace

TestHands::TestHands(const TestDisplay& display) : display_(display), connection_(connect(display)) {
    CHECK(xcb_connection_has_error(connection_) == 0);
    root_ = xcb_setup_roots_iterator(xcb_get_setup(connection_)).data->root;
}

TestHands::~TestHands() {
    xcb_disconnect(connection_);
}

void TestHands::fake(std::uint8_t type, std::uint8_t key) {
    xcb_test_fake_input(connection_, type, key, XCB_CURRENT_TIME, root_, 0, 0, 0);
    xcb_flush(connection_);
}

bool TestHands::isFocusTaken() {
    const auto reply =
        owned(xcb_get_input_focus_reply(connection_, xcb_get_input_focus(connection_), nullptr));
    return reply && reply->focus != XCB_NONE && reply->focus != XCB_INPUT_FOCUS_POINTER_ROOT;
}

void TestHands::type(std::uint8_t key, std::uint8_t modifier) {
    // A new window asks for the focus only after it is shown, when its program may be running already.
    for (int patience = 2000; patience > 0 && !isFocusTaken(); --patience) usleep(10'000);
    if (modifier != 0) press(modifier);
    press(key);
    release(key);
    if (modifier != 0) release(modifier);
}

void TestHands::setLayout(std::vector<std::string> arguments) const {
    const auto result = HelperProgram::run(
        {"/usr/bin/setxkbmap", std::move(arguments), display_.environment()}, std::chrono::seconds(30));
    CHECK(result.status == 0);
}

void TestHands::giveFocus(xcb_window_t window) {
    xcb_set_input_focus(connection_, XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
    xcb_flush(connection_);
}

void TestHands::close(xcb_window_t window) {
    const auto atom = [&](std::string_view name) {
        const auto reply = owned(xcb_intern_atom_reply(
            connection_,
            xcb_intern_atom(connection_, 0, static_cast<std::uint16_t>(name.size()), name.data()), nullptr));
        return reply ? reply->atom : XCB_NONE;
    };
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = window;
    event.type = atom("WM_PROTOCOLS");
    event.data.data32[0] = atom("WM_DELETE_WINDOW");
    xcb_send_event(connection_, 0, window, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char*>(&event));
    xcb_flush(connection_);
}

void TestHands::resize(xcb_window_t window, Size size) {
    const std::uint32_t values[] = {static_cast<std::uint32_t>(size.width),
                                    static_cast<std::uint32_t>(size.height)};
    xcb_configure_window(connection_, window, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, values);
    xcb_flush(connection_);
}

TestHands::Size TestHands::sizeOf(xcb_window_t window) {
    const auto place =
        owned(xcb_get_geometry_reply(connection_, xcb_get_geometry(connection_, window), nullptr));
    return place ? Size{place->width, place->height} : Size{};
}

xcb_window_t TestHands::window() {
    const auto tree = owned(xcb_query_tree_reply(connection_, xcb_query_tree(connection_, root_), nullptr));
    xcb_window_t largest = 0;
    int width = 100; // the toolkit has small ones of its own
    for (int i = 0; i < xcb_query_tree_children_length(tree.get()); ++i) {
        const xcb_window_t child = xcb_query_tree_children(tree.get())[i];
        if (sizeOf(child).width <= width) continue;
        largest = child;
        width = sizeOf(child).width;
    }
    return largest;
}

std::uint32_t TestHands::pixel(std::int16_t x, std::int16_t y) {
    constexpr std::uint32_t allPlanes = ~0U;
    const auto image = owned(xcb_get_image_reply(
        connection_, xcb_get_image(connection_, XCB_IMAGE_FORMAT_Z_PIXMAP, root_, x, y, 1, 1, allPlanes),
        nullptr));
    std::uint32_t color = 0;
    if (image) std::memcpy(&color, xcb_get_image_data(image.get()), sizeof(color));
    return color & 0xFFFFFF;
}

} // namespace platform
