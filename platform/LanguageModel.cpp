/*
 * Supplies one shared model that reports an unsupported system and answers each request with
 * nothing, before ask even returns.
 */
#include "platform/LanguageModel.h"

namespace platform {

namespace {

class MissingModel final : public LanguageModel {
  public:
    Availability availability() const override { return Availability::unsupportedSystem; }
    void ask(const Request&, Reply reply) override { reply(std::nullopt); }
};

} // namespace

LanguageModel& LanguageModel::ofThisMachine() {
    static MissingModel model;
    return model;
}

} // namespace platform
