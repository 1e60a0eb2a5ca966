#pragma once

#include "platform/Descriptor.h"
#include "platform/Queue.h"

#include <span>

namespace platform {

/// Writes blocks of bytes to a descriptor in the order of the calls, without ever holding up the caller.
///
/// A reader that doesn't read lets at most `maximumWaiting` bytes of memory and one block pile up.
class WriteChannel {
  public:
    struct Result {
        std::size_t written = 0;
        int error = 0; ///< an errno; 0 when the whole block was written
    };
    using Report = std::move_only_function<void(Result)>;

    static constexpr std::size_t maximumWaiting = std::size_t{64} << 20;

    /// The descriptor becomes non-blocking. The reports come on the queue, where also whatever the descriptor
    /// doesn't take at once is written.
    WriteChannel(Descriptor descriptor, std::shared_ptr<Queue> queue);
    ~WriteChannel() { stop(); }
    WriteChannel(const WriteChannel&) = delete;
    WriteChannel& operator=(const WriteChannel&) = delete;

    /// Reports once, when the block is written or has failed. When too much waits, it is refused with ENOBUFS
    /// before this returns: reports on their way would pile up, too.
    void write(std::span<const std::uint8_t> bytes, Report report);

    /// Drops with ECANCELED what is not written yet and closes the descriptor.
    void stop();

  private:
    struct Core;
    std::shared_ptr<Core> core_;
};

} // namespace platform
