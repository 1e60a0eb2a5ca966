#pragma once

#include "engine/model/Bytes.h"
#include "platform/Descriptor.h"
#include "platform/Time.h"

#include <memory>

namespace cobaltine {

class TerminalIOPipeline;
class TerminalIOPipelineWorker;

/// Takes what a pipeline reads, one batch after the other, on the pipeline's delivery thread.
class TerminalIOPipelineDelegate {
  public:
    virtual ~TerminalIOPipelineDelegate() = default;

    /// 1 to 65536 bytes, lent for the length of the call. Nothing more is delivered before it returns.
    virtual void ioPipelineDidRead(const TerminalIOPipeline& pipeline, Bytes batch) = 0;

    /// The stream ended by itself. Not told after a drain or a stop.
    virtual void ioPipelineDidFinish(const TerminalIOPipeline& pipeline) = 0;
};

/// Reads the output of a child from the primary side of its pseudo-terminal and hands it on in batches.
///
/// One thread reads into a ring of slots, another hands the slots to the delegate where they stand. The echo
/// of a key comes at once; a stream of small writes comes in fewer, larger batches. Nobody waits when the
/// pipeline is released: its threads end by themselves, and the delegate hears nothing more.
class TerminalIOPipeline : public std::enable_shared_from_this<TerminalIOPipeline> {
  public:
    TerminalIOPipeline(platform::Descriptor primary, std::weak_ptr<TerminalIOPipelineDelegate> delegate);
    ~TerminalIOPipeline();
    TerminalIOPipeline(const TerminalIOPipeline&) = delete;
    TerminalIOPipeline& operator=(const TerminalIOPipeline&) = delete;

    /// Starts the threads, once. When that cannot be, the delegate hears at once that the stream ended.
    void start();

    /// Delivers what the terminal still holds, without waiting for more, and ends; at the deadline it ends
    /// whatever is left.
    void requestDrain(platform::Instant deadline);

    /// Ends without reading more.
    void stop();

    /// Whether the threads have ended by the deadline. False at once on one of them, which cannot wait for
    /// itself.
    bool waitForThreads(platform::Instant deadline = platform::Instant::max());

  private:
    const std::shared_ptr<TerminalIOPipelineWorker> worker_;
};

} // namespace cobaltine
