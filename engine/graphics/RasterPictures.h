#pragma once

#include "engine/graphics/TerminalRasterImage.h"

#include <atomic>
#include <cstdint>
#include <deque>
#include <memory>

namespace cobaltine {

/// Keeps count of the pictures on the lines of a terminal. When they hold too many pixels, the oldest lose
/// theirs.
class RasterPictures {
  public:
    void add(const std::shared_ptr<TerminalRasterImage>& picture);

  private:
    void forgetTheDead();

    std::shared_ptr<std::atomic<std::int64_t>> bytes_ = std::make_shared<std::atomic<std::int64_t>>(0);
    std::deque<std::weak_ptr<TerminalRasterImage>> byAge_;
    std::size_t countToClean_ = 64;
};

} // namespace cobaltine
