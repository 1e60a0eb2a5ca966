#pragma once

namespace tidewell {

/// The ordinary start: the program with its window, until the person ends it. Gives the exit status.
int runApp(int argc, char** argv);

} // namespace tidewell
