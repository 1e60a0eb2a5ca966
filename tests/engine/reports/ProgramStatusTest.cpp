/*
 * Sends program status reports as OSC 7501 and examines the records the terminal keeps. Ids are
 * paths with slashes: clearing one takes what is below it, and a record without an app borrows one
 * from further up. The host is told how many records remain after a change, so an empty log means
 * that nothing changed. Most tests share the fixture's terminal, while shown starts a new one for
 * each report.
 */
#include "engine/reports/OscServices.h"
#include "tests/engine/reports/ServiceHost.h"

namespace cobaltine {
namespace {

using State = TerminalProgramStatusState;

struct ProgramStatus : testing::Test {
    ServiceHost host;

    std::string after(const std::string& report) { return host.after("\033]7501;" + report + "\033\\"); }

    /// The record of the empty id, as it reads after one report to a new terminal.
    std::optional<std::string> shown(const std::string& report) {
        ServiceHost fresh;
        fresh.after("\033]7501;" + report + "\033\\");
        const auto records = fresh.terminal->programStatus.orderedRecords();
        // No record means that the whole report was refused, which the table writes as {}.
        if (records.empty()) return std::nullopt;
        const TerminalProgramStatus& status = records[0];
        std::string text = status.id + "|" + std::to_string(static_cast<int>(status.state));
        if (status.kind) text += " kind " + std::to_string(static_cast<int>(*status.kind));
        if (status.progress) text += " at " + std::to_string(*status.progress);
        if (status.app) text += " app " + *status.app;
        if (status.title) text += " title " + *status.title;
        if (status.message) text += " message " + *status.message;
        return text;
    }
    std::vector<std::string> ids() {
        std::vector<std::string> ids;
        for (const auto& status : host.terminal->programStatus.orderedRecords()) ids.push_back(status.id);
        return ids;
    }
};

TEST_F(ProgramStatus, readsReports) {
    const std::string id32(32, 'x');
    // A bad progress, kind or app name is usually dropped alone, and the rest of the report
    // counts. Progress stays with working and blocked but not with done, and of two states the
    // last wins. A bad id or a text that does not decode refuses everything. An id may have eight
    // parts of 32 characters; nine parts, or a part of 33, are too many. Titles and messages are
    // base64, with or without padding, so aGk reads as "hi".
    const std::pair<std::string, std::optional<std::string>> cases[] = {
        {"id=a:state=working:progress=42", "a|1 at 42"},
        {"id=a:state=done:progress=42", "a|2"},
        {"state=working:progress=101", "|1"},
        {"state=working:progress=-5", "|1"},
        {"state=working:progress=4.5", "|1"},
        {"state=working:progress=007", "|1 at 7"},
        {"state=blocked:kind=question:progress=1", "|3 kind 1 at 1"},
        {"state=working:kind=question", "|1"},
        {"state=done:state=idle", "|0"},
        {" id = a/b :state=error:x:y=z:Z=1", "a/b|4"},
        {"state=idle:title=aGk:msg=0LY=", "|0 title hi message \xD0\xB6"},
        {"state=idle:msg=a k=:title=", "|0 title "},
        {"state=idle:app=a,b", "|0"},
        {"state=idle:app=a!b", "|0"},
        {"state=idle:app=" + id32, "|0 app " + id32},
        {"id=" + id32 + "/b/c/d/e/f/g/h:state=idle", id32 + "/b/c/d/e/f/g/h|0"},
        {"state=idle:app=x" + id32, {}},
        {"id=a", {}},
        {"state=busy", {}},
        {"", {}},
        {"id=a/b/c/d/e/f/g/h/i:state=idle", {}},
        {"id=a//b:state=idle", {}},
        {"id=a b:state=idle", {}},
        {"id=:state=idle", {}},
        {"id=x" + id32 + ":state=idle", {}},
        {"abcdefghijklmnopq=:state=idle", {}},
        {"state=idle:msg=aGl", {}},
        {"state=idle:msg=Cg==", {}},
        {"state=idle:msg=woU=", {}},
        {"state=idle:msg=/w==", {}},
        {"state=idle:msg=" + std::string(2732, 'A'), {}},
        {"state=idle:msg=" + std::string(2733, '!'), {}},
        {"state=idle:title=" + std::string(257, '!'), {}},
    };
    for (const auto& [report, text] : cases) EXPECT_EQ(shown(report), text) << report;
}

TEST_F(ProgramStatus, answersWithTheTerminatorOfTheQuestion) {
    EXPECT_EQ(after("?"), "\033]7501;?\033\\");
    EXPECT_EQ(host.after("\033]7501;?\a"), "\033]7501;?\a");
}

TEST_F(ProgramStatus, takesBackWhatIsBelowAPath) {
    for (const char* id : {"a", "a/b", "a/b/c", "ab", "c"}) after("state=idle:id=" + std::string(id));
    // Takes a, a/b and a/b/c but leaves ab, because whole parts of the path are compared and not
    // just the first letters.
    EXPECT_EQ(after("state=clear:id=a"), "{status of 2}");
    EXPECT_EQ(ids(), (std::vector<std::string>{"ab", "c"}));
    EXPECT_EQ(after("state=clear:id=a"), "");
    EXPECT_EQ(after("state=clear"), "{status of 0}");
}

TEST_F(ProgramStatus, findsTheAppUpThePath) {
    after("state=idle:app=shell");
    after("state=idle:id=a:app=make");
    after("state=idle:id=a/b/c");
    after("state=idle:id=z/b");
    const auto app = [&](std::string_view id) {
        return host.terminal->programStatus.record(id)->effectiveApp;
    };
    // There is no record for a/b, so the search passes over it and finds make at a. For z/b there
    // is no z either, and the record with the empty id supplies shell.
    EXPECT_EQ(app("a/b/c"), "make");
    EXPECT_EQ(app("z/b"), "shell");
    EXPECT_EQ(app("a"), "make");
    EXPECT_EQ(host.terminal->programStatus.record("a/b"), std::nullopt);
}

TEST_F(ProgramStatus, keepsTheLatest) {
    for (int i = 0; i < 256; ++i) after("state=idle:id=" + std::to_string(i));
    // A new report moves its record to the end. The next id would make 257 records, and the
    // oldest, now 1, is dropped, which puts 2 in front.
    after("state=done:id=0");
    EXPECT_EQ(after("state=idle:id=new"), "{status of 256}");
    EXPECT_EQ(ids().front(), "2");
    EXPECT_EQ(host.terminal->programStatus.record("0")->state, State::done);
}

TEST_F(ProgramStatus, forgetsUnfinishedWorkAtANewPrompt) {
    for (const char* state : {"idle", "working", "done", "blocked", "error"})
        after("id=" + std::string(state) + ":state=" + state);
    EXPECT_EQ(host.after("\033]133;N\a"), "");
    // The new prompt removes the records that are working or blocked. The second A finds none of
    // these left and tells the host nothing.
    EXPECT_EQ(host.after("x\r\n\033]133;A\a"), "{status of 3}");
    EXPECT_EQ(ids(), (std::vector<std::string>{"idle", "done", "error"}));
    EXPECT_EQ(host.after("\033]133;A\a"), "");
}

} // namespace
} // namespace cobaltine
