#include "engine/interaction/LinkJudge.h"

#include "platform/ManualQueue.h"

#include <gtest/gtest.h>

namespace cobaltine {
namespace {

struct LinkJudgeTest : testing::Test {
    const std::shared_ptr<platform::ManualQueue> main = std::make_shared<platform::ManualQueue>();
    std::vector<platform::Job> background;
    LinkJudge judge{main, [this](platform::Job job) { background.push_back(std::move(job)); }};
    std::vector<std::string> answered;

    LinkJudge::Then takeDown() {
        return [this](const JudgedLink& link) { answered.push_back(link.target.string); };
    }
    void open(const std::string& link) { judge.judge(UnjudgedLink::of(link, false, {}), takeDown()); }
    void point(const std::string& link) { judge.judgeToShow(UnjudgedLink::of(link, false, {}), takeDown()); }
    void finishOne() {
        ASSERT_EQ(background.size(), 1U) << "one at a time";
        std::exchange(background, {}).front()();
        main->turn();
    }
};

using Texts = std::vector<std::string>;

TEST_F(LinkJudgeTest, answersAtOnceWithoutFiles) {
    open("https://a.example");
    EXPECT_EQ(answered, Texts{"https://a.example"});
    EXPECT_TRUE(background.empty());
}

TEST_F(LinkJudgeTest, looksAtOneFileAtATimeTheNewestNext) {
    open("/missing/1");
    open("/missing/2");
    point("/missing/3");
    point("/missing/4");
    open("https://a.example");
    EXPECT_EQ(answered, Texts{"https://a.example"}) << "it waits for no file";
    for (int i = 0; i < 3; ++i) finishOne();
    EXPECT_EQ(answered, (Texts{"https://a.example", "/missing/1", "/missing/4", "/missing/2"}));
    EXPECT_TRUE(background.empty()) << "the pointer has left the third one";
}

TEST_F(LinkJudgeTest, isForgottenByWhatStillWaits) {
    {
        LinkJudge gone(main, [this](platform::Job job) { background.push_back(std::move(job)); });
        gone.judge(UnjudgedLink::of("/missing", false, {}), takeDown());
    }
    finishOne();
    EXPECT_TRUE(answered.empty());
}

} // namespace
} // namespace cobaltine
