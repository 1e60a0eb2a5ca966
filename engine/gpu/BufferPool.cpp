/*
 * Lends out buffers by rounded capacity and takes them back into lists of idle ones, which serve
 * later requests before the GPU has to make a new buffer.
 */
#include "engine/gpu/BufferPool.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace cobaltine {

namespace {

constexpr std::size_t smallestCapacity = 4096 / sizeof(float);
constexpr std::size_t mostIdleOfASize = 4;

} // namespace

/// Few sizes, so that a buffer soon fits another row.
BufferPool::Buffer BufferPool::take(std::size_t floats) {
    // 1500 floats get room for 2048, and anything up to 1024, even 0, gets 1024.
    const std::size_t capacity = std::max(smallestCapacity, std::bit_ceil(floats));
    std::vector<Buffer>& idle = idle_[capacity];
    if (idle.empty()) return gpu_.makeBuffer(capacity);
    Buffer buffer = std::move(idle.back());
    idle.pop_back();
    return buffer;
}

BufferPool::Buffer BufferPool::takeForFrame(std::size_t floats) {
    return ofFrame_.emplace_back(take(floats));
}

void BufferPool::giveBack(Buffer buffer) {
    if (buffer) idle_[buffer->capacity()].push_back(std::move(buffer));
}

void BufferPool::endFrame() {
    for (Buffer& buffer : ofFrame_) giveBack(std::move(buffer));
    ofFrame_.clear();
    // Trimmed after the frame's own buffers are back, so they count towards the limit.
    for (auto& [capacity, idle] : idle_) idle.resize(std::min(idle.size(), mostIdleOfASize));
}

} // namespace cobaltine
