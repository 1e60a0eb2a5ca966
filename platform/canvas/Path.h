#pragma once

#include "platform/Geometry.h"

#include <array>
#include <vector>

namespace platform {

/// An outline of straight lines and curves, in points. Each figure starts with a move.
class Path {
  public:
    enum class Step { move, line, curve, close };

    /// `points` holds the end of a move or line, and the two control points and the end of a curve.
    struct Element {
        Step step;
        std::array<Point, 3> points{};

        bool operator==(const Element&) const = default;
    };

    void moveTo(Point end);
    void lineTo(Point end);
    void quadTo(Point control, Point end);
    void curveTo(Point control1, Point control2, Point end);
    void close();

    void addRect(const Rect& rect);
    void addCircle(Point center, double radius);

    const std::vector<Element>& elements() const { return elements_; }

  private:
    std::vector<Element> elements_;
    Point current_;
};

} // namespace platform
