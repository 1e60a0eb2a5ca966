#pragma once

#include "tools/vt/Command.h"
#include "tools/vt/ScreenObject.h"

#include "platform/Time.h"

namespace vt {

/// Runs a program on a terminal without a window and shows the screen that it leaves.
extern const Command run;

struct ProgramRun {
    ScreenOptions screen;
    platform::Duration timeout = std::chrono::seconds(30);
    int input = 0; ///< what can be read here is typed into the program
    Arguments command;
};

/// What `screen` shows, with the program's exit code in the object. A program that is too slow is ended.
Picture runProgram(const ProgramRun& run);

} // namespace vt
