/*
 * Carries out GPU work on the thread that holds the context: it compiles programs, creates
 * textures and buffers on first use, draws a frame into a texture and reads the pixels back into a
 * bitmap. Within a frame, uploads and records are written before the draws that use them. The
 * functions lean on GL's bound state, above all on the context's own framebuffer, which stays
 * bound between calls. Once a reset has been seen, further frames are refused.
 */
#include "platform/gpu/GlContext.h"

#include "platform/Log.h"
#include "platform/gpu/EglDisplay.h"
#include "platform/gpu/GpuJobs.h"

#include <EGL/egl.h>
#include <GLES3/gl32.h>
#include <string_view>
#include <utility>

namespace platform {

namespace {

struct PixelFormat {
    GLint stored;
    GLenum given;
};

/// A bitmap begins a pixel with its blue; to GL that is the red one. The programs know it.
PixelFormat formatOf(GpuTexture::Format format) {
    return format == GpuTexture::Format::color ? PixelFormat{GL_RGBA8, GL_RGBA} : PixelFormat{GL_R8, GL_RED};
}

/// Leaves none of earlier calls. A lost device may have one for ever.
void forgetErrors() {
    // Each call takes back one error, and the limit ends the loop on a device that keeps reporting
    // one.
    for (int i = 0; i < 8 && glGetError() != GL_NO_ERROR; ++i) continue;
}

/// Without memory there is no texture.
GLuint madeTexture(GpuTexture::Format format, int width, int height) {
    GLuint name = 0;
    glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    // The default filter expects smaller levels of the picture, and a texture with level 0 alone
    // would count as incomplete.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    // An older error would otherwise be taken for a failure of the allocation below.
    forgetErrors();
    const PixelFormat pixels = formatOf(format);
    glTexImage2D(GL_TEXTURE_2D, 0, pixels.stored, width, height, 0, pixels.given, GL_UNSIGNED_BYTE, nullptr);
    // The texture stays bound, which enlarge() relies on.
    if (glGetError() == GL_NO_ERROR) return name;
    glDeleteTextures(1, &name);
    return 0;
}

/// Without memory there is no buffer.
GLuint madeBuffer(std::size_t floats) {
    GLuint name = 0;
    glGenBuffers(1, &name);
    glBindBuffer(GL_ARRAY_BUFFER, name);
    forgetErrors();
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(floats * sizeof(float)), nullptr, GL_DYNAMIC_DRAW);
    if (glGetError() == GL_NO_ERROR) return name;
    glDeleteBuffers(1, &name);
    return 0;
}

GLuint compiled(GLenum kind, const std::string& source, std::string& error) {
    const GLuint shader = glCreateShader(kind);
    const char* const text = source.c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    GLint isGood = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &isGood);
    if (!isGood) {
        std::string log(4096, '\0');
        GLsizei length = 0;
        glGetShaderInfoLog(shader, GLsizei(log.size()), &length, log.data());
        // Appended, so that the messages of both shaders reach the caller. The shader is returned
        // even when it is bad; linking then fails.
        error += log.substr(0, std::size_t(length));
    }
    return shader;
}

} // namespace

GpuTexture::~GpuTexture() {
    // The last owner may let go on another thread, where GL can't be called, so the deletion is
    // queued. The job holds a copy of the name because the object is gone by the time it runs.
    // Name 0 means that nothing was ever created.
    if (name_ != 0) jobs_->add([name = name_] { glDeleteTextures(1, &name); });
}

GpuBuffer::~GpuBuffer() {
    if (name_ != 0) jobs_->add([name = name_] { glDeleteBuffers(1, &name); });
}

std::unique_ptr<GlContext> GlContext::make() {
    void* const context = EglDisplay::makeContext();
    return context ? std::unique_ptr<GlContext>(new GlContext(context)) : nullptr;
}

GlContext::GlContext(void* context) : context_(context) {
    glGenFramebuffers(1, &framebuffer_);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    // Rows of coverage are packed without padding. With the default of 4, a row 5 bytes wide would
    // be read as if it took 8.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    // For premultiplied colours: the source is added as it is, and what is there is kept by one
    // minus the source's alpha.
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    for (const char* const name : {"glGetGraphicsResetStatusKHR", "glGetGraphicsResetStatusEXT"})
        if (!resetStatus_) resetStatus_ = reinterpret_cast<unsigned (*)()>(eglGetProcAddress(name));
}

