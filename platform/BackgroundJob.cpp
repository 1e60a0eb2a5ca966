#include "platform/BackgroundJob.h"

#include "platform/Thread.h"

namespace platform {

void runInBackground(std::string threadName, Job job) {
    startThread([name = std::move(threadName), job = std::move(job)]() mutable {
        nameCurrentThread(std::move(name));
        job();
    });
}

} // namespace platform
