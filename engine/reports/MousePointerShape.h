#pragma once

#include <array>
#include <optional>
#include <string_view>

namespace cobaltine {

/// The pointer shapes that a program may ask for.
enum class MousePointerShape {
    defaultShape,
    contextMenu,
    help,
    pointer,
    progress,
    wait,
    cell,
    crosshair,
    text,
    verticalText,
    alias,
    copy,
    move,
    noDrop,
    notAllowed,
    grab,
    grabbing,
    allScroll,
    colResize,
    rowResize,
    nResize,
    eResize,
    sResize,
    wResize,
    neResize,
    nwResize,
    seResize,
    swResize,
    ewResize,
    nsResize,
    neswResize,
    nwseResize,
    zoomIn,
    zoomOut,
    hidden,
};

/// The CSS names of the cursors, in the order of the shapes.
inline constexpr std::array<std::string_view, 35> mousePointerShapeNames{
    "default",     "context-menu", "help",          "pointer",     "progress",   "wait",       "cell",
    "crosshair",   "text",         "vertical-text", "alias",       "copy",       "move",       "no-drop",
    "not-allowed", "grab",         "grabbing",      "all-scroll",  "col-resize", "row-resize", "n-resize",
    "e-resize",    "s-resize",     "w-resize",      "ne-resize",   "nw-resize",  "se-resize",  "sw-resize",
    "ew-resize",   "ns-resize",    "nesw-resize",   "nwse-resize", "zoom-in",    "zoom-out",   "none",
};

constexpr std::string_view name(MousePointerShape shape) {
    return mousePointerShapeNames[static_cast<std::size_t>(shape)];
}

/// By its name, or by one that X11 has for it.
std::optional<MousePointerShape> mousePointerShape(std::string_view name);

} // namespace cobaltine
