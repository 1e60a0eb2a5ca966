#include "engine/interaction/CopyAndPaste.h"

#include "tests/engine/interaction/Hand.h"

namespace cobaltine {
namespace {

struct Desk {
    explicit Desk(std::string_view text = "one two\r\nthree") : hand(text) {
        clipboard.setText("before");
        transfer.selectionPasteboard = &clipboard;
        transfer.primarySelectionPasteboard = &primary;
    }
    std::string texts() const { return clipboard.text().value_or("-") + "|" + primary.text().value_or("-"); }

    Hand hand;
    platform::MemoryPasteboard clipboard;
    platform::MemoryPasteboard primary;
    CopyAndPaste transfer{hand};
};

TEST(CopyAndPaste, CopiesOnlyWhatIsSelected) {
    Desk desk;
    desk.transfer.copy();
    desk.hand.dragOver(Hand::at(0, 0), Hand::at(3, 0));
    desk.hand.click(Hand::at(0, 0)); // the selection keeps its ends
    desk.transfer.copy();
    EXPECT_EQ(desk.texts(), "before|-");
    desk.hand.dragOver(Hand::at(0, 0), Hand::at(3, 0));
    desk.transfer.copy();
    EXPECT_EQ(desk.texts(), "one|-");
}

TEST(CopyAndPaste, PutsASelectionWhereTheUserWantsIt) {
    using enum CopyOnSelectMode;
    for (const auto& [mode, texts] : std::vector<std::pair<CopyOnSelectMode, std::string>>{
             {off, "before|-"}, {clipboard, "one|-"}, {primarySelection, "before|one"}, {both, "one|one"}}) {
        Desk desk("one      two");
        desk.transfer.copyOnSelect = mode;
        desk.hand.dragOver(Hand::at(0, 0), Hand::at(3, 0));
        desk.transfer.selectionFinished();
        EXPECT_EQ(desk.texts(), texts);
        desk.hand.dragOver(Hand::at(4, 0), Hand::at(6, 0)); // blanks
        desk.transfer.selectionFinished();
        EXPECT_EQ(desk.texts(), texts);
    }
}

TEST(CopyAndPaste, PastesNothingThatActsByItself) {
    struct Case {
        const char* name;
        std::string text;
        std::string plain, bracketed;
    };
    const Case cases[] = {
        {"lines of another system", "a\r\nb\r\n", "a\rb\r", "a\nb\n"},
        {"a Return of its own", "a\rb", "a\rb", "a\rb"},
        {"the end of a paste", "a\033[201~b", "a [201~b", "a [201~b"},
        {"an interrupt", "a\003b", "a b", "a b"},
        {"letters of two bytes", "привет", "привет", "привет"},
    };
    for (const Case& expected : cases) {
        Desk desk;
        desk.primary.setText(expected.text);
        desk.transfer.pastePrimarySelection();
        EXPECT_EQ(desk.hand.typed, expected.plain) << expected.name;
        desk.hand.typed.clear();
        desk.hand.feed("\033[?2004h");
        desk.transfer.pastePrimarySelection();
        EXPECT_EQ(desk.hand.typed, "\033[200~" + expected.bracketed + "\033[201~") << expected.name;
    }
}

TEST(CopyAndPaste, SelectsAllOnce) {
    Desk desk;
    desk.transfer.selectAll();
    desk.transfer.selectAll();
    EXPECT_EQ(desk.hand.finishedSelections, 1);
    EXPECT_EQ(desk.transfer.selectedText()->substr(0, 13), "one two\nthree");
}

} // namespace
} // namespace cobaltine
