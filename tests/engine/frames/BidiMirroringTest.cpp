/*
 * Checks that mirroredText swaps brackets and relation signs for their counterparts with the flag
 * false, but box-drawing characters only with it true, and that text without a counterpart gives
 * nullopt.
 */
#include "engine/frames/BidiMirroring.h"

#include <gtest/gtest.h>

namespace cobaltine {
namespace {

TEST(BidiMirroringTest, TurnsBracketsAndBoxes) {
    EXPECT_EQ(mirroredText(U"(", false), U")");
    EXPECT_EQ(mirroredText(U"]", false), U"[");
    EXPECT_EQ(mirroredText(U"\u2208", false), U"\u220B");
    EXPECT_EQ(mirroredText(U"\uFF63", false), U"\uFF62");
    EXPECT_EQ(mirroredText(U"a", true), std::nullopt);
    EXPECT_EQ(mirroredText(U"", true), std::nullopt);
    EXPECT_EQ(mirroredText(U"┌", true), U"┐");
    EXPECT_EQ(mirroredText(U"╡", true), U"╞");
    EXPECT_EQ(mirroredText(U"┌", false), std::nullopt);
}

} // namespace
} // namespace cobaltine
