#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

/// The standard alphabet with padding, without line breaks.
std::string base64Encoded(std::span<const std::uint8_t> bytes);
std::string base64Encoded(std::string_view bytes);

/// Whether a text may also end without the "=" that fill up its last group.
enum class Base64Padding { required, optional };

/// Strict: the standard alphabet only, complete padding, unused bits zero, nothing before, between or after.
std::optional<std::vector<std::uint8_t>> base64Decoded(std::string_view text,
                                                       Base64Padding padding = Base64Padding::required);

/// Decodes a text that comes in pieces, each of which may end with padding. What the unused bits hold does
/// not matter: many programs leave something there.
class Base64Stream {
  public:
    /// Appends what the piece says. False when it is no base64.
    bool decode(std::string_view piece, std::vector<std::uint8_t>& bytes);
    /// Whether the last group is whole.
    bool isComplete() const { return count_ == 0; }

  private:
    bool takePadding(std::string_view padding, std::vector<std::uint8_t>& bytes);

    std::uint32_t group_ = 0;
    int count_ = 0;             ///< characters in the group
    bool isHalfPadded_ = false; ///< the first of two "=" has come
};

} // namespace platform
