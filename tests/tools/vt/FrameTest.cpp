/*
 * Runs scripted steps through framesObject() and checks the JSON that comes back: the cells and
 * cursor of the final rows, the frames with the rows they copied, and the pacing. Steps such as
 * feed, tick and view are applied in the order given, so the place of a tick decides which changes
 * share a frame.
 */
#include "tools/vt/Frame.h"

#include <QJsonArray>
#include <gtest/gtest.h>
#include <initializer_list>

using namespace vt;

namespace {

QJsonObject frames(std::initializer_list<std::string_view> arguments) {
    return framesObject(std::span(arguments.begin(), arguments.size()));
}

} // namespace

// The row is 80 columns wide and runs from the right. The four Hebrew letters take x 79 down to 76
// and the space 75, while abc keeps its own direction at 72 to 74. Cells are listed from left to
// right without the space, so a comes first and column 0 last. The cursor follows at 71.
TEST(Frame, showsWhereEachCharacterStands) {
    const QJsonObject object =
        frames({"--cells", "feed:\\xd7\\xa9\\xd7\\x9c\\xd7\\x95\\xd7\\x9d \\e[31mabc"});
    const QJsonValue row = object["rows"][0];
    EXPECT_EQ(row["direction"], "rightToLeft");
    EXPECT_EQ(row["cells"].toArray().size(), 7);
    EXPECT_EQ(row["cells"][0]["text"], "a");
    EXPECT_EQ(row["cells"][0]["x"], 72);
    EXPECT_NE(row["cells"][0]["color"], "#ffffff");
    EXPECT_EQ(row["cells"][6]["x"], 79);
    EXPECT_EQ(row["cells"][6]["col"], 0);
    EXPECT_EQ(object["cursor"]["x"], 71);
}

// Both letters fed before the tick land in frame 1, which copies all five rows. The c has no tick
// after it but still gets a frame, with just its row copied, and then the pacing stops.
TEST(Frame, paintsOnceForAllChangesBeforeATickAndThenRests) {
    const QJsonObject object = frames({"--size", "10x5", "feed:a", "feed:b", "tick:1", "feed:c"});
    const QJsonArray expected{QJsonObject{{"tick", 1},
                                          {"copied", QJsonArray{0, 1, 2, 3, 4}},
                                          {"repaint", QJsonArray{0, 4}},
                                          {"resized", QJsonValue::Null}},
                              QJsonObject{{"tick", 2},
                                          {"copied", QJsonArray{0}},
                                          {"repaint", QJsonArray{0, 1}},
                                          {"resized", QJsonValue::Null}}};
    EXPECT_EQ(object["frames"], expected);
    EXPECT_EQ(object["pacing"]["deliveries"], 1);
    EXPECT_EQ(object["pacing"]["running"], false);
}

TEST(Frame, leavesAViewAloneThatNobodySees) {
    const QJsonObject object = frames({"--size", "10x5", "tick:1", "view:visible=false", "feed:a", "tick:5"});
    EXPECT_EQ(object["frames"].toArray().size(), 1);
    // The rows tell what was last painted, so the a that was fed while hidden is missing.
    EXPECT_EQ(object["rows"][0]["text"], "");
}
