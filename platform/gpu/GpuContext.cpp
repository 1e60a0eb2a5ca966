#include "platform/gpu/GpuContext.h"

#include "platform/Thread.h"
#include "platform/gpu/GlContext.h"
#include "platform/gpu/GpuJobs.h"

#include <future>
#include <system_error>
#include <utility>

namespace platform {

namespace {

/// Runs the body on the GPU's thread and returns its result; an empty one when the program is ending.
template <typename Body>
auto answerOf(GpuJobs& jobs, Body body) -> decltype(body()) {
    std::promise<decltype(body())> promise;
    auto answer = promise.get_future();
    jobs.add([&body, promise = std::move(promise)]() mutable { promise.set_value(body()); });
    try {
        return answer.get();
    } catch (const std::future_error&) { // the job was dropped
        return {};
    }
}

} // namespace

GpuContext::GpuContext() : jobs_(std::make_shared<GpuJobs>()) {
    thread_ = std::thread([this] {
        nameCurrentThread("cobaltine.gpu");
        yieldToOtherThreads(); // without a card, the driver's threads would keep all processors busy
        jobs_->run([this] { gl_.reset(); });
        static_cast<void>(gl_.release()); // left over when the program ended first, and the driver with it
    });
}

GpuContext::~GpuContext() {
    jobs_->end();
    thread_.join();
}

std::expected<std::unique_ptr<GpuContext>, GpuContext::Failure>
GpuContext::make(std::span<const GpuProgram> programs) {
    std::unique_ptr<GpuContext> context;
    try {
        context.reset(new GpuContext);
    } catch (const std::system_error&) { // there is no room for another thread
        return std::unexpected(Failure{Failure::Kind::noDevice, {}});
    }
    auto failure = answerOf(*context->jobs_, [&]() -> std::optional<Failure> {
        context->gl_ = GlContext::make();
        if (!context->gl_) return Failure{Failure::Kind::noDevice, {}};
        context->device_ = context->gl_->device();
        context->largestTexture_ = context->gl_->largestTexture();
        for (const GpuProgram& program : programs)
            if (auto error = context->gl_->add(program))
                return Failure{Failure::Kind::badProgram, std::move(*error)};
        return std::nullopt;
    });
    if (failure) return std::unexpected(std::move(*failure));
    GpuJobs::endWithProgram();
    return context;
}

std::shared_ptr<GpuTexture> GpuContext::makeTexture(GpuTexture::Format format, int width, int height) {
    return std::shared_ptr<GpuTexture>(new GpuTexture(jobs_, format, width, height));
}

std::shared_ptr<GpuBuffer> GpuContext::makeBuffer(std::size_t floats) {
    return std::shared_ptr<GpuBuffer>(new GpuBuffer(jobs_, floats));
}

bool GpuContext::enlarge(GpuTexture& texture, int width, int height) {
    return answerOf(*jobs_, [&] { return gl_->enlarge(texture, width, height); });
}

void GpuContext::commit(GpuFrame frame) {
    jobs_->add([this, frame = std::move(frame)]() mutable {
        const bool isDrawn = gl_->draw(frame);
        auto whenDone = std::move(frame.whenDone);
        frame = {};
        if (whenDone) whenDone(isDrawn);
    });
}

void GpuContext::wait() {
    answerOf(*jobs_, [] { return true; });
}

void GpuContext::lose() {
    jobs_->add([this] { gl_->lose(); });
}

} // namespace platform
