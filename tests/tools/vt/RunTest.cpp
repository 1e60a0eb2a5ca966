/*
 * Runs real shell scripts on a terminal through runProgram() and checks the JSON about their end:
 * title, exit code, replies, marks and events. runShell() supplies the typed input through a pipe.
 * Scripts report what they saw by setting the window title, which the tests then read.
 */
#include "tools/vt/Run.h"

#include "platform/Descriptor.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

using namespace vt;
using namespace std::chrono_literals;

namespace {

/// Runs a shell script with the text as its typed input.
QJsonObject runShell(std::string_view script, std::string_view input = "", platform::Duration timeout = 20s) {
    int ends[2];
    EXPECT_EQ(pipe2(ends, O_CLOEXEC), 0);
    const platform::Descriptor readEnd(ends[0]);
    // Nobody reads the pipe yet, so the text has to fit into its buffer; a longer one would block
    // here.
    EXPECT_EQ(write(ends[1], input.data(), input.size()), static_cast<ssize_t>(input.size()));
    // With the writing end closed, the reader meets the end of the input after the text.
    close(ends[1]);
    const std::string_view command[] = {"sh", "-c", script};
    // The program gets a duplicate, because readEnd closes its own descriptor on return. If
    // runProgram() gives anything but an object, std::get throws and the test fails.
    return std::get<QJsonObject>(
        runProgram({.screen = {}, .timeout = timeout, .input = dup(readEnd.get()), .command = command}));
}

} // namespace

TEST(Run, showsWhatAProgramLeavesOnItsTerminal) {
    const QJsonObject object =
        runShell("read word; printf '\\033]2;%s %s\\007' \"$(stty size)\" $word; exit 3", "typed\r");
    // stty prints rows before columns. The word arrives because the terminal turns the typed
    // carriage return into the newline that read waits for.
    EXPECT_EQ(object["title"], "24 80 typed");
    EXPECT_EQ(object["exit"], 3);
    EXPECT_FALSE(object.contains("timedOut"));
}

// The script moves the cursor to row 3, column 5 and asks where it is. The answer has 6 bytes,
// which is what head takes, and tr makes its escape an E so that it can stand in a title. Without
// raw mode the answer would wait for a newline.
TEST(Run, answersTheProgramsQuestions) {
    const QJsonObject object = runShell("stty raw -echo; printf '\\033[3;5H\\033[6n'; "
                                        "printf '\\033]2;%s\\007' $(head -c 6 | tr '\\033' E)");
    EXPECT_EQ(object["replies"], "\x1B[3;5R");
    EXPECT_EQ(object["title"], "E[3;5R");
}

TEST(Run, endsAProgramThatIsTooSlowOrDoesNotListen) {
    const QJsonObject object =
        runShell("trap '' TERM HUP; printf '\\033]2;busy\\007'; while :; do sleep 1; done", "", 1s);
    // The script ignores TERM and HUP and loops forever, so it never exits by itself and there is
    // no code to tell.
    EXPECT_TRUE(object["exit"].isNull());
    EXPECT_EQ(object["timedOut"], true);
    EXPECT_EQ(object["title"], "busy");
}

TEST(Run, tellsWhatAProgramAskedForAndWhereItsPromptsBegin) {
    const QJsonObject object = runShell(
        "printf 'a\\r\\n\\033]133;A\\007$ \\033]7;file://host/tmp\\007\\033]777;notify;Done;All\\007'; "
        "printf '\\033]9;4;1;50\\007\\033]52;c;aGk=\\007\\033]22;text\\007'");
    EXPECT_EQ(object["rows"][0]["marks"], QJsonArray());
    // The prompt mark comes after one line break, so it belongs to row 1, before the dollar sign.
    EXPECT_EQ(object["rows"][1]["marks"], (QJsonArray{QJsonObject{{"kind", "initial"}, {"col", 0}}}));
    // Events keep the order in which the script printed them. Clipboard text is sent as base64 and
    // told decoded.
    const QJsonArray events{
        QJsonObject{{"event", "directory"}, {"directory", "file://host/tmp"}},
        QJsonObject{{"event", "notification"}, {"title", "Done"}, {"body", "All"}},
        QJsonObject{{"event", "progress"}, {"state", "set"}, {"progress", 50}},
        QJsonObject{{"event", "clipboard"}, {"text", "hi"}},
        QJsonObject{{"event", "pointerShape"}, {"shape", "text"}},
        QJsonObject{{"event", "pointerShape"}, {"shape", QJsonValue::Null}}, // the program has ended
    };
    EXPECT_EQ(object["events"], events) << QJsonDocument(object["events"].toArray()).toJson().toStdString();
}
