#include "app/tools/SelfTest.h"

#include <gtest/gtest.h>

using tidewell::SelfTest;

TEST(SelfTest, countsWhatFails) {
    const SelfTest::Check checks[] = {
        {"good", [] { return true; }}, {"bad", [] { return false; }}, {"worse", [] { return false; }}};
    testing::internal::CaptureStdout();
    EXPECT_FALSE(SelfTest::run(checks));
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "ok   good\nFAIL bad\nFAIL worse\n\nselftest: 2 FAILED\n");
}
