#pragma once

#include "platform/testing/TestDisplay.h"

#include <cstdint>
#include <xcb/xcb.h>

namespace platform {

/// Holds keys down, changes their layout, and moves and looks at the windows of a test's display.
class TestHands {
  public:
    explicit TestHands(const TestDisplay& display);
    ~TestHands();
    TestHands(const TestHands&) = delete;
    TestHands& operator=(const TestHands&) = delete;

    /// By its place: the code of Linux and 8.
    void press(std::uint8_t key) { fake(XCB_KEY_PRESS, key); }
    void release(std::uint8_t key) { fake(XCB_KEY_RELEASE, key); }
    /// Once a window has the keyboard.
    void type(std::uint8_t key, std::uint8_t modifier = 0);
    /// With the arguments of `setxkbmap`.
    void setLayout(std::vector<std::string> arguments) const;

    /// The largest window; 0 when none is open.
    xcb_window_t window();
    struct Size {
        int width = 0;
        int height = 0;
    };
    Size sizeOf(xcb_window_t window);
    void resize(xcb_window_t window, Size size);
    void takeFocusAway() { giveFocus(XCB_NONE); }
    void giveFocus(xcb_window_t window);
    /// As the button in the window's frame does.
    void close(xcb_window_t window);

    /// 0xRRGGBB, on the screen.
    std::uint32_t pixel(std::int16_t x, std::int16_t y);

  private:
    void fake(std::uint8_t type, std::uint8_t key);
    bool isFocusTaken();

    const TestDisplay& display_;
    xcb_connection_t* connection_;
    xcb_window_t root_;
};

} // namespace platform
