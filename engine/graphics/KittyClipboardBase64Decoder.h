#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

/// The base64 of the clipboard protocol, in pieces that may cut a group anywhere. Padded groups may stand in
/// the middle; unused bits must be zero.
class KittyClipboardBase64Decoder {
  public:
    enum class Result : std::uint8_t { ok, invalid, tooLarge };

    /// The limit holds for all pieces together. A piece that fails adds nothing.
    Result append(std::string_view text, std::size_t limit);

    /// Whether the last group is whole.
    bool isComplete() const { return count_ == 0; }
    const std::vector<std::uint8_t>& bytes() const { return bytes_; }
    std::vector<std::uint8_t> takeBytes() { return std::move(bytes_); }

    /// A whole value at once.
    static std::optional<std::string> decoded(std::string_view text, std::size_t limit);

  private:
    bool take(char character, std::uint8_t*& end);

    std::uint32_t group_ = 0;
    int count_ = 0; ///< characters in the group, padding included
    int padding_ = 0;
    std::vector<std::uint8_t> bytes_;
};

} // namespace cobaltine
