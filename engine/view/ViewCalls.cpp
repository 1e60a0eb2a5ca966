#include "engine/view/ViewCalls.h"

#include "engine/model/Profiling.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/qt/MainQueue.h"

#include <utility>

namespace cobaltine {

namespace {

constexpr std::size_t maximumWaiting = 64;
constexpr std::size_t maximumWaitingBytes = 1 << 20;

/// For the profiling report.
constexpr std::array<std::string_view, ViewCalls::kindCount> callSites{
    "setTerminalTitle",
    "sizeChanged",
    "hostCurrentDirectoryUpdated",
    "send",
    "iTermContent",
    "notify",
    "progressReport",
    "clipboardCopy",
    "primarySelectionCopy",
    "clipboardRead",
};

} // namespace

// The queues are never dropped: programs that end may release a view's last parts on any thread.

const std::shared_ptr<platform::Queue>& viewCallQueue() {
    static const auto& queue = *new std::shared_ptr<platform::Queue>(std::make_shared<platform::MainQueue>());
    return queue;
}

const std::shared_ptr<platform::Queue>& viewFrameQueue() {
    static const auto& queue = *new std::shared_ptr<platform::Queue>(std::make_shared<platform::MainQueue>());
    return queue;
}

ViewCalls::ViewCalls(std::shared_ptr<const ViewToken> token, std::shared_ptr<platform::Queue> queue)
    : token_(std::move(token)), queue_(std::move(queue)) {}

void ViewCalls::post(Kind kind, std::size_t size, Body body) {
    if (TerminalProfiling::isRecording())
        TerminalProfiling::hopCounter().record(callSites[std::to_underlying(kind)]);
    auto call = std::make_shared<Call>(Call{.kind = kind, .size = size, .body = std::move(body)});
    {
        const std::lock_guard guard(state_->mutex);
        Waiting& waiting = state_->waiting[std::to_underlying(kind)];
        const auto newest = waiting.newest.lock();
        if (newest && (waiting.count >= maximumWaiting || waiting.bytes >= maximumWaitingBytes)) {
            waiting.bytes += size - newest->size;
            std::swap(*newest, *call); // the former call dies after the lock is released
            return;
        }
        waiting.newest = call;
        waiting.bytes += size;
        ++waiting.count;
    }
    queue_->async([state = state_, call, token = token_] { run(*state, *call, *token); });
}

void ViewCalls::run(State& state, Call& call, const ViewToken& token) {
    Body body;
    {
        const std::lock_guard guard(state.mutex);
        Waiting& waiting = state.waiting[std::to_underlying(call.kind)];
        body = std::move(call.body);
        waiting.bytes -= call.size;
        if (--waiting.count == 0) waiting.newest.reset();
    }
    if (!token.view) return;
    token.view->parts().counters->countMainHop();
    body(*token.view);
}

} // namespace cobaltine
