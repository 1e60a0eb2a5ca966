#include "app/sessions/InputFilter.h"

#include "platform/ManualQueue.h"
#include "tests/app/sessions/StandInModel.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <span>
#include <utility>

using namespace tidewell;

namespace {

constexpr std::string_view escape = "\x1b", rightArrow = "\x1b[C", up = "\x1b[A";

/// A tab at a shell's prompt. The test decides what the shell shows.
struct InputFilterTest : testing::Test {
    std::shared_ptr<platform::ManualQueue> queue = std::make_shared<platform::ManualQueue>();
    StandInModel model;
    CommandGuard guard{model};
    CommandCompleter completer;
    SessionScreen screen{.line = "me$ ", .cursor = 4};
    bool guardEnabled = true;
    bool showsPickList = false;
    int alarms = 0;
    SentInput lastSent;

    InputFilter filter{{
        .mainQueue = queue,
        .guard = guard,
        .completer = completer,
        .screen = [this] { return screen; },
        .showsPickList = [this](CursorPlace) { return showsPickList; },
        .guardEnabled = [this] { return guardEnabled; },
        .suggestionsEnabled = [] { return true; },
        .soundAlarm = [this] { ++alarms; },
        .sent = [this](const SentInput& sent, const SessionScreen&) { lastSent = sent; },
        .hintsChanged = [] {},
    }};

    InputFilterTest() { model.isAvailable = platform::LanguageModel::Availability::unavailable; }

    /// What ssh gets for the key.
    std::string press(std::string_view key, bool isRepeat = false) {
        return filter.filterInput({.bytes = key, .isRepeat = isRepeat}).value_or(std::string(key));
    }
    void shows(std::string_view before, std::string_view behind = {}, std::string_view proposal = {}) {
        screen.line = std::string(before) + std::string(behind);
        screen.lastStyle = proposal.empty() ? std::nullopt : std::optional(screen.line.size());
        screen.line += proposal;
        screen.cursor = before.size();
        filter.outputArrived(screen);
    }
    /// Letter by letter, with the shell's echo.
    void type(std::string_view text) {
        for (const char letter : text) {
            press({&letter, 1});
            shows(std::string(screen.beforeCursor()) + letter);
        }
    }
    bool sendsReturn() { return press("\r") == "\r"; }
    const CommandHints& hints() const { return filter.hints(); }
};

} // namespace

TEST_F(InputFilterTest, holdsBackTheReturnOfADangerousCommand) {
    type("rm -rf /");
    ASSERT_TRUE(hints().warning);
    EXPECT_FALSE(hints().confirmPending);

    EXPECT_FALSE(sendsReturn());
    EXPECT_EQ(hints().confirmPending, "rm -rf /");
    EXPECT_EQ(alarms, 1);
    EXPECT_TRUE(sendsReturn());
    EXPECT_EQ(hints(), CommandHints{});
    EXPECT_TRUE(sendsReturn()) << "the shell has shown nothing new, so nothing more can run";
}

TEST_F(InputFilterTest, wantsTheSecondReturnAsTheVeryNextKey) {
    type("rm -rf /");
    EXPECT_FALSE(sendsReturn());
    EXPECT_EQ(press("e"), "e");
    shows("me$ rm -rf /e");
    EXPECT_EQ(hints(), CommandHints{});
    press("\x7f");
    shows("me$ rm -rf /");
    EXPECT_FALSE(sendsReturn());

    EXPECT_EQ(press(escape), "");
    EXPECT_EQ(hints(), CommandHints{});
    EXPECT_EQ(press(escape), escape);
    EXPECT_FALSE(sendsReturn());
}

