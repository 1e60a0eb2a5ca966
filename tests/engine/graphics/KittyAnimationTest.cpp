/*
 * Sends animation commands to a terminal and checks the replies, the pixels shown and the time at
 * which a frame comes and goes. Playback is tested by setting the state of image 1 directly and
 * passing made-up times to kittyGraphicsAdvanceAnimations(), which moves the current frame and
 * returns when it wants to be called next. The commands build on each other, as a new frame gets
 * the next number and later commands refer to it.
 */
#include "engine/graphics/KittyGraphicsCommand.h"
#include "tests/engine/graphics/PictureHost.h"

#include <gtest/gtest.h>

using namespace cobaltine;
using namespace std::string_view_literals;

namespace {

constexpr std::uint64_t millisecond = 1'000'000;

/// The first pixel that image 1 shows, as red, green, blue, alpha.
std::array<int, 4> shownPixel(PictureHost& host) {
    const auto snapshot = kittyGraphicsRenderSnapshot(*host.terminal);
    const auto& rgba = *snapshot.imagesById.at(1).rgba;
    return {rgba[0], rgba[1], rgba[2], rgba[3]};
}

std::size_t shownFrame(PictureHost& host) {
    // currentIndex counts from 0, the frame numbers in the commands from 1. Image 1 must exist.
    return host.terminal->graphics->kitty.primary.findImage(1)->animation.currentIndex + 1;
}

} // namespace

TEST(KittyAnimation, isMadeOfFrames) {
    PictureHost host;
    // The sv suffix keeps the length; without it the data would end at the first zero byte.
    host.command("a=T,i=1,s=1,v=1", "\0\0\xFF\xFF"sv);
    EXPECT_EQ(host.command("a=f,i=1,s=1,v=1,c=1", "\xFF\0\0\x80"sv), "Gi=1,r=2;OK");
    host.command("a=a,i=1,c=2");
    // Red with alpha 128 over opaque blue: 255 * 128 / 255 = 128 of the red, and 255 * 127 / 255 =
    // 127 of the blue remain.
    EXPECT_EQ(shownPixel(host), (std::array{128, 0, 127, 255})) << "laid over the base frame";
    EXPECT_EQ(host.command("a=f,i=1,r=2,X=1,s=1,v=1", "\xFF\0\0\x80"sv), "Gi=1,r=2;OK");
    EXPECT_EQ(shownPixel(host), (std::array{255, 0, 0, 128})) << "in place of it";
    EXPECT_EQ(host.command("a=c,i=1,r=1,c=2,C=1"), "Gi=1;OK");
    EXPECT_EQ(shownPixel(host), (std::array{0, 0, 255, 255}));

    EXPECT_EQ(host.command("a=f,s=1,v=1", "xxxx"), "");
    EXPECT_EQ(host.command("a=f,i=2,s=1,v=1", "xxxx"), "Gi=2;ENOENT: image not found");
    EXPECT_EQ(host.command("a=f,i=1,s=2,v=1", "xxxxxxxx"), "Gi=1;EINVAL: frame dimensions exceed image");
    EXPECT_EQ(host.command("a=f,i=1,s=1,v=1,c=3", "xxxx"), "Gi=1;EINVAL: base frame not found");
    // Four bytes fill the single pixel. The surplus is ignored, and the image now has a frame 3.
    EXPECT_EQ(host.command("a=f,i=1,s=1,v=1", "xxxx and more"), "Gi=1,r=3;OK");
    EXPECT_EQ(host.command("a=c,i=1,r=4,c=1"), "Gi=1;ENOENT: source frame not found");
    EXPECT_EQ(host.command("a=c,i=1,r=1,c=1"), "Gi=1;EINVAL: source and destination rectangles overlap");
    EXPECT_EQ(host.command("a=c,i=1,r=1,c=2,x=1"), "Gi=1;EINVAL: destination rectangle out of bounds");

    host.command("a=a,i=1,c=3");
    host.command("a=d,d=f,i=1,r=2");
    // Frame 3 was on show; with frame 2 gone it has moved up by one and is still the one shown.
    EXPECT_EQ(shownFrame(host), 2u);
    host.command("a=d,d=f,i=1");
    host.command("a=d,d=f,i=1");
    EXPECT_EQ(host.images(), "1");
    host.command("a=d,d=F,i=1");
    EXPECT_EQ(host.images(), "");
}

TEST(KittyAnimation, showsEachFrameForItsTime) {
    PictureHost host;
    host.command("a=T,i=1,s=1,v=1", "1111");
    host.command("a=f,i=1,s=1,v=1,z=10", "2222");
    host.command("a=f,i=1,s=1,v=1,z=-1", "3333");
    host.command("a=f,i=1,s=1,v=1,z=20", "4444");
    // The real clock must not play.
    auto& animation = host.terminal->graphics->kitty.primary.findImage(1)->animation;
    animation.playbackState = KittyGraphicsAnimation::PlaybackState::running;
    animation.maxLoops = 2;
    const auto at = [&](std::uint64_t time) {
        const auto next = kittyGraphicsAdvanceAnimations(*host.terminal, time * millisecond);
        // 0 means that no further call is wanted.
        return std::pair(shownFrame(host), next ? *next / millisecond : 0);
    };
    using Seen = std::pair<std::size_t, std::uint64_t>;
    EXPECT_EQ(at(100), Seen(2, 110)) << "the first one has no time of its own";
    EXPECT_EQ(at(105), Seen(2, 110));
    // Frame 3 has a negative time and is skipped, so frame 4 follows at once and stays for its 20
    // ms.
    EXPECT_EQ(at(110), Seen(4, 130));
    // The second round begins: frame 1 is passed over again, and frame 2 stays until 140.
    EXPECT_EQ(at(130), Seen(2, 140));
    EXPECT_EQ(at(140), Seen(4, 160));
    EXPECT_EQ(at(160), Seen(4, 0)) << "two rounds are over";

    // The count of rounds starts afresh, so it is not the limit that stops the playback here.
    animation.currentLoop = 0;
    animation.playbackState = KittyGraphicsAnimation::PlaybackState::runningWait;
    EXPECT_EQ(at(200), Seen(4, 0)) << "waits for more";
    // This deletes the placement but keeps the image, which shownFrame() still needs.
    host.command("a=d,d=i,i=1");
    animation.playbackState = KittyGraphicsAnimation::PlaybackState::running;
    EXPECT_EQ(at(300), Seen(4, 0)) << "nothing shows it";
}

TEST(KittyAnimation, repaintsOnlyTheRowsThatShowIt) {
    PictureHost host;
    host.feed("\r\n\n");
    host.command("a=T,i=1,s=10,v=40", pixels(400));
    host.command("a=f,i=1,s=10,v=40,z=10", pixels(400));
    auto& animation = host.terminal->graphics->kitty.primary.findImage(1)->animation;
    const auto changedRows = [&](std::uint64_t time) {
        host.terminal->clearUpdateRange();
        animation.playbackState = KittyGraphicsAnimation::PlaybackState::running;
        animation.currentIndex = 0;
        kittyGraphicsAdvanceAnimations(*host.terminal, time * millisecond);
        return host.terminal->getUpdateRange();
    };
    // The picture is 40 pixels high, two rows of 20, and starts in row 2 behind two line feeds.
    EXPECT_EQ(changedRows(100), (RowRange{2, 3}));
    host.feed("\r\n\n\n\n\n\n\n");
    EXPECT_EQ(changedRows(200), std::nullopt) << "out of view";
}
