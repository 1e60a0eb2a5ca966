#include "platform/qt/MainQueue.h"

#include <QAbstractEventDispatcher>
#include <QBasicTimer>
#include <QCoreApplication>
#include <QEvent>
#include <QThread>
#include <algorithm>
#include <utility>

namespace platform {

/// Rings in the event loop of the main thread. Other threads can't set it, so they post an event that does.
class MainQueue::Alarm final : public QObject {
  public:
    explicit Alarm(MainQueue& queue) : queue_(queue) {
        const auto* loop = QAbstractEventDispatcher::instance();
        if (loop) connect(loop, &QAbstractEventDispatcher::awake, this, [this] { hasRung_ = false; });
    }

    /// May ring early: a timer of Qt's can't wait for months.
    void set(Duration delay) {
        const auto wait = std::chrono::ceil<std::chrono::milliseconds>(std::max(delay, Duration::zero()));
        timer_.start(static_cast<int>(std::min(wait, std::chrono::milliseconds(1h)).count()),
                     Qt::PreciseTimer, this);
    }
    void turnOff() { timer_.stop(); }

  private:
    void timerEvent(QTimerEvent*) override { queue_.runNext(); }
    /// The first job of a round needs no timer, which would make it wait for the next one.
    void customEvent(QEvent*) override {
        std::exchange(hasRung_, true) ? queue_.setAlarm() : queue_.runNext();
    }

    MainQueue& queue_;
    QBasicTimer timer_;
    bool hasRung_ = true;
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
