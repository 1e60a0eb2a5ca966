#pragma once

#include "engine/model/Locked.h"

#include <atomic>
#include <functional>

namespace cobaltine {

/// What the end of a frame sets off. Shared with the GPU's thread, which calls both without any lock: they
/// may only post something.
struct GpuRedraw {
    std::atomic<bool> isPending = false; ///< a frame was wanted while another one was on the GPU
    LockedVoidCallback wanted;           ///< asks the view for a new frame
    LockedVoidCallback lost;             ///< the device draws nothing any more

    void frameEnded() {
        if (isPending.exchange(false)) wanted.invoke();
    }
};

} // namespace cobaltine
