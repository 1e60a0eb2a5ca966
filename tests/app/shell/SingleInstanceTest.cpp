#include "app/shell/SingleInstance.h"

#include <QCoreApplication>
#include <chrono>
#include <future>
#include <gtest/gtest.h>
#include <thread>

using namespace tidewell;
using namespace std::chrono_literals;

namespace {

/// Stands for a second program: it has no part in the event loop of the first.
std::future<int> startAgain(const Surroundings& surroundings, const LaunchToken& token = {}) {
    return std::async(std::launch::async, [&surroundings, token] {
        const auto taken = SingleInstance::take(surroundings, token);
        return taken ? -1 : taken.error();
    });
}

int outcome(std::future<int> start) {
    while (start.wait_for(5ms) != std::future_status::ready) QCoreApplication::processEvents();
    return start.get();
}

} // namespace

TEST(SingleInstance, bringsTheFirstProgramsWindowToTheFront) {
    const FreshSurroundings fresh;
    Surroundings surroundings = *fresh;
    surroundings.applicationFolder /= std::string(150, 'x'); // longer than a socket's path may be
    std::filesystem::create_directory(surroundings.applicationFolder);
    for (int run = 0; run < 2; ++run) {
        auto first = SingleInstance::take(surroundings, {});
        ASSERT_TRUE(first);
        auto second = startAgain(surroundings, {"may I?", "menu_TIME77"});
        std::this_thread::sleep_for(50ms); // it comes while the first one still begins
        std::vector<std::string> heard;
        first->onFurtherStart(
            [&](const LaunchToken& token) { heard.push_back(token.activation + ", " + token.startupId); });
        EXPECT_EQ(outcome(std::move(second)), 0);
        EXPECT_EQ(heard, std::vector<std::string>{"may I?, menu_TIME77"});
        testing::internal::CaptureStdout();
        EXPECT_EQ(outcome(startAgain(surroundings)), 0);
        EXPECT_TRUE(testing::internal::GetCapturedStdout().contains("уже открыт"));
        EXPECT_EQ(heard.back(), ", ");
    }
}

TEST(SingleInstance, takesThePlaceOfOneThatEnds) {
    const FreshSurroundings surroundings;
    auto first = std::make_unique<SingleInstance>(*SingleInstance::take(*surroundings, {}));
    auto second = startAgain(*surroundings);
    EXPECT_EQ(second.wait_for(50ms), std::future_status::timeout);
    first.reset();
    EXPECT_EQ(second.get(), -1);
}

TEST(SingleInstance, saysWhenTheOtherDoesNotAnswer) {
    const FreshSurroundings surroundings;
    auto first = SingleInstance::take(*surroundings, {});
    ASSERT_TRUE(first);
    first->onFurtherStart([](const LaunchToken&) { FAIL() << "its event loop stands still"; });
    testing::internal::CaptureStderr();
    EXPECT_EQ(startAgain(*surroundings).get(), 1);
    EXPECT_TRUE(testing::internal::GetCapturedStderr().contains("уже работает"));
}
