#pragma once

#include "platform/PixelRect.h"
#include "platform/canvas/Bitmap.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace platform {

class GpuJobs;

/// Pixels on the GPU, as large as they were made. Any thread may hold it and drop it.
class GpuTexture {
  public:
    enum class Format : std::uint8_t {
        coverage, ///< a byte a pixel
        color,    ///< four bytes a pixel, as a `Bitmap` has them
    };

    ~GpuTexture();
    GpuTexture(const GpuTexture&) = delete;
    GpuTexture& operator=(const GpuTexture&) = delete;

  private:
    friend class GpuContext;
    friend class GlContext;
    GpuTexture(std::shared_ptr<GpuJobs> jobs, Format format, int width, int height)
        : jobs_(std::move(jobs)), format_(format), width_(width), height_(height) {}

    const std::shared_ptr<GpuJobs> jobs_;
    const Format format_;
    int width_; ///< from here on known to the GPU's thread alone
    int height_;
    unsigned name_ = 0;
};

/// Room for records on the GPU, in which each quad of a draw has its own.
class GpuBuffer {
  public:
    ~GpuBuffer();
    GpuBuffer(const GpuBuffer&) = delete;
    GpuBuffer& operator=(const GpuBuffer&) = delete;

    std::size_t capacity() const { return capacity_; } ///< in floats

  private:
    friend class GpuContext;
    friend class GlContext;
    GpuBuffer(std::shared_ptr<GpuJobs> jobs, std::size_t capacity)
        : jobs_(std::move(jobs)), capacity_(capacity) {}

    const std::shared_ptr<GpuJobs> jobs_;
    const std::size_t capacity_;
    unsigned name_ = 0;
};

/// How the quads of a draw become pixels.
///
/// The vertex function finds the picture's size in the uniform `viewport`, the row of pixels at which the
/// draw begins in `top`, and its texture in `picture`. It is called for the four corners of each quad, in the
/// order of a strip.
struct GpuProgram {
    std::string vertexSource;
    std::string fragmentSource;
    std::vector<int> attributes; ///< the floats of a record, one number for each attribute
    bool blends = true;          ///< premultiplied, over what is there; else it takes its place
};

/// One picture: first all pixels and records are written, then everything is drawn in its order.
struct GpuFrame {
    struct Upload {
        std::shared_ptr<GpuTexture> texture;
        PixelRect place;
        std::vector<std::uint8_t> pixels;
    };
    struct Records {
        std::shared_ptr<GpuBuffer> buffer;                ///< gets these in place of what it had
        std::shared_ptr<const std::vector<float>> floats; ///< no more than fit into it
    };
    struct Draw {
        std::size_t program = 0;
        std::shared_ptr<GpuBuffer> records;
        int first = 0; ///< of its records
        int count = 0;
        std::shared_ptr<GpuTexture> texture = {};
        int top = 0;
    };

    std::array<float, 4> background{}; ///< red, green, blue, alpha, premultiplied
    std::vector<Upload> uploads;
    std::vector<Records> records;
    std::vector<Draw> draws;
    std::shared_ptr<Bitmap> picture; ///< its size is that of the frame
    /// Called on the GPU's thread when the picture is finished, or false when it failed.
    std::move_only_function<void(bool isDrawn)> whenDone;
};

} // namespace platform
