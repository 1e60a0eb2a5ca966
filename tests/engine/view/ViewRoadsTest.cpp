#include "engine/view/CaretBlink.h"
#include "engine/view/ViewCalls.h"
#include "engine/view/ViewGeometry.h"
#include "engine/view/ViewInput.h"
#include "platform/ManualQueue.h"

#include <cmath>
#include <gtest/gtest.h>
#include <thread>

namespace cobaltine {
namespace {

using platform::ManualQueue;

Bytes bytesOf(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

std::string textOf(Bytes bytes) {
    return {bytes.begin(), bytes.end()};
}

TEST(ViewInput, deliversPieceByPieceInTheUsersOrder) {
    const auto queue = std::make_shared<ManualQueue>();
    std::vector<std::string> taken;
    ViewInput* road = nullptr;
    ViewInput input(queue, [&](Bytes bytes) {
        taken.push_back(textOf(bytes));
        if (taken.back() != "ask") return;
        road->send(bytesOf("nested"));
        EXPECT_EQ(taken.size(), 1) << "a piece came inside another one";
    });
    road = &input;

    input.send(bytesOf("ask"));
    EXPECT_EQ(taken, (std::vector<std::string>{"ask", "nested"})) << "nothing waited, so nothing may wait";

    taken.clear();
    std::thread([&] {
        for (const char* text : {"1", "2", "3"}) input.send(bytesOf(text));
    }).join();
    input.send(bytesOf("4"));
    input.send({});
    EXPECT_TRUE(taken.empty());
    queue->turnUntil([&] { return taken.size() == 5; });
    EXPECT_EQ(taken, (std::vector<std::string>{"1", "2", "3", "4", ""}));
}

TEST(ViewInput, knowsTheKeyThatItDelivers) {
    const auto queue = std::make_shared<ManualQueue>();
    std::vector<int> seen;
    ViewInput* road = nullptr;
    ViewInput input(queue, [&](Bytes) {
        const KeyInDelivery* key = road->keyInDelivery();
        seen.push_back(!key ? 0 : key->isRepeat ? 2 : 1);
    });
    road = &input;
    input.send(bytesOf("a"), KeyInDelivery{});
    input.send(bytesOf("a"), KeyInDelivery{.event = {}, .isRepeat = true});
    input.send(bytesOf("pasted"));
    EXPECT_EQ(seen, (std::vector{1, 2, 0}));
    EXPECT_EQ(input.keyInDelivery(), nullptr);
}

TEST(ViewCalls, aFloodOfOneKindKeepsItsNewestAndLeavesTheOthersAlone) {
    const auto queue = std::make_shared<ManualQueue>();
    const auto token = std::make_shared<ViewToken>();
    TerminalView view;
    token->view = &view;
    ViewCalls calls(token, queue);
    std::vector<int> titles;
    int directories = 0;
    const auto post = [&](int number, std::size_t size) {
        calls.post(ViewCalls::Kind::title, size, [&, number](TerminalView&) { titles.push_back(number); });
    };

    for (int number = 0; number < 100'000; ++number) post(number, 10);
    calls.post(ViewCalls::Kind::directory, 10, [&](TerminalView&) { ++directories; });
    queue->turnUntil([&] { return directories == 1; });
    EXPECT_EQ(titles.size(), 64);
    EXPECT_EQ(titles.front(), 0);
    EXPECT_EQ(titles.back(), 99'999);

    titles.clear();
    post(1, 2 << 20);
    post(2, 2 << 20); // takes the first one's place
    queue->turnUntil([&] { return !titles.empty(); });
    post(3, 10);
    post(4, 10);
    queue->turnUntil([&] { return titles.size() == 3; });
    EXPECT_EQ(titles, (std::vector{2, 3, 4}));

    post(5, 10);
    token->view = nullptr;
    bool isPast = false;
    queue->async([&] { isPast = true; });
    queue->turnUntil([&] { return isPast; });
    EXPECT_EQ(titles.size(), 3) << "a view that is gone was called";
}

TEST(ViewGeometry, countsCellsInDevicePixels) {
    struct Case {
        double scale;
        std::int64_t cellWidth;
        double width; ///< of the view, in points
        std::int64_t cols;
    };
    const Case cases[] = {
        {1, 8, 640, 80},    {1, 8, 639, 79},       {1.25, 11, 880, 100}, // 880 / 8.8 is 99.99999999999999
        {1.5, 8, 534, 100}, {1.75, 14, 1000, 125}, {2, 16, 640, 80},
        {1, 8, 3, 2}, // no terminal is narrower
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(testing::Message() << each.width << " points at scale " << each.scale);
        const ViewGeometry geometry{.scale = each.scale,
                                    .cell = {static_cast<double>(each.cellWidth) / each.scale, 16},
                                    .cellPixels = {.width = each.cellWidth, .height = 16}};
        EXPECT_EQ(geometry.grid({.width = each.width, .height = 1}).cols, each.cols);
        EXPECT_EQ(geometry.grid({.width = each.width, .height = 1}).rows, 1);
        const platform::Size exact = geometry.sizeFor({.cols = each.cols, .rows = 24});
        EXPECT_EQ(geometry.grid(exact), (FrameTerminalSize{.cols = each.cols, .rows = 24}));
    }
}

TEST(CaretBlink, isSolidAfterAKeyAndFadesAtOnceAfterTheFocusCame) {
    using namespace std::chrono_literals;
    const platform::Instant now{};
    CaretBlink blink;
    blink.start(now);
    EXPECT_LT(blink.opacity(now + 350ms), 1);
    EXPECT_NEAR(blink.opacity(now + 700ms), 0, 1e-9);
    EXPECT_NEAR(blink.opacity(now + 1400ms), 1, 1e-9);
    blink.restart(now);
    EXPECT_EQ(blink.opacity(now + 700ms), 1);
    EXPECT_NEAR(blink.opacity(now + 1400ms), 0, 1e-9);
}

TEST(CaretBlink, tellsWhenItChangesNext) {
    using namespace std::chrono_literals;
    CaretBlink blink;
    platform::Instant now{};
    blink.restart(now);
    const platform::Instant end = now + 700ms + 1400ms;
    int changes = 0;
    for (; blink.nextChange(now) < end; ++changes) {
        const platform::Instant next = blink.nextChange(now);
        EXPECT_EQ(blink.opacity(next - 1ns), blink.opacity(now));
        EXPECT_EQ(std::abs(blink.opacity(next) - blink.opacity(now)), 1.0 / 8);
        now = next;
    }
    EXPECT_EQ(changes, 16);
}

} // namespace
} // namespace cobaltine
