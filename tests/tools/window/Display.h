#pragma once

#include <QProcess>
#include <QTemporaryDir>
#include <cstdint>
#include <xcb/xcb.h>

/// An X server of the test's own, with a keyboard that the test presses.
class Display {
  public:
    Display();
    ~Display();

    /// By its place: the code of Linux and 8.
    void press(std::uint8_t key) { fake(XCB_KEY_PRESS, key); }
    void release(std::uint8_t key) { fake(XCB_KEY_RELEASE, key); }
    void type(std::uint8_t key, std::uint8_t modifier = 0);

    void setLayout(const QStringList& arguments);
    void takeFocusAway();
    void giveFocus(xcb_window_t window);
    void resize(xcb_window_t window, std::uint32_t width, std::uint32_t height);
    /// The largest one that is open; 0 when there is none.
    xcb_window_t window();
    struct Size {
        int width = 0;
        int height = 0;
    };
    Size sizeOf(xcb_window_t window);

    /// For programs that are started here.
    QProcessEnvironment environment() const;

  private:
    void fake(std::uint8_t type, std::uint8_t key);

    QTemporaryDir home_;
    QProcess server_;
    QString name_;
    xcb_connection_t* connection_ = nullptr;
    xcb_window_t root_ = 0;
};
