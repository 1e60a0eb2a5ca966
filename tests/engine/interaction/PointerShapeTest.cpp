#include "engine/interaction/PointerShape.h"

#include <gtest/gtest.h>

namespace cobaltine {
namespace {

using Shape = MousePointerShape;
using platform::KeyModifier;

constexpr auto block = PointerPress::Selecting::block;

TEST(PointerShape, TellsWhatAPressWouldDo) {
    struct Case {
        const char* name;
        PointerSituation situation;
        Shape shape;
    };
    const Case cases[] = {
        {"text to select", {}, Shape::text},
        {"a block to select", {.modifiers = KeyModifier::option}, Shape::crosshair},
        {"what the program wants", {.programsShape = Shape::help}, Shape::help},
        {"a block before that",
         {.programsShape = Shape::help, .modifiers = KeyModifier::option},
         Shape::crosshair},
        {"the program's click", {.isPrograms = true}, Shape::defaultShape},
        {"also with Alt", {.isPrograms = true, .modifiers = KeyModifier::option}, Shape::defaultShape},
        {"the user's with Shift", {.isPrograms = true, .modifiers = KeyModifier::shift}, Shape::text},
        {"a block with Shift and Alt",
         {.isPrograms = true, .modifiers = {KeyModifier::shift, KeyModifier::option}},
         Shape::crosshair},
        {"unless the program claims it",
         {.isPrograms = true, .programClaimsShift = true, .modifiers = KeyModifier::shift},
         Shape::defaultShape},
        {"a drag under way",
         {.selecting = block, .isPrograms = true, .programsShape = Shape::wait},
         Shape::crosshair},
    };
    for (const Case& expected : cases)
        EXPECT_EQ(pointerShape(expected.situation), expected.shape) << expected.name;
}

TEST(PointerShape, DrawsThoseThatTheDesktopLacks) {
    for (const Shape shape :
         {Shape::contextMenu, Shape::cell, Shape::verticalText, Shape::zoomIn, Shape::zoomOut}) {
        const QImage picture = cursorOf(shape).pixmap().toImage();
        const auto has = [&](QColor color) {
            for (int y = 0; y < picture.height(); ++y)
                for (int x = 0; x < picture.width(); ++x)
                    if (picture.pixelColor(x, y) == color) return true;
            return false;
        };
        EXPECT_TRUE(has(Qt::black) && has(Qt::white) && has(Qt::transparent)) << name(shape);
    }
    EXPECT_EQ(cursorOf(Shape::hidden).shape(), Qt::BlankCursor);
}

} // namespace
} // namespace cobaltine
