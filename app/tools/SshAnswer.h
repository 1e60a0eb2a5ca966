#pragma once

#include <expected>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace tidewell {

/// What ssh would do for a destination: its keywords in small letters, each with its values in their order.
class SshAnswer {
  public:
    /// Asks ssh, which connects to nobody for this, with these arguments. The error is in ssh's own words, if
    /// it had any.
    static std::expected<SshAnswer, std::string> to(std::vector<std::string> arguments);
    explicit SshAnswer(std::string_view output);
    SshAnswer() = default;

    const std::string& operator[](std::string_view keyword) const;
    const std::vector<std::string>& all(std::string_view keyword) const;

    /// Whether both say the same but for these keywords.
    bool equals(const SshAnswer& other, const std::vector<std::string_view>& except) const;

  private:
    std::map<std::string, std::vector<std::string>, std::less<>> values_;
};

} // namespace tidewell
