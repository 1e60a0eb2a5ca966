/*
 * Feeds files to a terminal piece by piece and times the painting after each piece, first of the
 * whole view and then of the region that changeLetter made due. For each file and each of two
 * contrast ratios it prints the middle time of both kinds. Feeding and preparing frames stay
 * outside the measured time.
 */
#include "tools/vt/PaintBench.h"

#include "engine/glyphs/TerminalPicture.h"
#include "tools/vt/Screen.h"
#include "tools/vt/ViewOptions.h"
#include "tools/vt/ViewStage.h"
#include "tools/vt/WorkedTime.h"

#include <cstdio>
#include <filesystem>
#include <vector>

namespace vt {

namespace {

using namespace cobaltine;

/// Prepares a frame, and returns what painting it took.
double paintedSeconds(ViewStage& stage, TerminalPicture& picture, bool isWhole) {
    const auto frame = stage.owner.prepare(*stage.owner.mailbox.takeRequest(stage.view));
    double seconds = 0;
    stage.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
        const double start = workedSeconds();
        // frame.value() is reached only for a partial painting, and throws if no frame was
        // prepared.
        picture.paint(snapshot, isWhole ? stage.view.viewBounds : frame.value().region);
        seconds = workedSeconds() - start;
    });
    return seconds;
}

void measure(const std::string& path, const ViewOptions& options, std::size_t piece, double contrast) {
    const std::string text = readFile(path);
    // An empty file would leave both lists without a time to take the middle of.
    if (text.empty()) throw BadArguments("'" + path + "' is empty");
    FrameViewState view = options.view();
    view.minimumContrastRatio = contrast;
    ViewStage stage(options.terminal(), view);
    TerminalPicture picture;
    // This painting is not counted, which keeps the cost of the very first frame out of the
    // results.
    paintedSeconds(stage, picture, true);
    std::vector<double> whole;
    std::vector<double> row;
    for (std::size_t at = 0; at < text.size(); at += piece) {
        // substr shortens the last piece: 150000 bytes in pieces of 65536 give 65536, 65536 and
        // 18928.
        stage.feed(std::string_view(text).substr(at, piece));
        whole.push_back(paintedSeconds(stage, picture, true));
        // Comes after the whole painting, so the piece just fed is already painted and does not
        // count towards the row.
        stage.changeLetter();
        row.push_back(paintedSeconds(stage, picture, false));
    }
    std::printf("%s contrast %.1f whole %.2f ms row %.2f ms\n",
                std::filesystem::path(path).filename().c_str(), contrast, middle(whole) * 1e3,
                middle(row) * 1e3);
    // Shows each result as soon as it is known, even when the output goes to a pipe.
    std::fflush(stdout);
}

} // namespace

int benchPainting(Arguments arguments) {
    ViewOptions options;
    std::int64_t piece = 64 << 10;
    OptionReader reader(arguments);
    while (const auto name = reader.next()) {
        if (*name == "--piece")
            piece = reader.number(1, 1 << 30);
        else if (!options.take(*name, reader))
            reader.refuse();
    }
    if (reader.rest().empty()) throw BadArguments("which file?");
    constexpr double asTheyAre = 1, legible = 4.5; // as in an SSH tab
    for (const std::string_view path : reader.rest())
        for (const double contrast : {asTheyAre, legible})
            measure(std::string(path), options, static_cast<std::size_t>(piece), contrast);
    return 0;
}

} // namespace vt