/// The user has answered for its first lines: only what reaches into the next one is held back.
TEST_F(InputFilterTest, asksOncePerDangerOfACommandOfSeveralLines) {
    const auto holdsLine = [&](const std::string& line) {
        type(line);
        const bool isHeld = !sendsReturn();
        if (isHeld) EXPECT_TRUE(sendsReturn());
        shows(line.ends_with('\\') ? "> " : "me$ ");
        return isHeld;
    };
    EXPECT_TRUE(holdsLine("sudo docker volume rm \\"));
    EXPECT_FALSE(holdsLine("old1 \\"));
    EXPECT_TRUE(holdsLine("old2; reboot; \\"));
    EXPECT_FALSE(holdsLine("git push \\"));
    EXPECT_TRUE(holdsLine("--force"));
    EXPECT_TRUE(holdsLine("docker volume rm old3"));

    EXPECT_TRUE(holdsLine("  rm -rf /srv \\"));
    EXPECT_EQ(press("\r", true), "") << "it is still held down";
    EXPECT_TRUE(holdsLine("/"));
    EXPECT_FALSE(holdsLine("rm -rf /srv\\")); // nobody knows yet what it removes
    EXPECT_TRUE(holdsLine(" "));

    press("docker volume rm \\\r"); // pasted, and nobody was asked
    shows("> ");
    EXPECT_TRUE(holdsLine("old4"));
    guardEnabled = false;
    EXPECT_FALSE(holdsLine("docker volume rm \\"));
    guardEnabled = true;
    EXPECT_TRUE(holdsLine("old5"));
}

TEST_F(InputFilterTest, dropsTheRepeatsOfAHeldReturn) {
    type("reboot");
    EXPECT_FALSE(sendsReturn());
    for (int i = 0; i < 5; ++i) EXPECT_EQ(press("\r", true), "");
    EXPECT_EQ(alarms, 1);
    EXPECT_TRUE(sendsReturn());
}

TEST_F(InputFilterTest, leavesEverythingAloneWhereThereIsNoCommandLine) {
    screen.isAlternate = true;
    type("reboot");
    EXPECT_TRUE(sendsReturn());
    screen.isAlternate = false;
    guardEnabled = false;
    shows("me$ ");
    type("reboot");
    EXPECT_FALSE(hints().warning);
    EXPECT_TRUE(sendsReturn());
}

/// What ordinary life can put between the keys and the line that will run.
TEST_F(InputFilterTest, seesTheCommandHoweverItCameToThePrompt) {
    struct Case {
        const char* what;
        std::vector<std::string_view> keys;
        std::string before, behind;
        bool isHeld = true;
        std::string proposal{}, below{}; ///< in a colour of its own, and a list of what else fits
    };
    const std::string padding(5000, 'x');
    const Case cases[] = {
        {"plain", {"rm -rf /"}, "me$ rm -rf /", ""},
        {"the shell's own proposal behind the cursor", {"rm -rf /"}, "me> rm -rf /", "srv/old"},
        {"no echo yet", {"rm -rf /"}, "me$ ", ""},
        {"the echo is behind a harmless line", {"rm -rf /srv/old"}, "me$ rm -rf /srv", "", false},
        {"the last command still runs", {"rm -rf /"}, "building 45", ""},
        {"longer than all that is looked at", {"rm -rf / ", padding}, "", ""},
        {"pasted between marks", {"\x1b[200~cd x\nrm -rf /\nls\x1b[201~"}, "> ls", ""},
        {"recalled", {up}, "me$ rm -rf /", ""},
        {"recalled, with the cursor moved", {up, "\x1b[D"}, "me$ rm", " -rf /"},
        {"recalled, and cut before the cursor", {up, "\x1b[D", "\x15"}, "me$ ", "rm -rf /"},
        {"recalled, and begun anew", {up, "\x1b[D", "\x15", "sudo "}, "me$ sudo ", "rm -rf /"},
        {"completed", {"rm -rf /s", "\t"}, "me$ rm -rf /srv/", ""},
        {"completed, before the shell's proposal",
         {"rm -rf /va", "\t"},
         "me$ rm -rf /var/",
         "",
         true,
         "cache"},
        {"the same, with the cursor moved",
         {"rm -rf /va", "\t", "\x01"},
         "me$ ",
         "rm -rf /var/",
         true,
         "cache"},
        {"a proposal that nobody took", {"git pus", "\t"}, "me$ git push ", "", false, "--force"},
        {"the same, begun anew", {"x", "\t", "\x15", "git push"}, "me$ git push", "", false, " --force"},
        {"the same, beside a list", {"git pu", "\t"}, "me$ git pu", "", false, "sh --force", "\npull  push"},
        {"a proposal that was taken, before the screen shows it",
         {"reb", "\x05"},
         "me$ reb",
         "",
         true,
         "oot"},
        {"completed, before the screen shows it", {"reb", "\t"}, "me$ re", "", true, "boot"},
        {"the same, with more typed behind it", {"reb", "\t", " "}, "me$ re", "", true, "boot"},
        {"typed whole before Tab, and not yet shown", {"reboot", "\t"}, "me$ rebo", ""},
        {"the same before Ctrl+L", {"reboot", "\x0c"}, "me$ rebo", ""},
        {"the same behind Ctrl+L", {"\x0c", "reboot"}, "me$ rebo", ""},
        {"found in the history by Ctrl+L", {"reb", "\x0c"}, "me$ reb", "oot"},
        {"a proposal after Ctrl+L", {"git pu", "\x0c"}, "me$ git pu", "", false, "sh --force"},
        {"recalled, behind a prompt that nobody knows", {up}, "~ ❯ rm -rf /", ""},
        {"typed after a pager has taken its key", {"q", "reboot"}, "~ ❯ reboot", ""},
        {"looked for in the history", {"\x12", "rm"}, "(reverse-i-search)`rm': rm -rf /", ""},
        {"a word with a prompt's character in it", {up}, "me$ echo a# b; rm -rf /", ""},
        {"a password", {"rm -rf /"}, "Password: ", "", false},
        {"nothing", {}, "me$ ", "", false},
    };
    for (const Case& example : cases) {
        SCOPED_TRACE(example.what);
        press("\x03");
        screen.below.clear();
        shows("me$ ");
        for (const std::string_view key : example.keys) press(key);
        screen.below = example.below;
        shows(example.before, example.behind, example.proposal);
        EXPECT_EQ(!sendsReturn(), example.isHeld);
    }
}

