#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>

namespace platform {

/// Overwrites the bytes in a way that the compiler may not leave out.
void wipe(std::span<std::uint8_t> bytes);
void wipe(std::string& text);

/// Equal or not, in a time that doesn't tell where the difference is.
bool equalSecrets(std::span<const std::uint8_t> a, std::span<const std::uint8_t> b);

/// Secret bytes of a fixed count, wiped when dropped.
template <std::size_t count>
class SecretBytes {
  public:
    SecretBytes() = default;
    explicit SecretBytes(std::span<const std::uint8_t, count> bytes) {
        std::copy(bytes.begin(), bytes.end(), bytes_.begin());
    }
    SecretBytes(const SecretBytes&) = default;
    SecretBytes& operator=(const SecretBytes&) = default;
    ~SecretBytes() { wipe(bytes_); }

    std::span<std::uint8_t, count> bytes() { return bytes_; }
    std::span<const std::uint8_t, count> bytes() const { return bytes_; }

    bool operator==(const SecretBytes& other) const { return equalSecrets(bytes_, other.bytes_); }

  private:
    std::array<std::uint8_t, count> bytes_{};
};

/// A secret text, such as a password as it was typed, wiped when dropped.
class SecretText {
  public:
    SecretText() = default;
    /// Takes the text over and wipes what it leaves behind.
    explicit SecretText(std::string&& text) : text_(text) { wipe(text); }
    SecretText(const SecretText&) = default;
    SecretText(SecretText&& other) noexcept { text_.swap(other.text_); }
    SecretText& operator=(SecretText other) noexcept {
        text_.swap(other.text_);
        return *this;
    }
    ~SecretText() { wipe(text_); }

    std::string_view view() const { return text_; }

  private:
    std::string text_;
};

} // namespace platform
