#include "engine/view/LocalProcessTerminalView.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/qt/Pasteboard.h"
#include "tests/engine/view/ShownView.h"

namespace cobaltine {
namespace {

struct AskedUser : ShownView {
    std::vector<std::function<void(bool)>> questions;
    int readings = 0;

    void clipboardReadRequested(TerminalView&, const std::function<void(bool)>& answer) override {
        questions.push_back(answer);
    }
    std::optional<std::vector<std::uint8_t>> clipboardRead(TerminalView&, KittyClipboardLocation) override {
        ++readings;
        return std::vector<std::uint8_t>{'h', 'i'};
    }
};

TEST(ViewClipboard, isReadOnlyWhenTheUserAgrees) {
    AskedUser user;
    EXPECT_EQ(user.lateAnswerTo("\033]52;p;?\a\033]52;c;?\a"), "");
    ASSERT_EQ(user.questions.size(), 1) << "one question at a time";
    EXPECT_EQ(user.readings, 0) << "read before the answer";
    user.questions[0](true);
    user.questions[0](false); // the first answer counts
    EXPECT_EQ(user.answerTo(""), "^]52;c;aGk=^\\") << "the program has given up on the first";
    EXPECT_EQ(user.lateAnswerTo("\033]52;p;?\a"), "^]52;p;aGk=^\\");
    EXPECT_EQ(user.questions.size(), 1) << "asked again";
    user.view.parts().clipboard.takeBack();
    EXPECT_EQ(user.lateAnswerTo("\033]52;c;?\a"), "");
    EXPECT_EQ(user.questions.size(), 2);
}

TEST(ViewClipboard, isLeftAloneWhenTheUserRefuses) {
    AskedUser user;
    user.lateAnswerTo("\033]52;c;?\a");
    ASSERT_EQ(user.questions.size(), 1);
    user.questions[0](false);
    user.view.parts().clipboard.takeBack();
    EXPECT_EQ(user.lateAnswerTo("\033]52;c;?\a"), "");
    EXPECT_EQ(user.questions.size(), 1);
    EXPECT_EQ(user.readings, 0);
}

TEST(ViewClipboard, anAnswerMayComeTooLate) {
    AskedUser user;
    user.lateAnswerTo("\033]52;c;?\a");
    user.view.parts().clipboard.programEnded();
    user.lateAnswerTo("\033]52;p;?\a");
    ASSERT_EQ(user.questions.size(), 2);
    user.questions[0](true);
    EXPECT_EQ(user.answerTo(""), "") << "the next program got what was meant for another one";
    user.questions[1](true);
    EXPECT_EQ(user.answerTo(""), "^]52;p;aGk=^\\");

    std::function<void(bool)> late;
    {
        AskedUser gone;
        gone.lateAnswerTo("\033]52;c;?\a");
        late = gone.questions.at(0);
    }
    late(true);
}

TEST(ViewClipboard, programsCopyTextOnly) {
    LocalProcessTerminalView view;
    platform::MemoryPasteboard clipboard;
    view.parts().pointer.clipboard.selectionPasteboard = &clipboard;
    view.feed("\033]52;c;aGk=\a\033]52;c;/w==\a"); // "hi", then a byte that is no text
    EXPECT_TRUE(runUntil([&] { return clipboard.text().has_value(); }));
    bool isPast = false;
    viewCallQueue()->async([&] { isPast = true; });
    EXPECT_TRUE(runUntil([&] { return isPast; }));
    EXPECT_EQ(clipboard.text(), "hi");
}

} // namespace
} // namespace cobaltine