TEST_F(InputFilterTest, holdsBackNothingThatTheShellRunsAtOnce) {
    EXPECT_EQ(press("reboot\r"), "reboot\r");
    EXPECT_FALSE(lastSent.startsCommand);
}

TEST_F(InputFilterTest, tellsACommandFromAnAnswer) {
    struct Case {
        std::vector<std::string_view> keys;
        std::string before;
        bool isCommand = true;
    };
    const Case cases[] = {
        {{"make"}, "me$ make"},
        {{"make"}, "me$ "}, // the echo is still to come
        {{"make"}, "me$ ma"},
        {{up}, "me$ make"},
        {{"mk", "\x1b[D", "a"}, "me$ mak"},
        {{"\x12", "m"}, "(reverse-i-search)`m': make"},
        {{"mysql --password=x"}, "me$ mysql --password=x"},
        {{"secret"}, "me$ sudo ls's password: ", false},
        {{"y"}, "Do you want to continue? [Y/n] y", false},
        {{}, "me$ ", false},
    };
    for (const Case& example : cases) {
        SCOPED_TRACE(example.before);
        press("\x03");
        shows("me$ ");
        for (const std::string_view key : example.keys) press(key);
        shows(example.before);
        press("\r");
        EXPECT_EQ(lastSent.startsCommand, example.isCommand);
    }
}

TEST_F(InputFilterTest, completesALineWithTheRightArrow) {
    type("d");
    EXPECT_FALSE(hints().suggestion);
    type("oc");
    EXPECT_EQ(hints().suggestion, "docker ps");
    EXPECT_EQ(hints().typedPart, "doc");
    press("k");
    EXPECT_EQ(hints().suggestion, "docker ps") << "it must not flicker until the echo comes";
    EXPECT_EQ(hints().typedPart, "dock");
    EXPECT_EQ(press(rightArrow), "er ps");
    EXPECT_FALSE(hints().suggestion);
    shows("me$ docker ps");
    EXPECT_EQ(hints().suggestion, "docker ps -a");
    press("x");
    EXPECT_FALSE(hints().suggestion);
    EXPECT_EQ(press(rightArrow), rightArrow);
}

