#include "app/tools/SshAnswer.h"

#include "app/sessions/SSHLaunch.h"
#include "platform/HelperProgram.h"
#include "platform/Text.h"

namespace tidewell {

using namespace std::chrono_literals;

std::expected<SshAnswer, std::string> SshAnswer::to(std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), "-G");
    const auto result =
        platform::HelperProgram::run({"/usr/bin/ssh", std::move(arguments), sshEnvironment()}, 15s);
    if (result.status == 0) return SshAnswer(result.output);
    const std::string_view why = platform::trimmed(result.output, " \t\r\n");
    return std::unexpected(why.empty() ? "ssh не отвечает" : std::string(why));
}

SshAnswer::SshAnswer(std::string_view output) {
    for (const std::string_view line : platform::pieces(output, '\n')) {
        const std::size_t gap = line.find(' ');
        if (gap == std::string_view::npos) continue;
        values_[std::string(line.substr(0, gap))].emplace_back(
            platform::trimmed(line.substr(gap + 1), " \r"));
    }
}

const std::vector<std::string>& SshAnswer::all(std::string_view keyword) const {
    static const std::vector<std::string> none;
    const auto found = values_.find(keyword);
    return found == values_.end() ? none : found->second;
}

const std::string& SshAnswer::operator[](std::string_view keyword) const {
    static const std::string none;
    const auto& values = all(keyword);
    return values.empty() ? none : values.front();
}

bool SshAnswer::equals(const SshAnswer& other, const std::vector<std::string_view>& except) const {
    auto mine = values_, others = other.values_;
    for (const std::string_view keyword : except) {
        mine.erase(std::string(keyword));
        others.erase(std::string(keyword));
    }
    return mine == others;
}

} // namespace tidewell
