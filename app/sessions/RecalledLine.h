#pragma once

#include "app/sessions/CommandLine.h"
#include "app/sessions/SessionScreen.h"

#include <optional>
#include <string>
#include <string_view>

namespace tidewell {

/// Reads a line that the shell has recalled or completed off the screen. Its prompt may look like anything:
/// it is what stood before the cursor at the line's first key.
class RecalledLine {
  public:
    struct Text {
        std::string text;
        LineStart start = LineStart::command;
        bool isAboveCursor = false; ///< fish shows so what it has found, and runs it with one more Return
    };

    /// The line's first key is about to be sent.
    void begins(const SessionScreen& screen);
    /// Its Return is about to be sent.
    Text read(const SessionScreen& screen) const;
    /// Its Return was sent, perhaps before the shell had shown it, and it leads to another machine.
    bool leftElsewhere(const SessionScreen& screen) const;

  private:
    std::optional<std::string> behindPrompt(std::string_view text) const;

    std::string prompt_;
};

} // namespace tidewell
