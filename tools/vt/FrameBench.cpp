/*
 * Feeds files to a terminal piece by piece and prepares one frame after each piece, timing the
 * whole preparation and the part spent under the terminal's lock. `benchFrames` reads the options
 * and calls `measure` for each path, which builds a new terminal, session and mailbox and prints
 * the middle of both times.
 */
#include "tools/vt/FrameBench.h"

#include "engine/frames/TerminalRenderSession.h"
#include "engine/selection/SearchService.h"
#include "engine/selection/SelectionService.h"
#include "engine/terminal/Terminal.h"
#include "tools/vt/Options.h"
#include "tools/vt/Screen.h"
#include "tools/vt/WorkedTime.h"

#include <cstdio>
#include <filesystem>
#include <vector>

namespace vt {

namespace {

using namespace cobaltine;

// In seconds. Both lists grow together, by one entry for each frame that was prepared.
struct Times {
    std::vector<double> frame;
    std::vector<double> locked;
};

/// Prepares a frame as a render owner does.
void prepare(TerminalRenderSession& session, TerminalRenderMailbox& mailbox, const FrameViewState& view,
             Times& times) {
    // The request is taken before the clock is read, so its cost is not part of the times.
    const FramePreparationRequest request = *mailbox.takeRequest(view);
    const double start = workedSeconds();
    // Only the copying happens under the lock; `finish` works on the copy after it is released.
    // The locked time includes getting the lock.
    auto copied = session.terminal->terminalLock.withLock([&] { return session.copy(request, mailbox); });
    const double unlocked = workedSeconds();
    // A preparation that yields no copy leaves no times, so it does not pull the middle down.
    if (!copied) return;
    session.finish(std::move(*copied), request, mailbox);
    times.frame.push_back(workedSeconds() - start);
    times.locked.push_back(unlocked - start);
}

void measure(const std::string& path, GridSize size, std::size_t piece) {
    const std::string text = readFile(path);
    if (text.empty()) throw BadArguments("'" + path + "' is empty");
    TerminalOptions options;
    options.cols = size.cols;
    options.rows = size.rows;
    const auto terminal = std::make_shared<Terminal>(nullptr, options);
    TerminalRenderSession session(terminal, std::make_shared<SelectionService>(*terminal),
                                  std::make_shared<SearchService>(*terminal));
    TerminalRenderMailbox mailbox;
    FrameViewState view;
    view.fitGrid(size.cols, size.rows, 1);
    Times times;
    // `substr` cuts the last piece short: 150000 bytes in pieces of 65536 make two full ones and
    // one of 18928. A piece may end inside a character or a control sequence.
    for (std::size_t at = 0; at < text.size(); at += piece) {
        terminal->terminalLock.withLock([&] { terminal->feed(std::string_view(text).substr(at, piece)); });
        prepare(session, mailbox, view, times);
    }
    if (times.frame.empty()) throw BadArguments("'" + path + "' holds its screen back");
    std::printf("%s frame %.3f ms locked %.3f ms\n", std::filesystem::path(path).filename().c_str(),
                middle(times.frame) * 1e3, middle(times.locked) * 1e3);
    // Lets each file's line appear as soon as it is measured, even when the output goes to a pipe.
    std::fflush(stdout);
}

} // namespace

int benchFrames(Arguments arguments) {
    GridSize size;
    std::int64_t piece = 64 << 10;
    OptionReader reader(arguments);
    while (const auto name = reader.next()) {
        if (*name == "--size")
            size = parseSize(reader.value());
        else if (*name == "--piece")
            piece = reader.number(1, 1 << 30);
        else
            reader.refuse();
    }
    if (reader.rest().empty()) throw BadArguments("which file?");
    for (const std::string_view path : reader.rest())
        measure(std::string(path), size, static_cast<std::size_t>(piece));
    return 0;
}

} // namespace vt
