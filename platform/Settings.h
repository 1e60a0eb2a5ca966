#pragma once

#include "platform/Notifier.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>

namespace platform {

/// The name of a setting, its type, and its value until the person chooses one.
template <typename Type>
struct Setting {
    std::string_view key;
    Type fallback;
};

/// What the person chose, kept in a JSON file that is theirs alone. For one thread.
///
/// A value that has another type than the one asked for counts as missing, but a whole number is a number
/// too. A file that can't be read stays beside the new one.
class Settings {
  public:
    using Value = std::variant<bool, std::int64_t, double, std::string>;

    explicit Settings(std::filesystem::path file);

    template <typename Type>
    std::optional<Type> value(std::string_view key) const {
        const auto found = values_.find(key);
        if (found == values_.end()) return std::nullopt;
        if (const Type* value = std::get_if<Type>(&found->second)) return *value;
        if constexpr (std::is_same_v<Type, double>) {
            if (const auto* whole = std::get_if<std::int64_t>(&found->second))
                return static_cast<double>(*whole);
        }
        return std::nullopt;
    }

    template <typename Type>
    Type operator[](const Setting<Type>& setting) const {
        return value<Type>(setting.key).value_or(setting.fallback);
    }

    /// Saved at once. Where that fails it is logged, and the value holds until the program ends.
    void set(std::string_view key, Value value);
    template <typename Type>
    void set(const Setting<Type>& setting, const std::type_identity_t<Type>& value) {
        set(setting.key, Value(value));
    }
    void remove(std::string_view key);

    /// Called with the key when its value has changed.
    Notifier<std::string_view> changed;

  private:
    void save();

    std::filesystem::path file_;
    bool isDamaged_ = false; ///< the file is there, but nobody knows what it says
    std::map<std::string, Value, std::less<>> values_;
};

} // namespace platform
