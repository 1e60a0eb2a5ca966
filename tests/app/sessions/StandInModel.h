#pragma once

#include "platform/LanguageModel.h"

#include <optional>
#include <string>
#include <vector>

namespace tidewell {

/// Answers at once, or keeps the questions until the test answers them.
class StandInModel final : public platform::LanguageModel {
  public:
    Availability availability() const override { return isAvailable; }
    void ask(const Request& request, Reply reply) override {
        asked.push_back(request.prompt);
        if (answersAtOnce)
            reply(answer);
        else
            waiting.push_back(std::move(reply));
    }

    Availability isAvailable = Availability::available;
    std::optional<std::string> answer = "RISK: none\nREASON: всё хорошо";
    bool answersAtOnce = true;
    std::vector<std::string> asked;
    std::vector<Reply> waiting;
};

} // namespace tidewell
