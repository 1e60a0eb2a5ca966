/*
 * Starts an Xvfb server for one test and acts on it over an xcb connection: it presses keys, moves
 * the focus, resizes windows and finds them. The constructor has to learn the display's number
 * before it can connect or set a layout, since environment() passes that name on to other
 * programs. Requests that expect no reply are flushed at once, as xcb would otherwise keep them in
 * its buffer.
 */
#include "tests/tools/window/Display.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <memory>
#include <xcb/xtest.h>

namespace {

// Replies of xcb are allocated with malloc and belong to the caller, so they are released with
// free.
template <typename Reply>
std::unique_ptr<Reply, decltype(&std::free)> owned(Reply* reply) {
    return {reply, &std::free};
}

} // namespace

Display::Display() {
    // With -displayfd 1 the server picks a free display number itself and writes it to its
    // standard output when it is ready.
    server_.start("Xvfb",
                  {"-displayfd", "1", "-screen", "0", "1600x1200x24", "-noreset", "-nolisten", "tcp"});
    // Waits for the whole line. The loop also ends when nothing arrives for 20 seconds or the
    // server has quit.
    while (!server_.canReadLine() && server_.waitForReadyRead(20'000)) {
    }
    name_ = ":" + QString::fromLatin1(server_.readLine().trimmed());
    connection_ = xcb_connect(name_.toLatin1(), nullptr);
    EXPECT_EQ(xcb_connection_has_error(connection_), 0) << "no X server";
    root_ = xcb_setup_roots_iterator(xcb_get_setup(connection_)).data->root;
    setLayout({"us"});
}

Display::~Display() {
    // Disconnects while the server still runs, then waits for its end.
    xcb_disconnect(connection_);
    server_.terminate();
    server_.waitForFinished();
}

QProcessEnvironment Display::environment() const {
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("DISPLAY", name_);
    // A temporary home keeps the user's own settings and runtime files out of the test.
    environment.insert("HOME", home_.path());
    environment.insert("XDG_RUNTIME_DIR", home_.path());
    environment.insert("QT_QPA_PLATFORM", "xcb");
    // Otherwise the input method of the user's session could take the keys.
    environment.remove("QT_IM_MODULE");
    return environment;
}

void Display::fake(std::uint8_t type, std::uint8_t key) {
    xcb_test_fake_input(connection_, type, key, XCB_CURRENT_TIME, root_, 0, 0, 0);
    xcb_flush(connection_);
}

void Display::type(std::uint8_t key, std::uint8_t modifier) {
    // The modifier goes down first and up last, so that it is held during the key; 0 stands for
    // none.
    if (modifier != 0) press(modifier);
    press(key);
    release(key);
    if (modifier != 0) release(modifier);
}

void Display::setLayout(const QStringList& arguments) {
    QProcess program;
    program.setProcessEnvironment(environment());
    program.start("setxkbmap", arguments);
    program.waitForFinished();
    EXPECT_EQ(program.exitCode(), 0);
}

void Display::takeFocusAway() {
    xcb_set_input_focus(connection_, XCB_INPUT_FOCUS_NONE, XCB_NONE, XCB_CURRENT_TIME);
    xcb_flush(connection_);
}

void Display::giveFocus(xcb_window_t window) {
    xcb_set_input_focus(connection_, XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
    xcb_flush(connection_);
}

void Display::resize(xcb_window_t window, std::uint32_t width, std::uint32_t height) {
    const std::uint32_t values[] = {width, height};
    // The values have to be in the order of the mask's bits, width before height.
    xcb_configure_window(connection_, window, XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, values);
    xcb_flush(connection_);
}

Display::Size Display::sizeOf(xcb_window_t window) {
    const auto place =
        owned(xcb_get_geometry_reply(connection_, xcb_get_geometry(connection_, window), nullptr));
    // A window that has closed in the meantime gives no reply and counts as 0 by 0.
    return place ? Size{place->width, place->height} : Size{};
}

xcb_window_t Display::window() {
    const auto tree = owned(xcb_query_tree_reply(connection_, xcb_query_tree(connection_, root_), nullptr));
    xcb_window_t largest = 0;
    for (int i = 0; i < xcb_query_tree_children_length(tree.get()); ++i) {
        const xcb_window_t child = xcb_query_tree_children(tree.get())[i];
        // Compares widths alone and passes over windows of 100 pixels or less: of 90, 640 and 300
        // the one with 640 wins.
        if (sizeOf(child).width > std::max(100, largest ? sizeOf(largest).width : 0)) largest = child;
    }
    return largest;
}
