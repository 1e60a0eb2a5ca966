#pragma once

namespace platform {

/// The device that draws for the whole process, without a window system.
namespace EglDisplay {

/// A context of OpenGL ES 3 that is current on this thread; null where no device gives one.
void* makeContext();
/// Takes it off this thread and ends it.
void endContext(void* context);

} // namespace EglDisplay

} // namespace platform
