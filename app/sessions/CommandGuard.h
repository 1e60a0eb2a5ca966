#pragma once

#include "platform/LanguageModel.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace tidewell {

struct CommandWarning {
    enum class Level { caution = 1, danger = 2 };

    Level level;
    std::string reason; ///< for the user
    bool byModel = false;

    bool operator==(const CommandWarning&) const = default;
};

/// Tells whether a typed command line looks dangerous, before it goes to the server.
///
/// A table of rules answers at once. What it lets pass can be put to the machine's language model, which
/// hears of each text only once. For the main thread, except `check`.
class CommandGuard {
  public:
    explicit CommandGuard(platform::LanguageModel& model = platform::LanguageModel::ofThisMachine());

    /// What ends within the first bytes, which were judged before, counts no more.
    static std::optional<CommandWarning> check(std::string_view command, std::size_t judged = 0);

    bool canAskModel() const;
    /// What the model said of a command it was asked about.
    struct ModelVerdict {
        std::optional<CommandWarning> warning;

        bool operator==(const ModelVerdict&) const = default;
    };
    /// None when the model was not asked about exactly this text.
    std::optional<ModelVerdict> cachedModelWarning(std::string_view command) const;

    using Answer = std::move_only_function<void(std::optional<CommandWarning>)>;
    /// Answers once, now or later.
    void askModel(std::string_view command, Answer answer);
    static std::optional<CommandWarning> parseModelReply(std::string_view reply);

    /// Whether the model can be asked on this machine, in words for the settings.
    std::string_view modelStatusText() const;

  private:
    class Verdicts;

    platform::LanguageModel& model_;
    std::shared_ptr<Verdicts> verdicts_; ///< shared with the questions under way
};

} // namespace tidewell
