#pragma once

#include "platform/gpu/GpuFrame.h"

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace platform {

/// A context of OpenGL ES 3 without a window, current on the thread that makes it. Only that thread may use
/// it and end it.
class GlContext {
  public:
    /// None where no device gives a context.
    static std::unique_ptr<GlContext> make();
    ~GlContext();
    GlContext(const GlContext&) = delete;
    GlContext& operator=(const GlContext&) = delete;

    std::string device() const;
    int largestTexture() const;

    /// What the driver says against it, if anything.
    std::optional<std::string> add(const GpuProgram& program);
    bool enlarge(GpuTexture& texture, int width, int height);
    /// False when the picture can't be relied on.
    bool draw(const GpuFrame& frame);
    void lose();

  private:
    struct Program {
        unsigned name;
        int viewport; ///< places of its uniforms
        int top;
        std::vector<int> attributes;
        bool blends;
    };

    explicit GlContext(void* context);
    bool findTarget(const Bitmap& picture);
    void write(const GpuFrame::Upload& upload);
    void write(const GpuFrame::Records& records);
    void draw(const GpuFrame::Draw& draw, const Bitmap& picture) const;
    bool hasBeenReset();

    void* context_;
    std::vector<Program> programs_;
    unsigned framebuffer_ = 0;
    unsigned target_ = 0;
    int width_ = 0;
    int height_ = 0;
    bool isLost_ = false;
    unsigned (*resetStatus_)() = nullptr; ///< where the driver knows it
};

} // namespace platform
