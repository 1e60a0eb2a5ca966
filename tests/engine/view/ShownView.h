#pragma once

#include "engine/terminal/Terminal.h"
#include "engine/view/TerminalViewParts.h"
#include "tests/engine/view/EventLoop.h"
#include "tests/engine/view/PlainOwner.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace cobaltine {

/// A view and its owner, who takes down what it hears, each call in a few words.
struct ShownView : PlainOwner {
    TerminalView view;
    std::vector<std::string> heard;

    ShownView() { view.setTerminalDelegate(this); }
    ~ShownView() override { view.setTerminalDelegate(nullptr); }

    /// Feeds a program's output and returns the terminal's answer, with "^" for each escape character.
    std::string answerTo(std::string_view output) {
        view.feed(output);
        view.parts().delegate.deliverReplies(view);
        std::ranges::replace(sent, '\033', '^');
        return std::exchange(sent, {});
    }
    /// The same, with all that is on its way to the main thread.
    std::string lateAnswerTo(std::string_view output) {
        view.feed(output);
        bool isPast = false;
        viewCallQueue()->async([&] { isPast = true; });
        EXPECT_TRUE(runUntil([&] { return isPast; }));
        return answerTo("");
    }
};

} // namespace cobaltine
