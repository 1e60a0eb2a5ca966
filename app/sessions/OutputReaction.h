#pragma once

#include "platform/Queue.h"

#include <memory>

namespace tidewell {

/// Lets the main thread look at a terminal after output, at most 50 times a second, however much comes in. It
/// always looks once more after the last output.
///
/// Copies are one and the same: the thread that reads the output has its own.
class OutputReaction {
  public:
    OutputReaction(std::shared_ptr<platform::Queue> mainQueue, platform::Job react);

    /// From any thread.
    void outputArrived() const;

  private:
    struct Shared;
    std::shared_ptr<Shared> shared_;
};

} // namespace tidewell
