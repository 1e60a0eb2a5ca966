#include "tools/vt/Picture.h"

#include "engine/glyphs/TerminalPicture.h"
#include "tools/vt/Options.h"
#include "tools/vt/ViewStage.h"

#include <charconv>
#include <cstdio>
#include <optional>
#include <string>

namespace vt {

namespace {

using namespace cobaltine;

double positiveNumber(std::string_view text, double limit) {
    double number = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    if (error != std::errc() || end != text.end() || !(number > 0 && number <= limit))
        throw BadArguments("'" + std::string(text) + "' is no size");
    return number;
}

/// Prepares the frames that are due and paints them, as a window does.
void paint(ViewStage& stage, TerminalPicture& picture, bool hasFocus) {
    const auto frame = stage.owner.prepare(*stage.owner.mailbox.takeRequest(stage.view));
    stage.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
        picture.paint(snapshot, frame ? frame->region : std::nullopt);
        picture.paintCaret(snapshot,
                           TerminalPicture::Caret{.style = snapshot.cursorStyle, .hasFocus = hasFocus});
    });
}

int run(Arguments arguments) {
    if (arguments.empty()) throw BadArguments("which file to draw into?");
    const std::string file(arguments[0]);
    ScreenOptions screen;
    std::string font;
    double points = 13;
    double scale = 1;
    bool hasFocus = true;
    OptionReader reader(arguments.subspan(1));
    while (const auto name = reader.next()) {
        if (*name == "--size")
            screen.size = parseSize(reader.value());
        else if (*name == "--font")
            font = reader.value();
        else if (*name == "--points")
            points = positiveNumber(reader.value(), 200);
        else if (*name == "--scale")
            scale = positiveNumber(reader.value(), 10);
        else if (*name == "--unfocused")
            hasFocus = false;
        else
            reader.refuse();
    }

    const auto normal =
        font.empty() ? platform::Font::monospaced(points) : platform::Font::named(font, points);
    if (!normal) throw BadArguments("no font '" + font + "'");
    FrameViewState view;
    view.fonts = {.normal = *normal,
                  .bold = normal->bold(),
                  .italic = normal->italic(),
                  .boldItalic = normal->boldItalic(),
                  .unCascadedPrimaryFaces = {}};
    view.cursorHasFocus = hasFocus;
    view.fitGrid(screen.size.cols, screen.size.rows, scale);

    ViewStage stage(screen.terminal(), view);
    TerminalPicture picture;
    paint(stage, picture, hasFocus);
    for (const std::string_view step : reader.rest()) {
        stage.perform(step);
        paint(stage, picture, hasFocus);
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
