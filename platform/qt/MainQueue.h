#pragma once

#include "platform/Queue.h"

#include <memory>

namespace platform {

/// The main queue of a program that runs Qt's event loop. Its jobs run there, one in each round, so that
/// windows stay alive however many there are. To be made on the main thread; the last to let go of it may be
/// any.
class MainQueue final : public Queue {
  public:
    MainQueue();

    void async(Job job) override;
    Delayed at(Instant time, Job job) override;
    bool cancel(Delayed job) override;
    bool isCurrent() const override;

  private:
    class Rounds;
    /// Leaves them to the main thread, which may be at work there.
    struct End {
        void operator()(Rounds* rounds) const;
    };

    const std::unique_ptr<Rounds, End> rounds_;
};

} // namespace platform
