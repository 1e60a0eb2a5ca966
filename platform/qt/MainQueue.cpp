#include "platform/qt/MainQueue.h"

#include "platform/JobList.h"

#include <QAbstractEventDispatcher>
#include <QBasicTimer>
#include <QCoreApplication>
#include <QEvent>
#include <QThread>
#include <algorithm>
#include <mutex>
#include <utility>

namespace platform {

/// Lives in the event loop of the main thread and runs the jobs there. Other threads can't set its timer, so
/// they post an event that does.
class MainQueue::Rounds final : public QObject {
  public:
    Rounds() {
        const auto* loop = QAbstractEventDispatcher::instance();
        if (loop) connect(loop, &QAbstractEventDispatcher::awake, this, [this] { hasRun_ = false; });
    }

    void add(Job job) {
        {
            std::lock_guard lock(mutex_);
            jobs_.add(std::move(job));
        }
        wake();
    }
    Delayed add(Instant time, Job job) {
        std::unique_lock lock(mutex_);
        const Delayed id = jobs_.add(time, std::move(job));
        lock.unlock();
        wake();
        return id;
    }
    bool cancel(Delayed job) { return jobs_.cancel(job, mutex_); }

    /// No job runs from now on.
    void stop() {
        std::lock_guard lock(mutex_);
        isOver_ = true;
    }

  private:
    void timerEvent(QTimerEvent*) override { runNext(); }
    /// The first job of a round needs no timer, which would make it wait for the next one.
    void customEvent(QEvent*) override { std::exchange(hasRun_, true) ? setTimer() : runNext(); }

    void wake() {
        if (thread() == QThread::currentThread()) {
            setTimer();
        } else {
            QCoreApplication::postEvent(this, new QEvent(QEvent::User));
        }
    }

    void setTimer() {
        std::lock_guard lock(mutex_);
        const auto next = jobs_.nextTime();
        if (isOver_ || (!jobs_.hasDue() && !next)) return timer_.stop();
        const Duration delay = jobs_.hasDue() ? Duration::zero() : *next - Clock::now();
        const auto wait = std::chrono::ceil<std::chrono::milliseconds>(std::max(delay, Duration::zero()));
        // It may ring early: a timer of Qt's can't wait for months.
        timer_.start(static_cast<int>(std::min(wait, std::chrono::milliseconds(1h)).count()),
                     Qt::PreciseTimer, this);
    }

    void runNext() {
        std::unique_lock lock(mutex_);
        Job job = isOver_ ? Job() : jobs_.takeNext(Clock::now());
        lock.unlock();
        setTimer(); // before the job, which may run an event loop of its own
        if (job) job();
    }

    std::mutex mutex_;
    JobList jobs_;
    bool isOver_ = false;
    QBasicTimer timer_;
    bool hasRun_ = true;
};

void MainQueue::End::operator()(Rounds* rounds) const {
    QCoreApplication* application = QCoreApplication::instance();
    if (!application || rounds->thread() == QThread::currentThread()) {
        delete rounds;
    } else {
        rounds->stop();
        QMetaObject::invokeMethod(application, [rounds] { delete rounds; }, Qt::QueuedConnection);
    }
}

MainQueue::MainQueue() : rounds_(new Rounds) {}

void MainQueue::async(Job job) {
    rounds_->add(std::move(job));
}

Queue::Delayed MainQueue::at(Instant time, Job job) {
    return rounds_->add(time, std::move(job));
}

bool MainQueue::cancel(Delayed job) {
    return rounds_->cancel(job);
}

bool MainQueue::isCurrent() const {
    return rounds_->thread() == QThread::currentThread();
}

} // namespace platform
