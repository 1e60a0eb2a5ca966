/*
 * Holds the shaders for quads of plain colour and of texture parts, and the conversion of inks to
 * the floats they take. Both vertex shaders make a quad's corners from the vertex number, so a
 * record holds one quad and no vertices. The attributes of each program come from its record type,
 * whose fields must stay in the order of the shader's locations.
 */
#include "engine/gpu/GpuRecords.h"

#include <string>

namespace cobaltine {

namespace {

// The lowest row of GL's pictures is the first one of a bitmap, and its red stands where a bitmap has its
// blue: so rows are counted from the top, and colours are exchanged on their way out.

constexpr const char* cellColorVertex = R"(#version 300 es
layout(location = 0) in vec2 position;
layout(location = 1) in vec2 size;
layout(location = 2) in vec4 color;
uniform vec2 viewport;
uniform float top;
flat out vec4 fillColor;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    vec2 place = position + size * corner + vec2(0.0, top);
    gl_Position = vec4(place / viewport * 2.0 - 1.0, 0.0, 1.0);
    fillColor = color;
}
)";

// Vertices 0 to 3 give the corners (0,0), (1,0), (0,1) and (1,1). In a viewport 800 wide, a place
// at x 400 becomes 0 in clip space.
constexpr const char* cellTextVertex = R"(#version 300 es
layout(location = 0) in vec2 position;
layout(location = 1) in vec2 size;
layout(location = 2) in vec2 texOrigin;
layout(location = 3) in vec2 texSize;
layout(location = 4) in vec4 color;
uniform vec2 viewport;
uniform float top;
out vec2 texel;
flat out vec4 textColor;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    vec2 place = position + size * corner + vec2(0.0, top);
    gl_Position = vec4(place / viewport * 2.0 - 1.0, 0.0, 1.0);
    texel = texOrigin + texSize * corner;
    textColor = color;
}
)";

constexpr const char* colorFragment = R"(#version 300 es
precision highp float;
flat in vec4 fillColor;
out vec4 pixel;
void main() { pixel = fillColor.bgra; }
)";

// The picture brings its own colours, so only the alpha of the record's colour counts.
// `texelFetch` reads a single texel without filtering: 12.5 is cut to 12.
constexpr const char* textFragment = R"(#version 300 es
precision highp float;
precision highp sampler2D;
uniform sampler2D picture;
in vec2 texel;
flat in vec4 textColor;
out vec4 pixel;
void main() { pixel = texelFetch(picture, ivec2(texel), 0) * textColor.a; }
)";

constexpr const char* textFragmentGray = R"(#version 300 es
precision highp float;
precision highp sampler2D;
uniform sampler2D picture;
in vec2 texel;
flat in vec4 textColor;
out vec4 pixel;
void main() { pixel = textColor.bgra * texelFetch(picture, ivec2(texel), 0).r; }
)";

// Coverage is bent by how light the text is. The luma is divided by alpha to undo the
// premultiplying, with a lower limit against division by zero. A coverage of 0.5 becomes about
// 0.32 for black text and 0.62 for white; 0 and 1 stay as they are.
constexpr const char* textFragmentGrayLinear = R"(#version 300 es
precision highp float;
precision highp sampler2D;
uniform sampler2D picture;
in vec2 texel;
flat in vec4 textColor;
out vec4 pixel;
void main() {
    float coverage = texelFetch(picture, ivec2(texel), 0).r;
    float luma = dot(textColor.rgb, vec3(0.2126, 0.7152, 0.0722)) / max(textColor.a, 0.001);
    float dark = 1.0 - pow(max(0.0, 1.0 - coverage), 1.0 / 1.8);
    float light = pow(max(0.0, coverage), 1.0 / 1.45);
    pixel = textColor.bgra * mix(dark, light, clamp(luma, 0.0, 1.0));
}
)";

platform::GpuProgram textProgram(const char* fragment) {
    return {.vertexSource = cellTextVertex,
            .fragmentSource = fragment,
            .attributes = {TextCell::attributes.begin(), TextCell::attributes.end()}};
}

platform::GpuProgram colorProgram(bool blends) {
    return {.vertexSource = cellColorVertex,
            .fragmentSource = colorFragment,
            .attributes = {ColorCell::attributes.begin(), ColorCell::attributes.end()},
            .blends = blends};
}

} // namespace

GpuColor gpuColor(const platform::Ink& ink) {
    // Nothing is multiplied by alpha here, so the ink has to be premultiplied already: 0x80800000
    // gives red and alpha of about 0.5 each.
    const auto channel = [&](int shift) { return float(ink.color >> shift & 0xFF) / 255; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

std::span<const platform::GpuProgram> gpuPrograms() {
    // Built at the first call and kept, so the span stays valid. The position of each program is
    // the value of its `GpuPipeline`.
    static const std::array programs{textProgram(textFragment), textProgram(textFragmentGray),
                                     textProgram(textFragmentGrayLinear), colorProgram(true),
                                     colorProgram(false)};
    return programs;
}

} // namespace cobaltine
