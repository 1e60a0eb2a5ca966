#include "platform/gpu/GpuContext.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <future>
#include <gtest/gtest.h>
#include <optional>
#include <thread>
#include <unistd.h>

namespace platform {

namespace {

constexpr const char* vertexSource = R"(#version 300 es
layout(location = 0) in vec4 place;
layout(location = 1) in vec4 color;
uniform vec2 viewport;
uniform float top;
flat out vec4 fill;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    vec2 at = place.xy + place.zw * corner + vec2(0.0, top);
    gl_Position = vec4(at / viewport * 2.0 - 1.0, 0.0, 1.0);
    fill = color;
}
)";
constexpr const char* fragmentSource = R"(#version 300 es
precision highp float;
flat in vec4 fill;
out vec4 pixel;
void main() { pixel = fill.bgra; }
)";

const GpuProgram colors{.vertexSource = vertexSource, .fragmentSource = fragmentSource, .attributes = {4, 4}};

TEST(GpuContext, DrawsQuadsWhereABitmapHasThem) {
    const auto gpu = GpuContext::make({&colors, 1}).value();
    GpuFrame frame;
    frame.background = {0, 0, 1, 1};
    frame.picture = std::make_shared<Bitmap>(4, 3);
    const auto buffer = gpu->makeBuffer(16);
    frame.records.push_back({buffer, std::make_shared<const std::vector<float>>(std::initializer_list<float>{
                                         0, 0, 2, 1, 1, 0, 0, 1, /**/ 3, 0, 1, 1, 0, 0.5, 0, 0.5})});
    frame.draws.push_back({.records = buffer, .first = 1, .count = 1, .top = 2});
    frame.draws.push_back({.records = buffer, .count = 1});
    const auto picture = frame.picture;
    std::optional<bool> isDrawn;
    frame.whenDone = [&](bool result) { isDrawn = result; };
    gpu->commit(std::move(frame));
    gpu->wait();

    EXPECT_EQ(isDrawn, true);
    constexpr std::uint32_t blue = 0xFF0000FF;
    constexpr std::uint32_t red = 0xFFFF0000;
    EXPECT_EQ(std::vector(picture->row(0), picture->row(1)), (std::vector{red, red, blue, blue}));
    EXPECT_EQ(std::vector(picture->row(1), picture->row(2)), (std::vector{blue, blue, blue, blue}));
    EXPECT_EQ(picture->row(2)[2], blue);
    EXPECT_NEAR(picture->row(2)[3] >> 8 & 0xFF, 128, 1); // half of the green over half of the blue
    EXPECT_NEAR(picture->row(2)[3] & 0xFF, 128, 1);
}

TEST(GpuContext, SaysWhatIsWrongWithAProgram) {
    GpuProgram broken = colors;
    broken.fragmentSource += "nonsense";
    const auto gpu = GpuContext::make({&broken, 1});
    ASSERT_FALSE(gpu.has_value());
    EXPECT_EQ(gpu.error().kind, GpuContext::Failure::Kind::badProgram);
    EXPECT_FALSE(gpu.error().text.empty());
}

TEST(GpuContext, FinishesWhatItWasGivenBeforeItEnds) {
    auto gpu = GpuContext::make({&colors, 1}).value();
    const auto texture = gpu->makeTexture(GpuTexture::Format::color, 2, 2); // outlives its context
    int finished = 0;
    for (int i = 0; i < 3; ++i) {
        GpuFrame frame;
        frame.picture = std::make_shared<Bitmap>(8, 8);
        frame.uploads.push_back({texture, {0, 0, 2, 2}, std::vector<std::uint8_t>(16)});
        frame.whenDone = [&](bool isDrawn) { finished += isDrawn; };
        gpu->commit(std::move(frame));
    }
    gpu.reset();
    EXPECT_EQ(finished, 3);
}

TEST(GpuContext, LetsTheProgramEndBetweenTwoFrames) {
    const auto endWithinFrame = [] {
        static GpuContext* const gpu = GpuContext::make({&colors, 1}).value().release();
        static std::promise<void> isUnderWay;
        static std::atomic<bool> isOver = false;
        std::atexit([] { _exit(isOver ? 0 : 1); });
        GpuFrame frame;
        frame.picture = std::make_shared<Bitmap>(8, 8);
        frame.whenDone = [](bool) {
            isUnderWay.set_value();
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            isOver = true;
        };
        gpu->commit(std::move(frame));
        isUnderWay.get_future().wait();
        std::exit(2);
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(endWithinFrame(), testing::ExitedWithCode(0), "");
}

TEST(GpuContext, TellsThatTheDeviceWasLost) {
    const auto gpu = GpuContext::make({&colors, 1}).value();
    gpu->lose();
    GpuFrame frame;
    frame.picture = std::make_shared<Bitmap>(8, 8);
    std::optional<bool> isDrawn;
    frame.whenDone = [&](bool result) { isDrawn = result; };
    gpu->commit(std::move(frame));
    gpu->wait();
    EXPECT_EQ(isDrawn, false);
}

} // namespace

} // namespace platform
