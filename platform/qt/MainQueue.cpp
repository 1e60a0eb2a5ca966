#include "platform/qt/MainQueue.h"

#include <QBasicTimer>
#include <QCoreApplication>
#include <QEvent>
#include <QThread>
#include <algorithm>

namespace platform {

/// Rings in the event loop of the main thread. Other threads can't set it, so they post an event that does.
class MainQueue::Alarm final : public QObject {
  public:
    explicit Alarm(MainQueue& queue) : queue_(queue) {}

    /// May ring early: a timer of Qt's can't wait for months.
    void set(Duration delay) {
        const auto wait = std::chrono::ceil<std::chrono::milliseconds>(std::max(delay, Duration::zero()));
        timer_.start(static_cast<int>(std::min(wait, std::chrono::milliseconds(1h)).count()),
                     Qt::PreciseTimer, this);
    }
    void turnOff() { timer_.stop(); }

  private:
    void timerEvent(QTimerEvent*) override { queue_.runNext(); }
    void customEvent(QEvent*) override { queue_.setAlarm(); }

    MainQueue& queue_;
    QBasicTimer timer_;
};

MainQueue::MainQueue() : alarm_(std::make_unique<Alarm>(*this)) {}

MainQueue::~MainQueue() = default;

void MainQueue::async(Job job) {
    {
        std::lock_guard lock(mutex_);
        jobs_.add(std::move(job));
    }
    wake();
}

Queue::Delayed MainQueue::at(Instant time, Job job) {
    std::unique_lock lock(mutex_);
    const Delayed id = jobs_.add(time, std::move(job));
    lock.unlock();
    wake();
    return id;
}

bool MainQueue::cancel(Delayed job) {
    return jobs_.cancel(job, mutex_);
}

bool MainQueue::isCurrent() const {
    return alarm_->thread() == QThread::currentThread();
}

void MainQueue::wake() {
    if (isCurrent()) {
        setAlarm();
    } else {
        QCoreApplication::postEvent(alarm_.get(), new QEvent(QEvent::User));
    }
}

void MainQueue::setAlarm() {
    std::lock_guard lock(mutex_);
    if (jobs_.hasDue()) {
        alarm_->set(Duration::zero());
    } else if (const auto next = jobs_.nextTime()) {
        alarm_->set(*next - Clock::now());
    } else {
        alarm_->turnOff();
    }
}

void MainQueue::runNext() {
    std::unique_lock lock(mutex_);
    Job job = jobs_.takeNext(Clock::now());
    lock.unlock();
    setAlarm(); // before the job, which may run an event loop of its own
    if (job) job();
}

} // namespace platform
