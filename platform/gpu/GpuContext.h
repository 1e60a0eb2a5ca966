#pragma once

#include "platform/gpu/GpuFrame.h"

#include <expected>
#include <memory>
#include <span>
#include <string>
#include <thread>

namespace platform {

class GlContext;

/// Draws pictures with the GPU, or with a program in its place where a machine has none, without any window.
///
/// One thread alone speaks to the GPU: its driver may take long for a frame. All others hand over what is to
/// be done, in order, and go on.
class GpuContext {
  public:
    struct Failure {
        enum class Kind : std::uint8_t { noDevice, badProgram };
        Kind kind;
        std::string text;
    };
    /// Waits until the programs are ready. Draws name them by their place in the list.
    static std::expected<std::unique_ptr<GpuContext>, Failure> make(std::span<const GpuProgram> programs);
    /// Waits for everything that was handed over. Not to be called on the GPU's thread.
    ~GpuContext();
    GpuContext(const GpuContext&) = delete;
    GpuContext& operator=(const GpuContext&) = delete;

    const std::string& device() const { return device_; } ///< the driver's name for it
    int largestTexture() const { return largestTexture_; }

    /// Its pixels come with a frame. A texture that finds no memory draws nothing.
    std::shared_ptr<GpuTexture> makeTexture(GpuTexture::Format format, int width, int height);
    /// What is drawn from a buffer that finds no memory is left out.
    std::shared_ptr<GpuBuffer> makeBuffer(std::size_t floats);

    /// Makes a texture larger and keeps its pixels at their places. Waits for the answer: false when there is
    /// no memory for it, and all stays.
    bool enlarge(GpuTexture& texture, int width, int height);

    void commit(GpuFrame frame);
    /// Until everything handed over so far is done.
    void wait();

    /// From now on the driver tells that it lost the device, as it does when a card hangs. For tests.
    void lose();

  private:
    GpuContext();

    const std::shared_ptr<GpuJobs> jobs_;
    std::unique_ptr<GlContext> gl_; ///< lives and dies on the thread
    std::string device_;
    int largestTexture_ = 0;
    std::thread thread_;
};

} // namespace platform
