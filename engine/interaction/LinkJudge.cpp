#include "engine/interaction/LinkJudge.h"

#include "platform/BackgroundJob.h"

#include <utility>

namespace cobaltine {

LinkJudge::LinkJudge(std::shared_ptr<platform::Queue> main)
    : LinkJudge(std::move(main),
                [](platform::Job job) { platform::runInBackground("links", std::move(job)); }) {}

LinkJudge::LinkJudge(std::shared_ptr<platform::Queue> main, Background background)
    : main_(std::move(main)), background_(std::move(background)) {}

void LinkJudge::judgeToShow(UnjudgedLink link, Then then) {
    std::erase_if(waiting_, [](const Question& other) { return other.purpose == Purpose::showing; });
    add({std::move(link), std::move(then), Purpose::showing});
}

void LinkJudge::add(Question question) {
    if (!question.link.asksFileSystem()) return question.then(question.link.judge());
    waiting_.push_back(std::move(question));
    askNext();
}

void LinkJudge::askNext() {
    if (asked_ || waiting_.empty()) return;
    asked_ = std::move(waiting_.back());
    waiting_.pop_back();
    background_([link = asked_->link, main = main_, self = std::weak_ptr(self_)] {
        main->async([answer = link.judge(), self] {
            if (const auto judge = self.lock()) (*judge)->answered(answer);
        });
    });
}

void LinkJudge::answered(const JudgedLink& answer) {
    Then then = std::move(asked_->then);
    asked_.reset();
    askNext();
    then(answer);
}

} // namespace cobaltine
