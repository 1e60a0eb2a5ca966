#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <cstring>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

/// A universally unique identifier.
class Uuid {
  public:
    /// All zeros: names nothing.
    Uuid() = default;

    static Uuid random();
    /// Only the form 8-4-4-4-12 in hexadecimal digits of either case, with nothing around it.
    static std::optional<Uuid> parsed(std::string_view text);

    /// The same form with upper-case digits.
    std::string text() const;

    auto operator<=>(const Uuid&) const = default;

  private:
    friend std::hash<Uuid>;
    std::array<std::uint8_t, 16> bytes_{};
};

} // namespace platform

template <>
struct std::hash<platform::Uuid> {
    std::size_t operator()(const platform::Uuid& id) const {
        return std::hash<std::string_view>()(
            {reinterpret_cast<const char*>(id.bytes_.data()), id.bytes_.size()});
    }
};
