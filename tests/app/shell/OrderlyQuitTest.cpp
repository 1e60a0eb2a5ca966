#include "app/shell/OrderlyQuit.h"

#include <QCoreApplication>
#include <QTimer>
#include <QtTest/qtestspontaneevent.h>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <gtest/gtest.h>
#include <unistd.h>

using namespace tidewell;

namespace {

/// Runs the program until something ends it. 10 and its status tell that it came back to `main`.
template <typename End>
[[noreturn]] void live(End end) {
    const OrderlyQuit quit([] { std::fputs("put away", stderr); });
    QTimer::singleShot(0, [&] {
        QTimer::singleShot(0, end);
        QEventLoop().exec(); // as in a menu
    });
    std::_Exit(10 + QCoreApplication::exec());
}

struct OrderlyQuitTest : testing::Test {
    OrderlyQuitTest() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

} // namespace

TEST_F(OrderlyQuitTest, comesBackToMainWhoeverAsks) {
    for (const int signal : {SIGTERM, SIGINT, SIGHUP})
        EXPECT_EXIT(live([signal] { raise(signal); }), testing::ExitedWithCode(10), "^$") << signal;
    EXPECT_EXIT(live([] {
                    raise(SIGHUP);
                    raise(SIGHUP);
                }),
                testing::ExitedWithCode(10), "^$")
        << "the terminal closes";
    EXPECT_EXIT(live([] {
                    QEvent endOfSession(QEvent::Quit);
                    QSpontaneKeyEvent::setSpontaneous(&endOfSession);
                    QCoreApplication::sendEvent(QCoreApplication::instance(), &endOfSession);
                }),
                testing::ExitedWithCode(10), "^$");
}

TEST_F(OrderlyQuitTest, putsAwayWhatMustEndWhenQtLeavesAtOnce) {
    EXPECT_EXIT(live([] { std::exit(1); }), testing::ExitedWithCode(1), "^put away$");
}

TEST_F(OrderlyQuitTest, letsASecondSignalEndAProgramThatHangs) {
    EXPECT_EXIT(live([] {
                    raise(SIGTERM);
                    raise(SIGTERM);
                }),
                testing::KilledBySignal(SIGTERM), "");
}

TEST_F(OrderlyQuitTest, goesOnWhenNobodyReadsItsOutput) {
    EXPECT_EXIT(live([] {
                    int ends[2];
                    EXPECT_EQ(pipe(ends), 0);
                    close(ends[0]);
                    EXPECT_EQ(write(ends[1], "x", 1), -1);
                    raise(SIGTERM);
                }),
                testing::ExitedWithCode(10), "^$");
}
