/*
 * Performs steps on a terminal's view and writes the resulting picture to a PNG file. perform
 * calls back to draw before the first step and after each one while the view is visible, so the
 * picture grows through successive repaints. With --gpu the frames are also drawn by GpuPicture,
 * and any difference from the painter's picture makes the exit status 1. Where VT_WINDOW is
 * defined, --external sends the same steps through an ExternalHost instead.
 */
#include "tools/vt/Picture.h"

#include "engine/glyphs/TerminalPicture.h"
#include "tools/vt/GpuPicture.h"
#include "tools/vt/ViewOptions.h"
#include "tools/vt/ViewStage.h"
#ifdef VT_WINDOW
#include "tools/vt/ExternalHost.h"
#endif

#include <QJsonDocument>
#include <algorithm>
#include <cstdio>
#include <functional>
#include <optional>
#include <string>

namespace vt {

namespace {

using namespace cobaltine;

/// Prepares the frames that are due and paints them, as a window does.
void paint(ViewStage& stage, TerminalPicture& picture, bool hasFocus) {
    const auto frame = stage.owner.prepare(*stage.owner.mailbox.takeRequest(stage.capture()));
    stage.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
        // If no frame was prepared, paint gets no region. The caret is painted after the text in
        // either case.
        picture.paint(snapshot, frame ? frame->region : std::nullopt);
        picture.paintCaret(snapshot,
                           TerminalPicture::Caret{.style = snapshot.cursorStyle, .hasFocus = hasFocus});
    });
}

int write(const platform::Bitmap& shown, const std::string& file) {
    if (shown.writePng(file)) return 0;
    std::fprintf(stderr, "vt: cannot write %s\n", file.c_str());
    return 1;
}

/// Prints how the GPU's picture compares with the painter's. Returns the exit status.
int tell(const QJsonObject& comparison) {
    std::puts(QJsonDocument(comparison).toJson(QJsonDocument::Compact).constData());
    return comparison["differing"].toInt() == 0 ? 0 : 1;
}

/// Performs the steps, and calls `show` before them and after each one, while the view is visible.
void perform(ViewStage& stage, Arguments steps, const std::function<void()>& show) {
    show();
    bool isVisible = true;
    for (const std::string_view step : steps) {
        // This step is handled here and does not reach the stage. While the view is hidden the
        // other steps still take effect but nothing is drawn, so their changes wait for the next
        // visible step; "view:visible=true" itself draws again.
        constexpr std::string_view showing = "view:visible=";
        if (step.starts_with(showing))
            isVisible = parseBool(step.substr(showing.size()));
        else
            stage.perform(step);
        if (isVisible) show();
    }
}

int run(Arguments arguments) {
    if (arguments.empty()) throw BadArguments("which file to draw into?");
    const std::string file(arguments[0]);
    ViewOptions options;
    bool hasFocus = true;
    bool usesGpu = false;
    [[maybe_unused]] bool isExternal = false; // where there is a window to build
    OptionReader reader(arguments.subspan(1));
    while (const auto name = reader.next()) {
        if (*name == "--unfocused")
            hasFocus = false;
        else if (*name == "--gpu")
            usesGpu = true;
#ifdef VT_WINDOW
        else if (*name == "--external")
            isExternal = true;
#endif
        else if (!options.take(*name, reader))
            reader.refuse();
    }
    FrameViewState view = options.view();
    // Focus is needed twice: the view state carries it into the frames, and paint passes it on for
    // the caret.
    view.cursorHasFocus = hasFocus;

    ViewStage stage(options.terminal(), view);
#ifdef VT_WINDOW
    if (isExternal) {
        // Comes before the host is built, and is skipped entirely when no window is asked for.
        ExternalHost::prepareApplication(options.scale);
        ExternalHost host(stage, hasFocus);
        if (usesGpu) host.useGpu();
        perform(stage, reader.rest(), [&] { host.follow(); });
        const int status = usesGpu ? tell(host.comparison()) : 0;
        // tell has already printed the comparison, and the file is written even if the pictures
        // differ. Either failure gives 1.
        return std::max(write(host.shown(), file), status);
    }
#endif
    std::optional<GpuPicture> gpu;
    if (usesGpu) gpu.emplace(stage.owner);
    TerminalPicture picture;
    perform(stage, reader.rest(), [&] {
        // paint comes first because it prepares the frame in stage.owner, which the GPU picture
        // was built on.
        paint(stage, picture, hasFocus);
        if (gpu) gpu->draw();
    });
    platform::Bitmap shown(picture.width(), picture.height());
    picture.compose({0, 0, shown.width(), shown.height()}, shown);
    int status = 0;
    if (gpu) {
        // The comparison must come before shown is replaced, or the GPU's picture would be
        // compared with itself. If there is a GPU picture, it is what the file gets.
        status = tell(gpu->comparedWith(shown));
        if (const auto drawn = gpu->shown()) shown = *drawn;
    }
    return std::max(write(shown, file), status);
}

} // namespace

const Command pictureCommand{"picture",
                             "FILE.png [--size COLSxROWS] [--font NAME] [--points P] [--scale S] "
                             "[--unfocused] [--gpu] [--external] STEP...",
                             run};

} // namespace vt
