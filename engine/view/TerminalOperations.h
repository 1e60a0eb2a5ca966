#pragma once

#include "engine/reports/MouseReports.h"
#include "engine/reports/TerminalContentSnapshot.h"
#include "engine/terminal/Terminal.h"
#include "engine/view/TerminalView.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

/// What a host may do with the terminal of a view and ask of it. Each call is whole in itself: there is no
/// lock to take, and the view shows what comes of it. On the main thread.
class TerminalOperations {
  public:
    explicit TerminalOperations(TerminalView::Parts& parts) : parts_(parts) {}

    // The grid and what it keeps

    /// Resets the modes of the program, too. The view keeps its size.
    void resize(std::int64_t cols, std::int64_t rows);
    void changeScrollback(std::optional<std::int64_t> lines);
    void clearScrollback();
    void softReset();
    void resetToInitialState();

    // Input for the program

    enum class CursorKey : std::uint8_t { up, down, right, left, home, end };
    /// As the program wants it.
    void sendKey(CursorKey key);
    struct MouseEvent {
        int button = 0; ///< 0 to 2; 4 to 7 is the wheel
        bool release = false;
        bool motion = false;
        MouseModifiers modifiers = {};
        MousePoint point = {};
    };
    /// Reports it whether the program asked for such events or not.
    void sendMouseEvent(const MouseEvent& event);

    // Settings

    /// The 16 base colours; any other number changes nothing.
    void installColors(std::span<const Color> colors);
    Ansi256PaletteStrategy ansi256PaletteStrategy() const;
    void setAnsi256PaletteStrategy(Ansi256PaletteStrategy strategy);
    void updateColorScheme(TerminalColorScheme scheme, TerminalRenderOwner::Notify notify);
    void notifyColorScheme();
    void setCursorStyle(CursorStyle style);
    bool enableOsc8Hyperlinks() const;
    void setEnableOsc8Hyperlinks(bool on);
    bool enableRectangularAreaChecksum() const;
    void setEnableRectangularAreaChecksum(bool on);
    std::int64_t maximumBidiParagraphRows() const;
    void setMaximumBidiParagraphRows(std::int64_t rows);
    SemanticPromptClickBehavior semanticPromptClickBehavior() const;
    void setSemanticPromptClickBehavior(const SemanticPromptClickBehavior& behavior);
    void resetMousePointerShapes();

    // Questions

    KittyKeyboardFlags keyboardEnhancementFlags() const;
    TerminalInputStateSnapshot terminalInputStateSnapshot() const;
    TerminalContentSnapshot terminalContentSnapshot(const TerminalContentRegion& region,
                                                    BufferKind buffer) const;
    std::string getBufferAsData(BufferKind kind, std::string_view encoding = "UTF-8") const;
    /// The handler runs on a queue of its own. Without codes it hears of all.
    [[nodiscard]] std::unique_ptr<TerminalOscObservation>
    observeOscEvents(std::optional<std::set<std::int64_t>> codes,
                     TerminalOscEventDispatcher::Handler handler);

    // What programs said of themselves

    std::vector<TerminalProgramStatus> programStatusRecords() const;
    /// The record and those below it; an empty id stands for all.
    void clearProgramStatus(std::string_view id);
    void programStatusProcessExited();

    // Prompts, by their rows, which count from the oldest line kept

    std::optional<std::int64_t> previousSemanticPromptRow() const;
    std::optional<std::int64_t> nextSemanticPromptRow() const;
    /// Without a prompt: those of the last command.
    std::optional<RowRange> semanticCommandOutputRows(std::optional<std::int64_t> promptRow) const;
    bool selectSemanticCommandOutput(std::optional<std::int64_t> promptRow);

    // The selection

    bool selectionActive() const;
    void selectNone();
    void setSelectionRange(Position start, Position end);

  private:
    void showScroller();

    TerminalView::Parts& parts_;
};

} // namespace cobaltine
