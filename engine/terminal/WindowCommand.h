#pragma once

#include <cstdint>
#include <variant>

namespace cobaltine {

/// What a program wants of the window it runs in. The terminal hands it to the host, which may refuse.
namespace window {

struct MoveTo {
    std::int64_t x = 0;
    std::int64_t y = 0;
    bool operator==(const MoveTo&) const = default;
};

/// In pixels.
struct ResizeWindowTo {
    std::int64_t width = 0;
    std::int64_t height = 0;
    bool operator==(const ResizeWindowTo&) const = default;
};

struct ResizeTo {
    std::int64_t cols = 0;
    std::int64_t rows = 0;
    bool operator==(const ResizeTo&) const = default;
};

/// The grid alone, whatever the window does.
struct ResizeTerminal {
    std::int64_t cols = 0;
    std::int64_t rows = 0;
    bool operator==(const ResizeTerminal&) const = default;
};

struct ResizeToLines {
    std::int64_t lines = 0;
    bool operator==(const ResizeToLines&) const = default;
};

enum class Action {
    deiconifyWindow,
    iconifyWindow,
    bringToFront,
    sendToBack,
    refreshWindow,
    restoreMaximizedWindow,
    maximizeWindow,
    maximizeWindowVertically,
    maximizeWindowHorizontally,
    undoFullScreen,
    switchToFullScreen,
    toggleFullScreen,
    // Questions; the host's bytes are the answer.
    reportTerminalState,
    reportTerminalPosition,
    reportTextAreaPosition,
    reportTextAreaPixelDimension,
    reportTerminalWindowPixelDimension,
    reportSizeOfScreenInPixels,
    reportCellSizeInPixels,
    reportTextAreaCharacters,
    reportScreenSizeCharacters,
    reportIconLabel,
    reportWindowTitle,
};

} // namespace window

using WindowManipulationCommand = std::variant<window::MoveTo, window::ResizeWindowTo, window::ResizeTo,
                                               window::ResizeTerminal, window::ResizeToLines, window::Action>;

} // namespace cobaltine
