#pragma once

namespace cobaltine {
class Terminal;
}

namespace tidewell {

enum class CursorPlace { atPrompt, elsewhere };

/// Return only takes a line from a list there, like fzf's, that of fish's search or a menu of zsh. The shell
/// runs what was taken at the next Return. The caller holds the terminal's lock.
bool showsPickList(cobaltine::Terminal& terminal, CursorPlace cursor);

} // namespace tidewell
