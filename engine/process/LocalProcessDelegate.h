#pragma once

#include "engine/model/Bytes.h"
#include "engine/process/LocalProcessError.h"

#include <optional>
#include <sys/ioctl.h>

namespace cobaltine {

class LocalProcess;

/// The owner of a child: gives it a window size, and hears its output and its end.
class LocalProcessDelegate {
  public:
    virtual ~LocalProcessDelegate() = default;

    /// The child has ended; there is no exit code when a signal ended it. A new one may be started from here.
    virtual void processTerminated(LocalProcess& source, std::optional<int> exitCode) = 0;

    /// No child was started. By default the terminal shows why, as if a program had said it.
    virtual void processFailedToStart(LocalProcess& source, const LocalProcessError& error);

    /// Output of the child, lent for the length of the call. The child's next output waits for it to return.
    virtual void dataReceived(Bytes data) = 0;

    /// The size of the terminal that a child is about to be started on.
    virtual winsize getWindowSize() = 0;
};

} // namespace cobaltine
