#pragma once

#include <functional>
#include <optional>
#include <string>

namespace platform {

/// A language model that runs on this machine, so that nothing asked ever leaves it.
///
/// For the main thread.
class LanguageModel {
  public:
    enum class Availability {
        unsupportedSystem,
        available,
        unsuitableMachine,
        switchedOff,
        notReady,
        unavailable,
    };

    struct Request {
        std::string instructions;
        std::string prompt;
        double temperature = 0;
    };
    /// Gets the answer, or none when the request failed.
    using Reply = std::move_only_function<void(std::optional<std::string>)>;

    virtual ~LanguageModel() = default;

    virtual Availability availability() const = 0;
    /// Replies once, now or later. Every request begins a conversation of its own.
    virtual void ask(const Request& request, Reply reply) = 0;

    /// Linux has none: it says so and fails every request.
    static LanguageModel& ofThisMachine();
};

} // namespace platform
