/*
 * Starts the program with HOME as the one variable given, so that it finds no display, and
 * compares the exit code and just the end of the output, whatever was printed before.
 */
#include "platform/HelperProgram.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

TEST(App, saysWhyItEndsWithoutADesktop) {
    const std::string program = QCoreApplication::applicationDirPath().toStdString() + "/tidewell";
    const auto [status, output] = platform::HelperProgram::run(
        {.path = program, .arguments = {}, .environment = {"HOME=/nowhere"}}, std::chrono::minutes(1));
    EXPECT_EQ(status, 1);
    EXPECT_TRUE(
        output.ends_with("Tidewell не может открыть окно: нет связи с рабочим столом (Wayland или X11).\n"))
        << output;
}
