#include "engine/process/TerminalIOPipeline.h"

#include "engine/process/TerminalIOPipelineWorker.h"

namespace cobaltine {

TerminalIOPipeline::TerminalIOPipeline(platform::Descriptor primary,
                                       std::weak_ptr<TerminalIOPipelineDelegate> delegate)
    : worker_(std::make_shared<TerminalIOPipelineWorker>(std::move(primary), std::move(delegate))) {}

TerminalIOPipeline::~TerminalIOPipeline() {
    worker_->stop();
}

void TerminalIOPipeline::start() {
    worker_->start(weak_from_this());
}

void TerminalIOPipeline::requestDrain(platform::Instant deadline) {
    worker_->requestDrain(deadline);
}

void TerminalIOPipeline::stop() {
    worker_->stop();
}

bool TerminalIOPipeline::waitForThreads(platform::Instant deadline) {
    return worker_->waitForThreads(deadline);
}

} // namespace cobaltine