GlContext::~GlContext() {
    // Textures, buffers and programs that are left go with the context, as it shares them with no
    // other.
    EglDisplay::endContext(context_);
}

std::string GlContext::device() const {
    const auto* const name = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    return name ? name : "";
}

int GlContext::largestTexture() const {
    GLint size = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &size);
    return size;
}

std::optional<std::string> GlContext::add(const GpuProgram& program) {
    std::string error;
    const GLuint name = glCreateProgram();
    for (const auto& [kind, source] : {std::pair(GL_VERTEX_SHADER, &program.vertexSource),
                                       std::pair(GL_FRAGMENT_SHADER, &program.fragmentSource)}) {
        const GLuint shader = compiled(GLenum(kind), *source, error);
        glAttachShader(name, shader);
        // Only marks the shader; it lives on as long as it is attached to the program.
        glDeleteShader(shader);
    }
    glLinkProgram(name);
    GLint isGood = 0;
    glGetProgramiv(name, GL_LINK_STATUS, &isGood);
    if (!isGood) return error.empty() ? "it does not link" : error;
    glUseProgram(name);
    // Sets the sampler to texture unit 0, the one active throughout. A uniform can be set only
    // while its program is in use.
    glUniform1i(glGetUniformLocation(name, "picture"), 0);
    // A draw names its program by its place in this list, so the order of the calls to add()
    // matters.
    programs_.push_back({.name = name,
                         .viewport = glGetUniformLocation(name, "viewport"),
                         .top = glGetUniformLocation(name, "top"),
                         .attributes = program.attributes,
                         .blends = program.blends});
    return std::nullopt;
}

/// Copies from one texture to the other on the GPU.
bool GlContext::enlarge(GpuTexture& texture, int width, int height) {
    const GLuint larger = madeTexture(texture.format_, width, height);
    // The old texture is still untouched, so the caller can go on with it.
    if (larger == 0) return false;
    if (texture.name_ != 0) {
        GLuint source = 0;
        glGenFramebuffers(1, &source);
        glBindFramebuffer(GL_FRAMEBUFFER, source);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture.name_, 0);
        // Reads from the framebuffer just bound and writes to the texture that madeTexture() left
        // bound. The area beyond the old size stays undefined until something is uploaded there.
        glCopyTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, 0, 0, texture.width_, texture.height_);
        // The context's own framebuffer has to be back before the next frame, which draws into
        // whatever is bound.
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
        glDeleteFramebuffers(1, &source);
        glDeleteTextures(1, &texture.name_);
    }
    texture.name_ = larger;
    texture.width_ = width;
    texture.height_ = height;
    return true;
}

bool GlContext::draw(const GpuFrame& frame) {
    if (isLost_ || !findTarget(*frame.picture)) return false;
    for (const GpuFrame::Upload& upload : frame.uploads) write(upload);
    for (const GpuFrame::Records& records : frame.records) write(records);

    glViewport(0, 0, width_, height_);
    const auto& [red, green, blue, alpha] = frame.background;
    // Blue goes where GL expects red, to match the order of bytes in a bitmap.
    glClearColor(blue, green, red, alpha);
    glClear(GL_COLOR_BUFFER_BIT);
    for (const GpuFrame::Draw& quads : frame.draws) draw(quads, *frame.picture);
    // Waits until the GPU has finished. GL's row 0 becomes the bitmap's row 0; nothing is turned
    // over here.
    glReadPixels(0, 0, width_, height_, GL_RGBA, GL_UNSIGNED_BYTE, frame.picture->row(0));
    // Asked last, because a reset at any point of the frame may have spoiled the pixels.
    return !hasBeenReset();
}

