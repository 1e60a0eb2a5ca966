/*
 * Opens one EGL display for the process, straight from a device, and makes OpenGL ES 3 contexts on
 * it that need no surface. The first request tries the devices in turn with a trial context, and
 * the result is kept, even when there is none. Contexts are bound to the calling thread, so each
 * has to be ended on the thread that made it.
 */
#include "platform/gpu/EglDisplay.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <array>
#include <string_view>
#include <utility>

namespace platform {

namespace {

bool has(EGLDisplay display, std::string_view extension) {
    const char* const known = eglQueryString(display, EGL_EXTENSIONS);
    return known && std::string_view(known).find(extension) != std::string_view::npos;
}

EGLContext contextOf(EGLDisplay display) {
    // No surface is made, but without a surface type EGL would look for configurations that can
    // draw to windows.
    constexpr std::array wanted{EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT,
                                EGL_NONE};
    EGLConfig config = nullptr;
    EGLint count = 0;
    // The call also succeeds when nothing matches, hence the look at the count.
    if (!eglChooseConfig(display, wanted.data(), &config, 1, &count) || count == 0) return EGL_NO_CONTEXT;
    // Who is told that the device was reset can draw everything anew.
    constexpr std::array telling{EGL_CONTEXT_MAJOR_VERSION, 3,
                                 EGL_CONTEXT_OPENGL_RESET_NOTIFICATION_STRATEGY_EXT,
                                 EGL_LOSE_CONTEXT_ON_RESET_EXT, EGL_NONE};
    // A driver may name the extension and still refuse such a context; then a plain one is tried.
    if (has(display, "EGL_EXT_create_context_robustness")) {
        const EGLContext context = eglCreateContext(display, config, EGL_NO_CONTEXT, telling.data());
        if (context != EGL_NO_CONTEXT) return context;
    }
    constexpr std::array plain{EGL_CONTEXT_MAJOR_VERSION, 3, EGL_NONE};
    return eglCreateContext(display, config, EGL_NO_CONTEXT, plain.data());
}

EGLContext currentContextOf(EGLDisplay display) {
    // The API is chosen per thread and decides what kind of context eglCreateContext makes, so
    // this comes first.
    if (!eglBindAPI(EGL_OPENGL_ES_API)) return EGL_NO_CONTEXT;
    const EGLContext context = contextOf(display);
    if (context == EGL_NO_CONTEXT) return context;
    if (eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context)) return context;
    eglDestroyContext(display, context);
    return EGL_NO_CONTEXT;
}

/// The first device that gives a context. It stays open until the end of the program.
EGLDisplay firstDisplay() {
    const auto devicesOf =
        reinterpret_cast<PFNEGLQUERYDEVICESEXTPROC>(eglGetProcAddress("eglQueryDevicesEXT"));
    const auto displayOf =
        reinterpret_cast<PFNEGLGETPLATFORMDISPLAYEXTPROC>(eglGetProcAddress("eglGetPlatformDisplayEXT"));
    std::array<EGLDeviceEXT, 16> devices{};
    EGLint count = 0;
    // Either function may be missing, as both belong to extensions. At most 16 devices are
    // considered.
    if (!devicesOf || !displayOf || !devicesOf(devices.size(), devices.data(), &count)) return EGL_NO_DISPLAY;
    for (EGLint i = 0; i < count; ++i) {
        const EGLDisplay display =
            displayOf(EGL_PLATFORM_DEVICE_EXT, devices[static_cast<std::size_t>(i)], nullptr);
        if (display == EGL_NO_DISPLAY || !eglInitialize(display, nullptr, nullptr)) continue;
        const EGLContext context = currentContextOf(display);
        if (context != EGL_NO_CONTEXT) {
            // The context only proved that the device works. It is taken off the thread first,
            // since EGL puts off destroying a context while it is current.
            eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
            eglDestroyContext(display, context);
            return display;
        }
        eglTerminate(display);
    }
    return EGL_NO_DISPLAY;
}

EGLDisplay processDisplay() {
    // Initialised once, even when several threads ask at the same time; the others wait for the
    // first.
    static const EGLDisplay display = firstDisplay();
    return display;
}

} // namespace

void* EglDisplay::makeContext() {
    const EGLDisplay display = processDisplay();
    return display == EGL_NO_DISPLAY ? nullptr : currentContextOf(display);
}

void EglDisplay::endContext(void* context) {
    // Affects just the calling thread. The display stays open for further contexts, while
    // eglReleaseThread drops what EGL keeps for this thread.
    eglMakeCurrent(processDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    eglDestroyContext(processDisplay(), context);
    eglReleaseThread();
}

} // namespace platform
