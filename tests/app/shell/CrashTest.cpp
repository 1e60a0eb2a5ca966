#include "platform/File.h"

#include <QCoreApplication>
#include <QProcess>
#include <gtest/gtest.h>
#include <sys/resource.h>

TEST(Crash, writesNoMemoryToDisk) {
    QProcess program;
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("ASAN_OPTIONS", "disable_coredump=0"); // or the sanitizer forbids them itself
    program.setProcessEnvironment(environment);
    program.setChildProcessModifier([] {
        rlimit limit{};
        getrlimit(RLIMIT_CORE, &limit);
        limit.rlim_cur = limit.rlim_max;
        setrlimit(RLIMIT_CORE, &limit);
    });
    rlimit own{};
    getrlimit(RLIMIT_CORE, &own);
    if (own.rlim_max == 0) GTEST_SKIP() << "no program may write any here";

    program.start(QCoreApplication::applicationDirPath() + "/tidewell", {"--selftest"});
    ASSERT_TRUE(program.waitForReadyRead());
    const auto limits = platform::readFile("/proc/" + std::to_string(program.processId()) + "/limits");
    program.waitForFinished();
    ASSERT_TRUE(limits);
    EXPECT_TRUE(limits->contains("Max core file size        0                    0 ")) << *limits;
}
