#include "engine/interaction/PointedLink.h"

#include "tests/engine/interaction/Hand.h"

namespace cobaltine {
namespace {

/// A terminal whose links all open, except those that hold "bad".
struct LinkDesk final : LinkHost {
    explicit LinkDesk(std::string_view text) : hand(text, {.cols = 40, .rows = 5}) {}

    Terminal& terminal() override { return hand.terminal(); }
    SelectionService& selection() override { return hand.selection(); }
    bool isLink(const FoundLink& link) override { return !link.link.contains("text"); }
    bool showsHand(const FoundLink& link) override { return !link.link.contains("bad"); }
    void preview(const FoundLink* link) override { previewed = link ? link->link : ""; }
    void highlight(const std::vector<LinkMatch::RowRange>* rows) override { highlighted = rows != nullptr; }
    void open(const FoundLink& link) override { opened.push_back(link.link); }

    /// What is seen with the pointer at the first column of a row.
    std::string seen(std::int64_t row, KeyModifiers modifiers) {
        const bool isHand = pointed.pointsAt(Hand::at(0, row).place, modifiers);
        return std::string(isHand ? "hand " : "") + (highlighted ? "line " : "") + previewed;
    }

    Hand hand;
    PointedLink pointed{*this};
    std::string previewed;
    bool highlighted = false;
    std::vector<std::string> opened;
};

constexpr std::string_view links = "https://a.example\r\n"
                                   "\033]8;id=x;https://b.example\amade\033]8;;\a\r\n"
                                   "\033]8;;https://bad.example\amade\033]8;;\a\r\n"
                                   "https://text.example";
constexpr KeyModifiers ctrl{KeyModifier::control};

TEST(PointedLink, standsOutAsTheModeWants) {
    struct Case {
        LinkHighlightMode mode;
        KeyModifiers modifiers;
        std::string inText;
        std::string made;
    };
    const Case cases[] = {
        {LinkHighlightMode::hoverWithModifier, {}, "", ""},
        {LinkHighlightMode::hoverWithModifier, ctrl, "hand line ", "hand line https://b.example"},
        {LinkHighlightMode::hover, {}, "hand line ", "hand line "},
        {LinkHighlightMode::always, {}, "", "hand "},
        {LinkHighlightMode::alwaysWithModifier, {}, "", ""},
        {LinkHighlightMode::alwaysWithModifier, ctrl, "", "hand https://b.example"},
    };
    for (const Case& each : cases) {
        LinkDesk desk(links);
        desk.pointed.mode = each.mode;
        SCOPED_TRACE(static_cast<int>(each.mode));
        EXPECT_EQ(desk.seen(0, each.modifiers), each.inText);
        EXPECT_EQ(desk.seen(1, each.modifiers), each.made);
        EXPECT_EQ(desk.seen(4, each.modifiers), "");
    }
    LinkDesk desk(links);
    EXPECT_EQ(desk.seen(2, ctrl), "line https://bad.example");
    EXPECT_EQ(desk.seen(3, ctrl), "") << "the host takes it for text";
}

TEST(PointedLink, opensTheOneThatWasPressed) {
    LinkDesk desk(links);
    const PointerEvent onFirst = Hand::at(2, 0, ctrl);
    EXPECT_TRUE(desk.pointed.pressed(onFirst));
    EXPECT_TRUE(desk.pointed.clicked(onFirst));
    EXPECT_EQ(desk.opened, std::vector<std::string>{"https://a.example"});

    desk.pointed.pressed(onFirst);
    desk.hand.feed("\033[Hhttps://other.example");
    EXPECT_FALSE(desk.pointed.clicked(onFirst)) << "another one has come under the pointer";
    EXPECT_FALSE(desk.pointed.pressed(Hand::at(2, 2, ctrl))) << "it would not open";
    EXPECT_TRUE(desk.pointed.clicked(Hand::at(2, 2, ctrl))) << "so the user is told why";
    EXPECT_EQ(desk.opened.size(), 2U);
    EXPECT_FALSE(desk.pointed.pressed(Hand::at(2, 0)));
    EXPECT_FALSE(desk.pointed.clicked(Hand::at(2, 0))) << "without the key it is text";
}

} // namespace
} // namespace cobaltine
