#include "engine/model/TimerQueue.h"

#include "platform/SerialQueue.h"

namespace cobaltine {

const std::shared_ptr<platform::Queue>& ioTimerQueue() {
    static const auto& queue =
        *new std::shared_ptr<platform::Queue>(std::make_shared<platform::SerialQueue>("cobaltine-io-timers"));
    return queue;
}

} // namespace cobaltine
