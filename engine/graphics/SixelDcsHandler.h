#pragma once

#include "engine/terminal/DcsHandler.h"
#include "platform/images/Picture.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace cobaltine {

class Terminal;

struct SixelLimits {
    std::int64_t maximumInputBytes = 64 << 20;
    std::int64_t maximumPixels = 16 << 20;      ///< of a side, and altogether
    std::int64_t maximumPixelWrites = 64 << 20; ///< a picture may paint over itself
    std::int64_t maximumDimension = 10'000;
};

/// Decodes sixel data. Registers that it doesn't define have the colours given, as RGBA bytes in a number.
/// None for an empty picture and for one that breaks a limit.
std::optional<platform::Picture> decodeSixel(Bytes data, const std::vector<std::uint32_t>& colors,
                                             const SixelLimits& limits);

/// Collects one sixel string, and hands its picture to the terminal's host.
class SixelDcsHandler : public DcsHandler {
  public:
    SixelDcsHandler(Terminal& terminal, const SixelLimits& limits) : terminal_(terminal), limits_(limits) {}

    void hook(std::string_view collect, const CsiParameters& parameters, char final) override;
    void put(Bytes data) override;
    void unhook() override;

  private:
    Terminal& terminal_;
    SixelLimits limits_;
    std::vector<std::uint8_t> data_;
    bool invalid_ = false;
};

} // namespace cobaltine