TEST_F(InputFilterTest, leavesTheRightArrowToTheShellsOwnProposal) {
    type("doc");
    shows("me$ doc", "ker compose");
    EXPECT_FALSE(hints().suggestion);
    shows("Password: doc");
    EXPECT_FALSE(hints().suggestion);
}

TEST_F(InputFilterTest, remembersAndTimesOnlyWhatStoodAtThePrompt) {
    type("uptime --pretty");
    EXPECT_TRUE(sendsReturn());
    EXPECT_TRUE(lastSent.startsCommand);
    EXPECT_EQ(completer.completion("uptime -"), "uptime --pretty");

    shows("Secret: ");
    for (const char* letter : {"h", "u", "s", "h"}) press(letter);
    EXPECT_TRUE(sendsReturn());
    EXPECT_FALSE(lastSent.startsCommand);
    EXPECT_EQ(completer.completion("hu"), std::nullopt);

    shows("me$ ");
    type("make ");
    press("\x0c");
    shows("me$ make ", "clean");
    EXPECT_TRUE(sendsReturn());
    EXPECT_EQ(completer.completion("ma"), std::nullopt) << "the shell has filled it up";

    press("\x0c");
    shows("me$ ");
    type("make tests");
    EXPECT_TRUE(sendsReturn());
    EXPECT_EQ(completer.completion("ma"), "make tests") << "Ctrl+L has only cleared the screen";
}

TEST_F(InputFilterTest, forgetsTheKeysThatAFullScreenProgramTook) {
    screen.isAlternate = true;
    press("q");
    screen.isAlternate = false;
    shows("me$ ");
    type("doc");
    EXPECT_EQ(hints().suggestion, "docker ps");
}

TEST_F(InputFilterTest, knowsThePromptBehindLinesTypedAhead) {
    // Of each, the screen still shows the one before.
    for (const char* row : {"me$ ", "me$ tail", "me$ curl", "me$ type"}) {
        shows(row);
        press("x");
        press("\r");
    }
    EXPECT_TRUE(filter.recalledLine().beginsWithPrompt("me$ ssh there"));
}

TEST_F(InputFilterTest, tellsWhichLinesWereSent) {
    using Lines = std::vector<std::optional<std::string>>;
    struct Case {
        std::vector<std::string_view> keys;
        Lines lines;
        bool endsLine = true;
    };
    const Case cases[] = {
        {{"sudo ls", "\r"}, {"sudo ls"}},
        {{"x"}, {}, false},
        {{"cd x\rls\r"}, {"cd x", "ls"}},
        {{"sudo ls\rls"}, {"sudo ls"}, false},
        {{"a \\\rb \\\rc\rls\r"}, {"a b c", "ls"}}, // one command, or a long list would take for ever
        {{"a \\\rb \\\r"}, {"a b \\"}},
        {{up, "\r"}, {std::nullopt}},
        {{up, "\x15", "sudo ", "\r"}, {std::nullopt}}, // something may be left behind the cursor
    };
    for (const Case& example : cases) {
        SCOPED_TRACE(testing::PrintToString(example.keys));
        press("\x03");
        press(example.keys.front());
        EXPECT_TRUE(lastSent.beginsLine);
        for (const std::string_view key : std::span(example.keys).subspan(1)) press(key);
        EXPECT_EQ(lastSent.lines, example.lines);
        EXPECT_EQ(lastSent.endsLine, example.endsLine);
    }
}

TEST_F(InputFilterTest, forgetsALineThatWasLostWithTheConnection) {
    type("rm -rf /");
    EXPECT_FALSE(sendsReturn());
    filter.connectionEnded();
    EXPECT_EQ(hints(), CommandHints{});
    shows("me$ ");
    EXPECT_TRUE(sendsReturn());
}

