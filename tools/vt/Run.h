#pragma once

#include "tools/vt/Command.h"
#include "tools/vt/Options.h"

#include "platform/Time.h"

#include <QJsonObject>

namespace vt {

/// Runs a program on a terminal without a window and shows the screen that it leaves.
extern const Command run;

struct ProgramRun {
    ScreenOptions screen;
    platform::Duration timeout = std::chrono::seconds(30);
    int input = 0; ///< what can be read here is typed into the program
    Arguments command;
};

/// The object of `screen` with the program's exit code. A program that is too slow is ended.
QJsonObject runProgram(const ProgramRun& run);

} // namespace vt
