#include "platform/canvas/Path.h"

namespace platform {

void Path::moveTo(Point end) {
    elements_.push_back({Step::move, {end}});
    current_ = end;
}

void Path::lineTo(Point end) {
    elements_.push_back({Step::line, {end}});
    current_ = end;
}

void Path::quadTo(Point control, Point end) {
    const auto towardsControl = [&](Point from) {
        return Point{from.x + (control.x - from.x) * 2 / 3, from.y + (control.y - from.y) * 2 / 3};
    };
    curveTo(towardsControl(current_), towardsControl(end), end);
}

void Path::curveTo(Point control1, Point control2, Point end) {
    elements_.push_back({Step::curve, {control1, control2, end}});
    current_ = end;
}

void Path::close() {
    elements_.push_back({Step::close});
}

void Path::addRect(const Rect& rect) {
    moveTo({rect.x, rect.y});
    lineTo({rect.maxX(), rect.y});
    lineTo({rect.maxX(), rect.maxY()});
    lineTo({rect.x, rect.maxY()});
    close();
}

void Path::addCircle(Point center, double radius) {
    const double reach = radius * 0.5522847498; // a quarter of a circle as a cubic curve
    const auto [x, y] = center;
    moveTo({x + radius, y});
    curveTo({x + radius, y + reach}, {x + reach, y + radius}, {x, y + radius});
    curveTo({x - reach, y + radius}, {x - radius, y + reach}, {x - radius, y});
    curveTo({x - radius, y - reach}, {x - reach, y - radius}, {x, y - radius});
    curveTo({x + reach, y - radius}, {x + radius, y - reach}, {x + radius, y});
    close();
}

} // namespace platform
