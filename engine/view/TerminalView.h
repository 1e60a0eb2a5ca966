#pragma once

#include "engine/frames/PreparedFrame.h"
#include "engine/frames/TerminalRenderOwner.h"
#include "engine/model/Bytes.h"
#include "engine/terminal/TerminalOptions.h"
#include "engine/view/TerminalViewDelegate.h"
#include "platform/text/Font.h"

#include <QWidget>

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

class SearchService;
class SelectionService;
class Terminal;

/// Shows a terminal in a window, and gives it a keyboard.
///
/// All of it belongs to the main thread, except where something else is said. Never call it with the
/// terminal's lock held.
class TerminalView : public QWidget {
  public:
    struct Options {
        platform::Font font = platform::Font::monospaced(13);
        TerminalOptions terminal;
    };
    explicit TerminalView(Options options, QWidget* parent = nullptr);
    explicit TerminalView(QWidget* parent = nullptr) : TerminalView(Options{}, parent) {}
    ~TerminalView() override;

    /// The owner, who isn't owned.
    TerminalViewDelegate* terminalDelegate() const;
    void setTerminalDelegate(TerminalViewDelegate* delegate);

    // ---- The terminal

    const std::shared_ptr<Terminal>& terminal() const;
    SelectionService& selection() const;
    SearchService& search() const;
    TerminalRenderOwner& renderOwner() const;

    // ---- Input and output

    /// Output for the screen, as if a program had written it. From any thread.
    void feed(Bytes data);
    void feed(std::string_view text);
    /// Input for the program, on the road of what the user types.
    void send(Bytes data);
    void send(std::string_view text);

    // ---- What a host asks

    FrameTerminalSize terminalDimensions() const;
    /// Rows as shown, from `start` up to, but without, `end`.
    std::vector<std::string> visibleRowsText(std::int64_t start, std::int64_t end) const;
    TerminalViewStateSnapshot terminalStateSnapshot() const;

    // ---- Font and size

    const platform::Font& terminalFont() const;
    void setTerminalFont(const platform::Font& font);
    /// The size at which the view shows exactly this grid.
    QSizeF sizeFor(std::int64_t cols, std::int64_t rows) const;

  protected:
    struct Parts;
    const std::unique_ptr<Parts> parts_;
};

} // namespace cobaltine
