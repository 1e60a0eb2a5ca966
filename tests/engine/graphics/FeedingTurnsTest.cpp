/*
 * Feeds a terminal in turns and checks where a turn ends: behind work that may take long, before a
 * picture, and when nobody listens any more. take() handles a part of the stream, loadPicture()
 * prepares a picture that the stream has reached, and a later take() shows it together with the
 * text behind it. Between turns the host may write to the same terminal without disturbing the
 * stream.
 */
#include "engine/graphics/FeedingTurns.h"
#include "tests/engine/graphics/PictureHost.h"

#include <gtest/gtest.h>
#include <thread>

using namespace cobaltine;

namespace {

// Only the pointer and the length are passed on, so the callers keep the string in a variable that
// outlives the turns.
Bytes bytesOf(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

std::string row(PictureHost& host, std::int64_t row) {
    return host.terminal->getLine(row)->translateToString({.trimRight = true});
}

/// Decoding and scaling may be steps of their own. What follows the picture comes with it.
void showPicture(FeedingTurns& turns, PictureHost& host) {
    const std::string before = row(host, 4);
    while (!turns.isDone() && row(host, 4) == before) {
        turns.loadPicture();
        turns.take();
    }
}

bool hasPictures(PictureHost& host) {
    return !host.placements().empty() || !rasterImagePlacements(*host.terminal).empty();
}

/// Its bell takes as long as a turn may.
class SlowHost : public PictureHost {
    void bell(Terminal&) override { std::this_thread::sleep_for(std::chrono::milliseconds(5)); }
};

} // namespace

TEST(FeedingTurns, letOthersInBehindWhatMayTakeLong) {
    // An octal escape ends after three digits, so \0336 is ESC followed by 6.
    for (const std::string work : {"x\033[9b", "\033[?40h", "\033[$v", "\033]10;#123\a", "\033c", "\033[2J",
                                   "\033[L", "\0336", "\0338\033[2T"}) { // without the margins
        SlowHost host;
        host.feed("\033[?69h");
        // The bell uses up the time of the first turn, so that turn must end before the b, which
        // reaches the second row in the next one.
        const std::string stream = "\a" + work + "\033[2Hb";
        FeedingTurns turns(*host.terminal, bytesOf(stream));
        turns.take();
        EXPECT_EQ(row(host, 1), "") << work;
        turns.take();
        EXPECT_EQ(row(host, 1), "b") << work;
        EXPECT_TRUE(turns.isDone());
    }
}

TEST(FeedingTurns, endBehindEveryPicture) {
    PictureHost host;
    const std::string pictures[] = {
        "\033_Ga=T,i=1,C=1,s=1,v=1;eHh4eA==\033\\",
        "\033Pq~\033\\",
        "\033]1337;File=inline=1:R0lGODdhAQABAIAAAP///////ywAAAAAAQABAAACAkQBADs=\a",
        "\033]1337;File=inline=1:R0lGODdhAQABAIAAAP///////ywAAAAAAQABAAACAkQBADs=\x9C",
    };
    for (const std::string& picture : pictures) {
        // One host serves all the pictures, so a full reset clears the text and pictures of the
        // round before.
        host.feed("\033c");
        const std::string stream = "a" + picture + "\033[5Hb" + picture + "\033[5Hc";
        FeedingTurns turns(*host.terminal, bytesOf(stream));
        turns.take();
        EXPECT_EQ(row(host, 0), "a") << picture;
        EXPECT_FALSE(hasPictures(host)) << picture;
        host.feed("Host"); // whose first letter must not end up in the string
        EXPECT_EQ(row(host, 0), "aHost") << picture;
        showPicture(turns, host);
        EXPECT_EQ(row(host, 4), "b") << picture;
        EXPECT_TRUE(hasPictures(host)) << picture;
        showPicture(turns, host);
        EXPECT_TRUE(turns.isDone());
        EXPECT_EQ(row(host, 4), "c") << picture;
    }
}

TEST(FeedingTurns, takeNothingMoreForNobody) {
    const std::string stream = "\033_Ga=T,i=1,C=1,s=1,v=1;eHh4eA==\033\\b";
    PictureHost ended;
    FeedingTurns last(*ended.terminal, bytesOf(stream));
    last.take();
    last.loadPicture();
    ended.terminal->programEnded();
    last.take();
    EXPECT_TRUE(last.isDone());
    EXPECT_EQ(ended.images(), "1") << "this picture is the last one";
    // The b behind the picture is not fed any more.
    EXPECT_EQ(row(ended, 0), "");

    PictureHost closed;
    FeedingTurns none(*closed.terminal, bytesOf(stream));
    none.take();
    none.loadPicture();
    closed.terminal->setDelegate(nullptr);
    none.take();
    EXPECT_TRUE(none.isDone());
    // Without a delegate, even the picture that was waiting is not shown.
    EXPECT_EQ(closed.images(), "");
}
