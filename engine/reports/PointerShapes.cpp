/*
 * Lets programs choose the mouse pointer's shape. Each of the two screen buffers has its own stack
 * of shapes, and a request pushes to, pops from or replaces the top of the current one, or asks a
 * question that changes nothing. Names become shapes only if the delegate supports them. The
 * delegate is told when the current buffer's effective shape has changed.
 */
#include "engine/reports/OscServices.h"
#include "engine/reports/Payload.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>

namespace cobaltine {

namespace {

using Shape = MousePointerShape;

constexpr std::size_t maximumPayloadBytes = 4096;
constexpr std::size_t maximumDepth = 16;

/// Names of the X11 cursor font, and of drag and drop.
constexpr std::pair<std::string_view, Shape> aliases[] = {
    {"left_ptr", Shape::defaultShape},
    {"question_arrow", Shape::help},
    {"hand", Shape::pointer},
    {"left_ptr_watch", Shape::progress},
    {"watch", Shape::wait},
    {"cross", Shape::crosshair},
    {"xterm", Shape::text},
    {"dnd-link", Shape::alias},
    {"dnd-copy", Shape::copy},
    {"dnd-move", Shape::move},
    {"dnd-no-drop", Shape::noDrop},
    {"hand1", Shape::grab},
    {"right_side", Shape::eResize},
    {"top_side", Shape::nResize},
    {"top_right_corner", Shape::neResize},
    {"top_left_corner", Shape::nwResize},
    {"bottom_side", Shape::sResize},
    {"bottom_right_corner", Shape::seResize},
    {"bottom_left_corner", Shape::swResize},
    {"left_side", Shape::wResize},
    {"fleur", Shape::allScroll},
    {"crossed_circle", Shape::notAllowed},
};

bool isSupported(Terminal& terminal, Shape shape) {
    // Without a delegate no shape is supported, so names count as unknown and questions about them
    // are answered "0".
    return terminal.delegate() && terminal.delegate()->supportsMousePointerShape(terminal, shape);
}

std::optional<Shape> supportedShape(Terminal& terminal, std::string_view name) {
    const auto shape = mousePointerShape(name);
    return shape && isSupported(terminal, *shape) ? shape : std::nullopt;
}

/// Every name takes a place, so that as many pops lead back.
void push(Terminal& terminal, std::string_view names) {
    auto& shapes = terminal.buffer().mousePointerShapes;
    std::optional<std::string_view> rest = names;
    while (rest) {
        const auto shape = supportedShape(terminal, takeField(rest, ','));
        // At 16 entries the oldest makes room, so the newest names always fit, but pops can no
        // longer lead back to the dropped one.
        if (shapes.size() == maximumDepth) shapes.erase(shapes.begin());
        // An unsupported name is stored as an empty entry.
        shapes.push_back(shape);
    }
}

void replaceLast(Terminal& terminal, std::string_view name) {
    auto& shapes = terminal.buffer().mousePointerShapes;
    const auto shape = supportedShape(terminal, name);
    // An unknown name leaves the stack alone, whereas an empty one goes on and clears the top
    // entry.
    if (!shape && !name.empty()) return;
    if (!shapes.empty()) {
        shapes.back() = shape;
    } else if (shape) {
        // An empty name on an empty stack adds nothing, since there is no shape to take back.
        shapes.push_back(shape);
    }
}

std::string_view answer(Terminal& terminal, std::string_view name) {
    if (name == "__current__") {
        const auto shape = terminal.buffer().pointerShape();
        // Qualified because the parameter hides the function of the same name.
        return shape ? cobaltine::name(*shape) : "0";
    }
    if (name == "__default__") return isSupported(terminal, Shape::text) ? "text" : "0";
    if (name == "__grabbed__") return isSupported(terminal, Shape::defaultShape) ? "default" : "0";
    return supportedShape(terminal, name) ? "1" : "0";
}

// Gives one answer per name in the order asked, so "text,nonsense" gets "1,0" where text is
// supported. An empty list still holds one empty name.
void answerAll(Terminal& terminal, std::string_view names, std::uint8_t terminator) {
    std::string answers;
    std::optional<std::string_view> rest = names;
    while (rest) answers.append(answers.empty() ? "" : ",").append(answer(terminal, takeField(rest, ',')));
    terminal.sendResponse("\033]22;" + answers + std::string(endLike(terminator)));
}

} // namespace

std::optional<MousePointerShape> mousePointerShape(std::string_view name) {
    const auto* known = std::ranges::find(mousePointerShapeNames, name);
    // The position in the list becomes the enum value, so mousePointerShapeNames must keep the
    // order of MousePointerShape. Aliases are tried only after it.
    if (known != mousePointerShapeNames.end())
        return static_cast<Shape>(known - mousePointerShapeNames.begin());
    const auto* alias = std::ranges::find(aliases, name, &std::pair<std::string_view, Shape>::first);
    return alias == std::end(aliases) ? std::nullopt : std::optional(alias->second);
}

void oscMousePointerShape(Terminal& terminal, Bytes payload, std::uint8_t terminator) {
    if (payload.size() > maximumPayloadBytes) return;
    std::string_view names = textOf(payload);
    // '\0' stands for a request without a sign, which then acts like '='.
    const char command = !names.empty() && std::string_view("<=>?").contains(names[0]) ? names[0] : '\0';
    if (command != '\0') names.remove_prefix(1);
    if (command == '?') return answerAll(terminal, names, terminator);

    auto& shapes = terminal.buffer().mousePointerShapes;
    // Taken before the stack changes, so that pushing the shape already shown doesn't bother the
    // delegate.
    const auto former = terminal.buffer().pointerShape();
    if (command == '>') {
        push(terminal, names);
    } else if (command != '<') {
        replaceLast(terminal, names);
    } else if (!shapes.empty()) {
        shapes.pop_back();
    }
    if (terminal.buffer().pointerShape() != former && terminal.delegate())
        terminal.delegate()->mousePointerShapeChanged(terminal);
}

void resetMousePointerShapes(Terminal& terminal) {
    // Must be read before the stacks are emptied. Only the current buffer matters to the delegate,
    // though both are cleared.
    const bool hadShape = terminal.buffer().pointerShape().has_value();
    terminal.normalBuffer().mousePointerShapes.clear();
    terminal.altBuffer().mousePointerShapes.clear();
    if (hadShape && terminal.delegate()) terminal.delegate()->mousePointerShapeChanged(terminal);
}

} // namespace cobaltine
