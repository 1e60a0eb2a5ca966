#include "app/sessions/CommandTimer.h"
#include "app/sessions/OutputReaction.h"
#include "app/sessions/ReconnectKey.h"
#include "app/sessions/SessionState.h"
#include "app/sessions/TypedInput.h"
#include "app/sessions/TypedLine.h"
#include "platform/ManualQueue.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace tidewell;
using namespace std::chrono_literals;
using platform::Instant;

namespace {

SessionScreen showing(std::string_view line, bool isAlternate = false) {
    return {.line = std::string(line), .cursor = line.size(), .isAlternate = isAlternate};
}

struct TypingCase {
    std::vector<std::string_view> batches;
    std::optional<std::string> line;
    std::vector<std::string> sent = {}; // "?" for an untracked line
};

const TypingCase typing[] = {
    {{"l", "s", "\x7f", "s"}, "ls"},
    {{"ж\xCC\x81", "\b"}, ""},
    {{"ls", "\x15"}, ""},
    {{"rm", "\x03", "ls"}, "ls"},
    {{"ls", "\t"}, std::nullopt},
    {{"ls", "\x1b[A", "x"}, std::nullopt},
    {{"ls", "\x1b[A", "\r", "x"}, "x", {"?"}},
    {{"ssh db", "\x0F", "x"}, std::nullopt, {"ssh db"}},
    {{"ssh db", "\x1b\x61", "x"}, std::nullopt, {"ssh db"}},
    {{"cd /\rls -l\r"}, "", {"cd /", "ls -l"}},
    {{"\x1b[200~a\nb\x1b[201~", "c"}, "a\nbc"},
    {{"\x1b[200~a\nb\x1b[201~\r"}, "", {"a\nb"}},
    {{"\xff"}, "\xEF\xBF\xBD"},
};

} // namespace

TEST(TypedLine, followsTheKeys) {
    for (const TypingCase& example : typing) {
        SCOPED_TRACE(testing::PrintToString(example.batches));
        TypedLine line;
        std::vector<std::string> sent;
        for (const std::string_view batch : example.batches)
            line.type(batch, [&] { sent.push_back(line.text().value_or("?")); });
        EXPECT_EQ(line.text(), example.line);
        EXPECT_EQ(sent, example.sent);
    }
}

TEST(TypedInput, countsAKeyAsWhatItIsWithoutTheKittyProtocol) {
    using cobaltine::KittyFunctionalKey;
    using Modifier = cobaltine::KittyKeyboardModifier;
    const std::pair<cobaltine::KittyKeyEvent, std::string> keys[] = {
        {{.key = KittyFunctionalKey::escape}, "\x1b"},
        {{.key = KittyFunctionalKey::enter, .modifiers = {Modifier::capsLock}}, "\r"},
        {{.key = U'c', .modifiers = {Modifier::ctrl}}, "\x03"},
        {{.key = KittyFunctionalKey::right}, "\x1b[C"},
        {{.key = U'a', .text = "a"}, "a"},
    };
    for (const auto& [key, bytes] : keys) EXPECT_EQ(plainBytes({.event = key}), bytes);
    const cobaltine::KittyKeyEvent release{.key = KittyFunctionalKey::enter,
                                           .eventType = cobaltine::KittyKeyboardEventType::release};
    EXPECT_EQ(plainBytes({.event = release}), std::nullopt);
}

TEST(CommandTimer, tellsHowLongTheUserWaited) {
    CommandTimer timer;
    const auto at = [](platform::Duration time) { return Instant(time); };
    EXPECT_EQ(timer.finished(showing("me$ "), at(1s)), std::nullopt) << "nothing was begun";

    timer.begin(at(1s));
    EXPECT_EQ(timer.finished(showing("building"), at(5s)), std::nullopt);
    EXPECT_EQ(timer.finished(showing("me$ "), at(13s)), 12s);
    EXPECT_EQ(timer.finished(showing("me$ "), at(20s)), std::nullopt);

    timer.begin(at(30s));
    EXPECT_EQ(timer.finished(showing("~", true), at(40s)), std::nullopt);
    EXPECT_TRUE(timer.isRunning());
    EXPECT_EQ(timer.finished(showing("me$ "), at(50s)), std::nullopt) << "an editor";
    EXPECT_FALSE(timer.isRunning());

    timer.begin(at(60s));
    timer.typed("q", at(90s)); // in a pager that leaves its text on the screen
    EXPECT_EQ(timer.finished(showing("me$ "), at(92s)), 2s);
    timer.begin(at(100s));
    for (const char* key : {"l", "s", "\r", " "}) timer.typed(key, at(119s)); // for the next command
    EXPECT_EQ(timer.finished(showing("me$ "), at(120s)), 20s);
    timer.typed("\x03", at(130s));
    EXPECT_FALSE(timer.isRunning()) << "nothing runs at the prompt";
}

TEST(ReconnectKey, ignoresWhatWasTypedWhenTheConnectionBroke) {
    struct Press {
        std::string_view input;
        platform::Duration time;
        bool connects;
        bool isRepeat = false;
    };
    const std::vector<Press> tales[] = {
        {{"\r", 1s, true}},
        {{"\r", 999ms, false}, {"\r", 1s, true}},
        {{"r", 900ms, false}, {"m", 1100ms, false}, {"\r", 1200ms, false}, {"\r", 2100ms, true}},
        {{"\r", 2s, false, true}, {"\r", 2100ms, true}},
        {{"x", 1s, false}, {"a\rb\r", 2s, true}},
    };
    for (const auto& tale : tales) {
        ReconnectKey key;
        key.closed({});
        for (const Press& press : tale)
            EXPECT_EQ(key.connects(press.input, press.isRepeat, Instant(press.time)), press.connects)
                << press.input << " at " << press.time / 1ms;
    }
}

TEST(SessionState, tellsHowSshEnded) {
    using enum SessionState::Kind;
    const auto banner = [](std::optional<int> code) { return SessionState{closed, code}.closedBanner(); };
    EXPECT_EQ(banner(0), "\r\n\x1b[2mСеанс завершён. Enter — подключиться снова, Ctrl+Shift+W — закрыть "
                         "вкладку.\x1b[0m\r\n");
    EXPECT_THAT(banner(255), testing::HasSubstr("Соединение закрыто (код 255). Enter"));
    EXPECT_THAT(banner(std::nullopt), testing::HasSubstr("(код —)"));
}

TEST(OutputReaction, comesSeldomAndAfterTheLastOutput) {
    const auto queue = std::make_shared<platform::ManualQueue>();
    int reactions = 0, seen = 0, output = 0;
    const OutputReaction reaction(queue, [&] {
        ++reactions;
        seen = output;
    });
    const Instant start = platform::Clock::now();
    while (output < 1000 || reactions < 3) {
        ++output;
        reaction.outputArrived();
        queue->turn();
    }
    const int mostThen = static_cast<int>((platform::Clock::now() - start) / 20ms) + 1;
    EXPECT_LE(reactions, mostThen);
    EXPECT_TRUE(queue->turnUntil([&] { return seen == output; }));
}
