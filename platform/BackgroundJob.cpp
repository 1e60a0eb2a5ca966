#include "platform/BackgroundJob.h"

#include "platform/Thread.h"

#include <thread>

namespace platform {

void runInBackground(std::string threadName, Job job) {
    std::thread([name = std::move(threadName), job = std::move(job)]() mutable {
        nameCurrentThread(std::move(name));
        job();
    }).detach();
}

} // namespace platform
