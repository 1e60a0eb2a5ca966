#include "engine/terminal/TerminalOscEventDispatcher.h"

#include <gtest/gtest.h>
#include <semaphore>
#include <string>

using namespace cobaltine;

namespace {

/// A dispatcher whose last observer tells when everything published before has been delivered.
class OscEvents : public ::testing::Test {
  protected:
    static constexpr std::int64_t lastCode = -1;

    void publish(std::int64_t code) { dispatcher_.publish(code, {}, {}); }
    void deliver() {
        std::binary_semaphore delivered{0};
        const auto last = dispatcher_.observe({{lastCode}}, [&](const auto&) { delivered.release(); });
        publish(lastCode);
        delivered.acquire();
    }
    auto noteAs(char name) {
        return [this, name](const TerminalOscEvent& event) {
            if (event.code != lastCode) heard_ += name + std::to_string(event.code) + " ";
        };
    }

    TerminalOscEventDispatcher dispatcher_;
    std::string heard_;
};

} // namespace

TEST_F(OscEvents, reachEveryObserverOfTheirCodeInOrder) {
    const auto all = dispatcher_.observe({}, noteAs('a'));
    const auto some = dispatcher_.observe({{2, 7577}}, noteAs('s'));
    const auto none = dispatcher_.observe({{}}, noteAs('n'));
    for (const std::int64_t code : {2, 7, 7577}) publish(code);
    deliver();
    EXPECT_EQ(heard_, "a2 s2 a7 a7577 s7577 ");
}

TEST_F(OscEvents, carryTheirOwnPayload) {
    TerminalOscEvent heard;
    const auto observation =
        dispatcher_.observe({{2}}, [&](const TerminalOscEvent& event) { heard = event; });
    std::uint8_t payload[] = {'h', 'i'};
    dispatcher_.publish(2, payload, {.col = 3, .row = 4});
    payload[0] = 0;
    deliver();
    EXPECT_EQ(heard, (TerminalOscEvent{2, {'h', 'i'}, {.col = 3, .row = 4}}));
}

TEST_F(OscEvents, reachNobodyWhoCancelledBeforeDelivery) {
    std::unique_ptr<TerminalOscObservation> dropped;
    const auto first = dispatcher_.observe({{1}}, [&](const TerminalOscEvent&) { dropped.reset(); });
    dropped = dispatcher_.observe({}, noteAs('d'));
    const auto cancelled = dispatcher_.observe({}, noteAs('c'));
    cancelled->cancel();
    cancelled->cancel();
    publish(1);
    publish(2);
    deliver();
    EXPECT_EQ(heard_, "");
}

TEST_F(OscEvents, outliveTheirTerminal) {
    std::binary_semaphore terminalIsGone{0};
    std::binary_semaphore delivered{0};
    auto dispatcher = std::make_unique<TerminalOscEventDispatcher>();
    const auto observation = dispatcher->observe({}, [&](const TerminalOscEvent& event) {
        if (event.code == 1) terminalIsGone.acquire();
        if (event.code == 2) delivered.release();
    });
    dispatcher->publish(1, {}, {});
    dispatcher->publish(2, {}, {});
    dispatcher.reset();
    terminalIsGone.release();
    delivered.acquire();
}
