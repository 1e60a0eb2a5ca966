/*
 * Compares what an external host shows with what the terminal's own view paints, pixel by pixel,
 * while random steps change both. A vt::ViewStage holds the terminal; anyStep(), anyPicture() and
 * anyOutput() supply the changes, the host follows after each of them, and painted() gives the
 * picture to measure it by. The comparison runs without the GPU and with two of its buffering
 * modes. A smaller test checks that grid sizes survive the way from cells to points and back.
 */
#include "tools/vt/ExternalHost.h"
#include "tests/engine/glyphs/AnyOutput.h"
#include "tests/engine/glyphs/PaintedTerminal.h"
#include "tools/vt/ViewOptions.h"

#include <gtest/gtest.h>

#include <optional>
#include <random>
#include <string>

namespace cobaltine {

namespace {

constexpr double scale = 1.25; // where points don't fall on pixels

/// The same terminal painted by its own view, all at once.
platform::Bitmap painted(vt::ViewStage& stage) {
    // A new picture for each call, so nothing painted for an earlier step can remain in it.
    TerminalPicture picture;
    // The request has to be prepared first, since withSnapshot() then hands out the state that is
    // painted.
    stage.owner.prepare(*stage.owner.mailbox.takeRequest(stage.capture()));
    stage.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
        picture.paint(snapshot, std::nullopt);
        picture.paintCaret(snapshot, TerminalPicture::Caret{.style = snapshot.cursorStyle});
    });
    return PaintedTerminal::composed(picture);
}

/// Then right-to-left text may depend on lines that the host doesn't have.
bool isTextCutOff(vt::ViewStage& stage) {
    return stage.terminal().terminalLock.withLock([&] {
        const Buffer& buffer = stage.terminal().buffer();
        const std::int64_t below = buffer.yDisp() + buffer.rows();
        // A wrapped line continues the one before it. So text is cut off when the top line is
        // wrapped, or when the line below the screen is; at the end of the buffer there is no such
        // line to ask.
        return buffer.lines()[buffer.yDisp()].isWrapped() ||
               (below < buffer.lines().count() && buffer.lines()[below].isWrapped());
    });
}

// Empty in 12 of 16 cases, which tells the caller to feed output instead.
std::string anyStep(std::mt19937& random) {
    const auto number = [&](unsigned from, unsigned to) {
        // Both bounds are included: for 6 to 9 the remainder of 4 gives 0 to 3.
        return std::to_string(from + random() % (to - from + 1));
    };
    switch (random() % 16) {
    case 0: return "resize:" + number(12, 28) + "x" + number(6, 9);
    case 1: return "scroll:" + number(0, 4);
    case 2:
        return "select:text:" + number(0, 3) + "," + number(0, 8) + "-" + number(3, 5) + "," + number(0, 8);
    case 3: return "view:useBrightColors=" + std::string(random() % 2 ? "true" : "false");
    default: return {};
    }
}

/// One that stands on lines, which other output then takes rows out of.
std::string anyPicture(std::mt19937& random) {
    const auto number = [&](unsigned limit) { return std::to_string(random() % limit + 1); };
    // Terminals count rows and columns from 1, hence the 1 that number() adds.
    const std::string place = "\x1b[" + number(6) + ";" + number(16) + "H";
    // Half of the pictures are sixel drawings, the others image files scaled to 1 to 9 cells by 1
    // to 4.
    if (random() % 2)
        return place + "\x1bP0;1q#1;2;90;20;10#2;2;10;60;90#1!40~-!30~-#2!40~-!40~-!20~-#1!40~-#2!9~\x1b\\";
    return place + "\x1b]1337;File=inline=1;width=" + number(9) + ";height=" + number(4) +
           ":iVBORw0KGgoAAAANSUhEUgAAAAMAAAACCAIAAAASFvFNAAAAFklEQVR42mP4paGhAcYMv4DULyDxCwBZugozp2ZX6QAAAABJ"
           "RU5ErkJggg==\a";
}

/// A whole number of cells needn't be one of points.
TEST(TerminalRenderView, HasAllTheCellsThatFillItsPixels) {
    vt::ExternalHost::prepareApplication(scale);
    for (const double points : {10.0, 11.0, 13.0}) {
        const TerminalRenderView view(platform::Font::named("DejaVu Sans Mono", points).value());
        const platform::Size cell = view.cellSize();
        for (std::int64_t count = 1; count <= 200; ++count) {
            const double width = cell.width * static_cast<double>(count);
            const double height = cell.height * static_cast<double>(count);
            // Widths in points are fractions here: a cell of 9 pixels would be 7.2 points wide. A
            // product that comes out slightly too small must still give the whole count, not one
            // cell less.
            ASSERT_EQ(view.gridSize({.width = width, .height = height}), (FrameTerminalSize{count, count}));
            // The point on the right edge of the last cell already belongs to the next column,
            // whose number is the count because columns start at 0.
            ASSERT_EQ(view.cell({.x = width, .y = 0}).column, count) << points;
        }
    }
}

// The parameter is the GPU's buffering mode, or nothing for painting without the GPU.
class ExternalHost : public testing::TestWithParam<std::optional<GpuBufferingMode>> {};

TEST_P(ExternalHost, ShowsTheSamePixelsAsTheTerminalsOwnView) {
    vt::ExternalHost::prepareApplication(scale);
    for (unsigned seed = 1; seed <= 3; ++seed) {
        // Fixed seeds make the same steps come again, so a failure can be repeated from the seed
        // and step it prints.
        std::mt19937 random(seed);
        vt::ViewOptions options{.size = {.cols = 20, .rows = 8}, .font = "DejaVu Sans Mono", .points = 11};
        options.scale = scale;
        vt::ViewStage stage(options.terminal(), options.view());
        vt::ExternalHost host(stage, true);
        if (GetParam()) {
            host.useGpu();
            host.view.setGpuBufferingMode(*GetParam());
        }
        std::string steps;
        for (int step = 0; step < 150; ++step) {
            const std::string change = anyStep(random);
            // One output in eight is a picture, and one in eight of the rest deletes the cursor's
            // line, which pulls rows out from under pictures.
            const std::string output = !change.empty()     ? ""
                                       : random() % 8 == 0 ? anyPicture(random)
                                       : random() % 8 == 0 ? "\x1b[M"
                                                           : anyOutput(random);
            steps += change.empty() ? output : "\n" + change + "\n";
            if (change.empty())
                stage.feed(output);
            else
                stage.perform(change);
            if (random() % 20 == 0) host.exchangeStore();
            // The host follows after every step, though about one step in three is compared, so
            // mistakes that build up over several updates can show.
            host.follow();
            if (random() % 3 != 0 || isTextCutOff(stage)) continue;
            // Without the GPU the pixels have to be equal; with it, small differences up to the
            // tolerance pass.
            ASSERT_EQ(difference(host.shown(), painted(stage), GetParam() ? gpuTolerance : 0), "")
                << "seed " << seed << ", step " << step << "\n"
                << testing::PrintToString(steps);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Renderers, ExternalHost,
                         testing::Values(std::nullopt, GpuBufferingMode::perRowPersistent,
                                         GpuBufferingMode::perFrameAggregated));

} // namespace

} // namespace cobaltine
