#pragma once

#include "engine/selection/JudgedLink.h"
#include "platform/Queue.h"

#include <functional>
#include <memory>
#include <vector>

namespace cobaltine {

/// Judges links without keeping the main thread waiting. On the main thread.
///
/// Web addresses are judged at once. Where files have to be looked at, that may never end, so it happens in
/// the background: one at a time, the newest next.
class LinkJudge {
  public:
    using Background = std::function<void(platform::Job)>;
    using Then = std::move_only_function<void(const JudgedLink&)>;

    /// Answers come over the main queue.
    explicit LinkJudge(std::shared_ptr<platform::Queue> main);
    LinkJudge(std::shared_ptr<platform::Queue> main, Background background);

    /// Answers to whoever wants something done.
    void judge(UnjudgedLink link, Then then) { add({std::move(link), std::move(then), Purpose::opening}); }
    /// Only the last one counts.
    void judgeToShow(UnjudgedLink link, Then then);

  private:
    enum class Purpose : std::uint8_t { opening, showing };
    struct Question {
        UnjudgedLink link;
        Then then;
        Purpose purpose;
    };
    void add(Question question);
    void askNext();
    void answered(const JudgedLink& answer);

    const std::shared_ptr<platform::Queue> main_;
    const Background background_;
    std::vector<Question> waiting_;
    std::optional<Question> asked_;
    const std::shared_ptr<LinkJudge*> self_ = std::make_shared<LinkJudge*>(this);
};

} // namespace cobaltine
