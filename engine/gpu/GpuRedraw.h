#pragma once

#include "engine/model/Locked.h"

#include <atomic>
#include <functional>

namespace cobaltine {

/// Remembers that a frame was wanted while another one was on the GPU. Shared with the GPU's thread.
struct GpuRedraw {
    std::atomic<bool> isPending = false;
    LockedVoidCallback wanted; ///< asks the view for a new frame; called without any lock

    void frameEnded() {
        if (isPending.exchange(false)) wanted.invoke();
    }
};

} // namespace cobaltine
