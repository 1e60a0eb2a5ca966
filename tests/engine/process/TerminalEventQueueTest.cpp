#include "engine/process/TerminalEventQueue.h"

#include "platform/ManualQueue.h"

#include <gtest/gtest.h>
#include <thread>
#include <vector>

using namespace cobaltine;
using Events = std::vector<TerminalEvent>;

namespace {

struct TerminalEventQueueTest : testing::Test {
    void configure(bool canDeliverInline) {
        events.configure([this](TerminalEvent event) { received.push_back(event); },
                         [=] { return canDeliverInline; });
    }
    void postFromAnotherThread(const Events& posted) {
        std::thread([&] {
            for (const TerminalEvent event : posted) events.post(event);
        }).join();
    }

    const std::shared_ptr<platform::ManualQueue> mainQueue = std::make_shared<platform::ManualQueue>();
    TerminalEventQueue events{mainQueue};
    Events received;
};

} // namespace

TEST_F(TerminalEventQueueTest, deliversEachEventOnceInItsOrder) {
    configure(true);
    postFromAnotherThread({TerminalEvent::mousePointerShapeChanged, TerminalEvent::bell, TerminalEvent::bell,
                           TerminalEvent::bufferActivated});
    EXPECT_EQ(mainQueue->turn(), 1);
    EXPECT_EQ(received, (Events{TerminalEvent::bufferActivated, TerminalEvent::bell,
                                TerminalEvent::mousePointerShapeChanged}));
}

TEST_F(TerminalEventQueueTest, deliversWithinAPostOnTheMainQueueWhatWaitsAsWell) {
    configure(true);
    postFromAnotherThread({TerminalEvent::bell});
    events.post(TerminalEvent::mouseModeChanged);
    EXPECT_EQ(received, (Events{TerminalEvent::mouseModeChanged, TerminalEvent::bell}));
    mainQueue->turn();
    EXPECT_EQ(received.size(), 2);
}

TEST_F(TerminalEventQueueTest, waitsForTheMainQueueWhenTheOwnerCannotTakeItNow) {
    configure(false);
    events.post(TerminalEvent::bell);
    EXPECT_TRUE(received.empty());
    mainQueue->turn();
    EXPECT_EQ(received, Events{TerminalEvent::bell});
}
