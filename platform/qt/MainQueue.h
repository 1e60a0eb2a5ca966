#pragma once

#include "platform/JobList.h"

#include <memory>
#include <mutex>

namespace platform {

/// The main queue of a program that runs Qt's event loop. Its jobs run there, one in each round, so that
/// windows stay alive however many there are. To be made and dropped on the main thread.
class MainQueue final : public Queue {
  public:
    MainQueue();
    ~MainQueue() override;

    void async(Job job) override;
    Delayed at(Instant time, Job job) override;
    bool cancel(Delayed job) override;
    bool isCurrent() const override;

  private:
    class Alarm;

    void wake();
    void setAlarm();
    void runNext();

    std::mutex mutex_;
    JobList jobs_;
    std::unique_ptr<Alarm> alarm_;
};

} // namespace platform
