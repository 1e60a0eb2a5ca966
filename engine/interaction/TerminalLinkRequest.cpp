#include "engine/interaction/TerminalLinkRequest.h"

#include "engine/interaction/LinkAlert.h"
#include "engine/interaction/LinkJudge.h"
#include "platform/qt/Desktop.h"
#include "platform/qt/MainQueue.h"

namespace cobaltine {

TerminalLinkPolicy TerminalLinkPolicy::withoutView(bool isExplicit) {
    // Never dropped: a late answer may come at the end of the program.
    static LinkJudge& judge = *new LinkJudge(std::make_shared<platform::MainQueue>());
    const auto unjudged = [isExplicit](const std::string& link) {
        return UnjudgedLink::of(link, isExplicit, {});
    };
    return {.check =
                [unjudged](const std::string& link, const Open& open) {
                    judge.judge(unjudged(link), [open](const JudgedLink& judged) {
                        openJudgedLink(judged, nullptr, presentLinkAlert, open);
                    });
                },
            .open =
                [](const std::string& url) {
                    openOrExplain(url, nullptr, presentLinkAlert, platform::Desktop::system().open);
                },
            .isAllowed = [unjudged](const std::string& link) { return unjudged(link).judge().isAllowed(); }};
}

} // namespace cobaltine
