#pragma once

#include "engine/interaction/LinkUnderPointer.h"
#include "engine/interaction/PointerReports.h"
#include "engine/interaction/SelectionGesture.h"
#include "engine/reports/SemanticPrompt.h"

#include <QTimer>
#include <optional>

namespace cobaltine {

/// The left button from its press to its release: it selects text, opens links and moves the shell's cursor,
/// or it is the program's.
class PointerPress {
  public:
    PointerPress(PointerHost& host, PointerReports& reports, LinkUnderPointer& links);

    void press(const PointerEvent& event);
    void drag(const PointerEvent& event);
    void release(const PointerEvent& event);
    /// The user does something else now. What is selected stays, and a program keeps its press.
    void cancel();
    /// For pointers that feel how hard they are pressed: a deep press selects the word under it.
    void changePressure(std::int64_t stage, float pressure);

    /// None while the user isn't dragging over text.
    enum class Selecting : std::uint8_t { text, block };
    std::optional<Selecting> selecting() const;

    /// The next step towards a pointer that rests beyond the view. A timer takes them.
    void scrollOn();

  private:
    struct Press {
        PointerEvent event;
        bool isOnLink = false;     ///< which a click would open
        bool selectsBlock = false; ///< once it is a drag
        Position lastingCell{};    ///< stays on its text while lines leave the ring
        Position viewCell{};       ///< where the user saw it
        bool selectionWasActive = false;

        bool isLocal = false;     ///< no program had asked for it when it came
        bool isHeldBack = false;  ///< until it is known whether the program hears of it
        bool isKeptLocal = false; ///< the program never does
        bool isDrag = false;      ///< text is being selected
        bool wasDeep = false;

        bool isUsers() const { return isLocal || isKeptLocal || isDrag; }
    };

    // The caller holds the terminal's lock, and sends what is returned after that.
    std::string begin(Terminal& terminal);
    void selectByClicks(Position cell);
    bool isPrograms(const Terminal& terminal) const;
    bool isDragTo(const Terminal& terminal, const PointerPlace& place) const;
    std::string settleHeldBack(const Terminal& terminal, const PointerPlace& place);
    void extend(const Terminal& terminal, const PointerPlace& place);
    std::int64_t scrollStep(const Terminal& terminal, const PointerEvent& event) const;

    bool endsOnLink(const PointerEvent& event);
    bool reportRelease(const PointerEvent& event);
    bool moveShellCursor(const PointerEvent& event);
    void end();
    void stopScrolling();

    PointerHost& host_;
    PointerReports& reports_;
    LinkUnderPointer& links_;
    SelectionGesture gesture_{host_};
    std::optional<Press> press_;

    QTimer scrollTimer_;
    std::int64_t scrollStep_ = 0; ///< rows, fewer than none to scroll up
    PointerPlace lastPlace_;
};

} // namespace cobaltine