TEST_F(InputFilterTest, asksTheModelOnceTheLineRests) {
    model.isAvailable = platform::LanguageModel::Availability::available;
    model.answer = "RISK: high\nREASON: опасно";
    type("truncate -s0 db");
    EXPECT_TRUE(model.asked.empty());
    ASSERT_TRUE(queue->turnUntil([&] { return hints().warning.has_value(); }));
    EXPECT_THAT(model.asked, testing::ElementsAre("Команда: truncate -s0 db"));
    EXPECT_TRUE(hints().warning->byModel);
    EXPECT_FALSE(sendsReturn());
    EXPECT_TRUE(sendsReturn());

    shows("Secret: ");
    for (const char* letter : {"h", "u", "s", "h"}) press(letter);
    filter.outputArrived(screen);
    queue->turnUntil([&] { return model.asked.size() > 1; }, std::chrono::seconds(1));
    EXPECT_EQ(model.asked.size(), 1U) << "a secret is no command";
}

TEST_F(InputFilterTest, judgesACommandOfSeveralLinesWhole) {
    type("git push \\");
    EXPECT_TRUE(sendsReturn());
    shows("> ");
    type("--force");
    EXPECT_FALSE(sendsReturn());
    EXPECT_EQ(hints().confirmPending, "git push --force");
    EXPECT_TRUE(sendsReturn());
    shows("me$ ");
    type("ls");
    EXPECT_TRUE(sendsReturn());
    shows("me$ ");
    type("git push \\");
    EXPECT_TRUE(sendsReturn());
    shows("> ");
    press("\x03");
    shows("me$ ");
    type("--force");
    EXPECT_TRUE(sendsReturn());
}

TEST_F(InputFilterTest, judgesACommandOfSeveralLinesWholeThoughTheShellHasCompletedOne) {
    for (const bool isFirst : {true, false}) {
        SCOPED_TRACE(isFirst);
        shows("me$ ");
        type("git push \\");
        if (isFirst) press("\t");
        EXPECT_TRUE(sendsReturn());
        shows("> ");
        type("--force");
        if (!isFirst) press("\t");
        EXPECT_FALSE(sendsReturn());
        press("\x03");
    }
}

/// Behind a prompt of which nothing but its place tells.
TEST_F(InputFilterTest, judgesTheShellsLineFromItsPromptToItsEnd) {
    struct Case {
        const char* what;
        std::vector<std::string_view> keys;
        std::vector<std::string> above; ///< the nearest last
        std::string line, below;
        bool isNew = true; ///< the command begins below the one that was sent last
        bool isHeld = true;
    };
    const std::vector<std::string> none(3);
    const Case cases[] = {
        {"put there by the shell, without a key", {}, none, "~ ❯ reboot", ""},
        {"the same, with more typed", {" now"}, none, "~ ❯ reboot now", ""},
        {"recalled, of two lines", {up}, {"", "", "~ ❯ rm -rf /"}, "ls", ""},
        {"the same, typed on", {"x"}, {"", "", "~ ❯ rm -rf /"}, "lsx", ""},
        {"the same, with a backslash", {up}, {"", "", "~ ❯ rm \\"}, "-rf /", ""},
        {"recalled, with the cursor in its first line", {up, up}, none, "~ ❯ ls", "\nrm -rf /"},
        {"a list below", {"\t"}, none, "~ ❯ ls /sbin/re", "\nreadlink  reboot", true, false},
        {"a question below a command's output",
         {},
         {"~ ❯ apt upgrade", "reboot required", ""},
         "Continue? [Y/n] ",
         "",
         false,
         false},
        {"a question of its own", {}, {"~ ❯ apt upgrade", "", ""}, "Reboot now? [Y/n] ", "", false, false},
        {"a choice by arrows",
         {up},
         {"~ ❯ setup", "", ""},
         "What now?",
         "\n> nothing\n  reboot",
         false,
         false},
    };
    for (const Case& example : cases) {
        SCOPED_TRACE(example.what);
        press("\x03");
        screen.above = none;
        ++screen.firstRow;
        shows("~ ❯ ");
        type("ls");
        EXPECT_TRUE(sendsReturn());
        if (example.isNew) ++screen.firstRow;
        screen.above = example.above;
        if (!example.isNew) screen.below = example.below;
        if (!example.keys.empty()) shows(example.above.back().empty() ? "~ ❯ " : "ls");
        for (const std::string_view key : example.keys) press(key);
        screen.below = example.below;
        shows(example.line);
        EXPECT_EQ(!sendsReturn(), example.isHeld);
        screen.below.clear();
    }
}

