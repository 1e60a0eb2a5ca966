#include "app/tools/SelfTest.h"

#include "engine/model/Color.h"
#include "engine/model/TerminalLock.h"
#include "platform/Regex.h"
#include "platform/SerialQueue.h"
#include "platform/Text.h"

#include <cstdio>
#include <thread>

namespace tidewell {

namespace {

using namespace platform;

bool queueKeepsOrder() {
    SerialQueue queue("selftest");
    std::string order;
    queue.after(1ms, [&] { order += 'c'; });
    queue.async([&] { order += 'a'; });
    queue.sync([&] { order += 'b'; });
    std::this_thread::sleep_for(20ms);
    return queue.sync([&] { return order; }) == "abc";
}

bool expressionsFindCyrillic() {
    const auto expression = Regex::compile("пароль.*:", {.caseInsensitive = true});
    return expression && expression->matcher(utf16FromUtf8("Введите ПАРОЛЬ root:")).find();
}

bool lockAdmitsOneAtATime() {
    cobaltine::TerminalLock lock;
    int count = 0;
    const auto work = [&] {
        for (int i = 0; i < 10'000; ++i) lock.withLock([&] { ++count; });
    };
    std::thread other(work);
    work();
    other.join();
    return count == 20'000;
}

bool paletteHas256Colors() {
    const auto palette = cobaltine::Color::xtermAnsi256Palette(cobaltine::Color::terminalAppColors);
    return palette.size() == 256 && palette[196].formatted() == "rgb:ffff/0000/0000";
}

const SelfTest::Check checks[] = {
    {"queue", queueKeepsOrder},
    {"regular expressions", expressionsFindCyrillic},
    {"terminal lock", lockAdmitsOneAtATime},
    {"palette", paletteHas256Colors},
};

} // namespace

bool SelfTest::run() {
    return run(checks);
}

bool SelfTest::run(std::span<const Check> list) {
    int failed = 0;
    for (const Check& check : list) {
        const bool passed = check.passes();
        std::printf("%s%.*s\n", passed ? "ok   " : "FAIL ", static_cast<int>(check.label.size()),
                    check.label.data());
        std::fflush(stdout);
        if (!passed) ++failed;
    }
    if (failed == 0) {
        std::puts("\nselftest: all passed");
    } else {
        std::printf("\nselftest: %d FAILED\n", failed);
    }
    return failed == 0;
}

} // namespace tidewell
