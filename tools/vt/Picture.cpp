#include "tools/vt/Picture.h"

#include "engine/glyphs/TerminalPicture.h"
#include "tools/vt/ViewOptions.h"
#include "tools/vt/ViewStage.h"

#include <cstdio>
#include <optional>
#include <string>

namespace vt {

namespace {

using namespace cobaltine;

/// Prepares the frames that are due and paints them, as a window does.
void paint(ViewStage& stage, TerminalPicture& picture, bool hasFocus) {
    const auto frame = stage.owner.prepare(*stage.owner.mailbox.takeRequest(stage.capture()));
    stage.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
        picture.paint(snapshot, frame ? frame->region : std::nullopt);
        picture.paintCaret(snapshot,
                           TerminalPicture::Caret{.style = snapshot.cursorStyle, .hasFocus = hasFocus});
    });
}

int run(Arguments arguments) {
    if (arguments.empty()) throw BadArguments("which file to draw into?");
    const std::string file(arguments[0]);
    ViewOptions options;
    bool hasFocus = true;
    OptionReader reader(arguments.subspan(1));
    while (const auto name = reader.next()) {
        if (*name == "--unfocused")
            hasFocus = false;
        else if (!options.take(*name, reader))
            reader.refuse();
    }
    FrameViewState view = options.view();
    view.cursorHasFocus = hasFocus;

    ViewStage stage(options.terminal(), view);
    TerminalPicture picture;
    paint(stage, picture, hasFocus);
    bool isVisible = true;
    for (const std::string_view step : reader.rest()) {
        constexpr std::string_view showing = "view:visible=";
        if (step.starts_with(showing))
            isVisible = parseBool(step.substr(showing.size()));
        else
            stage.perform(step);
        if (isVisible) paint(stage, picture, hasFocus);
    }
    platform::Bitmap shown(picture.width(), picture.height());
    picture.compose({0, 0, shown.width(), shown.height()}, shown);
    if (shown.writePng(file)) return 0;
    std::fprintf(stderr, "vt: cannot write %s\n", file.c_str());
    return 1;
}

} // namespace

const Command pictureCommand{"picture",
                             "FILE.png [--size COLSxROWS] [--font NAME] [--points P] [--scale S] "
                             "[--unfocused] STEP...",
                             run};

} // namespace vt