/// The search takes the prompt's place, so the command seems to stand below the one before.
TEST_F(InputFilterTest, judgesAllLinesOfACommandThatWasFoundInTheHistory) {
    type("true");
    EXPECT_TRUE(sendsReturn());
    ++screen.firstRow;
    shows("me$ ");
    press("\x12");
    --screen.firstRow;
    screen.below = "\nrm -rf /";
    shows("(reverse-i-search)`l': ls");
    EXPECT_FALSE(sendsReturn());
}

/// Many prompts show how the last command has ended, and so are new.
TEST_F(InputFilterTest, judgesNoMoreOfALineThatWasGivenUp) {
    shows("~ ❯ ");
    type("rm -rf /opt");
    EXPECT_FALSE(sendsReturn());
    press("\x03");
    screen.above.back() = "~ ❯ rm -rf /opt^C";
    shows("✘ 130 ~ ❯ ");
    EXPECT_TRUE(sendsReturn());
    type("ls");
    EXPECT_TRUE(sendsReturn());
}

/// Its last line still stands there when the next key comes, and is no prompt.
TEST_F(InputFilterTest, judgesACommandOfSeveralLinesAgainThatWasGivenUp) {
    const auto recall = [&] {
        press(up);
        screen.above = {"~ ❯ true", "~ ❯ rm -rf /opt", "true"};
        shows("true");
    };
    shows("~ ❯ ");
    recall();
    press("\x03");
    press("\x03");
    shows("~ ❯ ");
    recall();
    EXPECT_FALSE(sendsReturn());
}

/// One that shows its pages on the ordinary screen, with a prompt of its own.
TEST_F(InputFilterTest, judgesNoPageWhenAPagerIsToFindSomething) {
    type("git log");
    EXPECT_TRUE(sendsReturn());
    screen.above = {"me$ git log", "rm -rf /", ""};
    shows(":");
    press(" ");
    const std::int64_t command = std::exchange(screen.firstRow, 20); // the pager's prompt is a known one now
    shows(":");
    EXPECT_TRUE(sendsReturn());
    screen.firstRow = command;
    shows("");
    type("/fix");
    EXPECT_TRUE(sendsReturn());
}

TEST_F(InputFilterTest, judgesNoOutputOfALineThatTheShellHasPutThere) {
    for (const bool isTakenFromAList : {false, true}) {
        filter.connectionEnded();
        ++screen.firstRow;
        screen.above.clear();
        shows("me$ ");
        press(up);
        showsPickList = isTakenFromAList;
        press("\r"); // or before the shell shows it
        if (showsPickList) {
            showsPickList = false;
            shows("me$ ssh db");
            EXPECT_TRUE(sendsReturn());
        }
        screen.above = {"me$ ssh db", "rm -rf /", ""};
        shows("Go on? ");
        type("y");
        EXPECT_TRUE(sendsReturn());
    }
}

TEST_F(InputFilterTest, holdsBackNoReturnThatOnlyTakesALineFromAList) {
    press("\x12");
    showsPickList = true;
    shows("> reboot");
    EXPECT_FALSE(hints().warning);
    EXPECT_TRUE(sendsReturn());
    showsPickList = false;
    shows("me$ reboot");
    EXPECT_FALSE(sendsReturn());
}

/// Screen readers would read it once more.
TEST_F(InputFilterTest, warnsNoMoreOfWhatIsBeingErased) {
    type("reboot");
    EXPECT_FALSE(sendsReturn());
    press(escape);
    for (const std::string_view eraser : {"\x7f", "\x15"}) {
        press(eraser);
        EXPECT_FALSE(hints().warning) << "the echo is still to come";
    }
}

TEST_F(InputFilterTest, judgesWhatTheScreenShowsThoughItSpeaksOfAPassword) {
    shows("➜  ~ ");
    type("PGPASSWORD=x psql -c 'drop table users'");
    EXPECT_FALSE(sendsReturn());
}

TEST_F(InputFilterTest, judgesTheEndOfALongPaste) {
    press("\x1b[200~" + std::string(10'000, 'x') + "\rgit push --force\x1b[201~");
    EXPECT_FALSE(sendsReturn());
}
