#pragma once

#include "engine/terminal/Terminal.h"
#include "engine/view/TerminalViewParts.h"
#include "tests/engine/view/EventLoop.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace cobaltine {

/// A view and its owner, who takes down what it hears, each call in a few words.
struct ShownView : TerminalViewDelegate {
    TerminalView view;
    std::vector<std::string> heard;
    std::string sent;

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

    void sizeChanged(TerminalView&, std::int64_t, std::int64_t) override {}
    void setTerminalTitle(TerminalView&, std::string_view) override {}
    void hostCurrentDirectoryUpdate(TerminalView&, const std::optional<std::string>&) override {}
    void send(TerminalView&, Bytes data) override { sent.append(data.begin(), data.end()); }
    void scrolled(TerminalView&, double) override {}
    void rangeChanged(TerminalView&, std::int64_t, std::int64_t) override {}
};

} // namespace cobaltine