/// What all frames are drawn into, as long as they have one size.
bool GlContext::findTarget(const Bitmap& picture) {
    if (picture.width() <= 0 || picture.height() <= 0) return false;
    if (target_ != 0 && picture.width() == width_ && picture.height() == height_) return true;
    // GL ignores the name 0, so the first frame needs no special case. If the new texture can't be
    // made, `target_` is 0 and the next frame tries again.
    glDeleteTextures(1, &target_);
    width_ = picture.width();
    height_ = picture.height();
    target_ = madeTexture(GpuTexture::Format::color, width_, height_);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target_, 0);
    return target_ != 0;
}

void GlContext::write(const GpuFrame::Upload& upload) {
    GpuTexture& texture = *upload.texture;
    // Created here because a GpuTexture can be made on a thread without a context. If that fails,
    // the name stays 0 and the next upload tries again.
    if (texture.name_ == 0) texture.name_ = madeTexture(texture.format_, texture.width_, texture.height_);
    if (texture.name_ == 0) return;
    const PixelRect& place = upload.place;
    glBindTexture(GL_TEXTURE_2D, texture.name_);
    glTexSubImage2D(GL_TEXTURE_2D, 0, place.x, place.y, place.width, place.height,
                    formatOf(texture.format_).given, GL_UNSIGNED_BYTE, upload.pixels.data());
}

void GlContext::write(const GpuFrame::Records& records) {
    GpuBuffer& buffer = *records.buffer;
    if (buffer.name_ == 0) buffer.name_ = madeBuffer(buffer.capacity());
    if (buffer.name_ == 0) return;
    glBindBuffer(GL_ARRAY_BUFFER, buffer.name_);
    // The records must fit the buffer's capacity; GL rejects a larger write as a whole.
    glBufferSubData(GL_ARRAY_BUFFER, 0, GLsizeiptr(records.floats->size() * sizeof(float)),
                    records.floats->data());
}

void GlContext::draw(const GpuFrame::Draw& draw, const Bitmap& picture) const {
    // Textures and buffers that could not be created have the name 0, and quads that need them are
    // left out.
    if (draw.count == 0 || draw.records->name_ == 0 || (draw.texture && draw.texture->name_ == 0)) return;
    const Program& program = programs_[draw.program];
    glUseProgram(program.name);
    glUniform2f(program.viewport, float(picture.width()), float(picture.height()));
    glUniform1f(program.top, float(draw.top));
    (program.blends ? glEnable : glDisable)(GL_BLEND);
    if (draw.texture) glBindTexture(GL_TEXTURE_2D, draw.texture->name_);

    glBindBuffer(GL_ARRAY_BUFFER, draw.records->name_);
    int floats = 0;
    for (const int count : program.attributes) floats += count;
    // Counted in floats. With attributes of 4 and 4 floats, a record has 8; `first` 3 starts at
    // float 24, so the attributes begin at bytes 96 and 112, and records lie 32 bytes apart.
    std::size_t offset = std::size_t(draw.first) * std::size_t(floats);
    for (GLuint place = 0; place < program.attributes.size(); ++place) {
        const int count = program.attributes[place];
        glEnableVertexAttribArray(place);
        glVertexAttribPointer(place, count, GL_FLOAT, GL_FALSE, GLsizei(std::size_t(floats) * sizeof(float)),
                              reinterpret_cast<const void*>(offset * sizeof(float)));
        // Moves on once per quad instead of once per vertex, so the four corners of a quad read
        // the same record.
        glVertexAttribDivisor(place, 1);
        offset += std::size_t(count);
    }
    glDrawArraysInstanced(GL_TRIANGLE_STRIP, 0, 4, draw.count);
    // The next program may have fewer attributes, and one left enabled would still point into this
    // buffer.
    for (GLuint place = 0; place < program.attributes.size(); ++place) glDisableVertexAttribArray(place);
}

void GlContext::lose() {
    // Makes the driver's answer a reset from now on. The next frame is still drawn but reported as
    // failed, and those after it are refused at the start.
    resetStatus_ = [] { return unsigned{GL_UNKNOWN_CONTEXT_RESET}; };
}

bool GlContext::hasBeenReset() {
    // Never taken back, as a lost context does not recover. Where the driver offers no such
    // function, only lose() can set this.
    if (resetStatus_ && resetStatus_() != GL_NO_ERROR) isLost_ = true;
    return isLost_;
}

} // namespace platform
