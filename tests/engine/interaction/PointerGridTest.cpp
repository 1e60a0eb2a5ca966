#include "engine/interaction/PointerGrid.h"

#include <cmath>
#include <gtest/gtest.h>

namespace cobaltine {
namespace {

/// The places come in points, which are no whole numbers of pixels.
TEST(PointerGrid, EveryPixelHitsItsOwnCellAtEveryScale) {
    for (const double scale : {1.0, 1.25, 1.5, 1.75, 2.0, 2.6}) {
        for (const double corner : {0.0, 13.0, 14.0, 15.0}) {
            const PointerGrid grid{.cell = {.width = 11, .height = 23}, .scale = scale};
            const auto painted = static_cast<std::int64_t>(std::round(corner * scale));
            for (std::int64_t pixel = 0; pixel < 2000; ++pixel) {
                const double at = static_cast<double>(painted + pixel) / scale;
                const PointerPlace place = grid.place({.x = at, .y = at}, {.x = corner, .y = corner});
                ASSERT_EQ(place.pixel, (Position{pixel, pixel})) << scale << " " << corner;
                ASSERT_EQ(place.cell, (Position{pixel / 11, pixel / 23})) << scale << " " << corner;
            }
        }
    }
}

} // namespace
} // namespace cobaltine
