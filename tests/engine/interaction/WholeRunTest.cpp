/*
 * Starts the real program in a window on a display of its own, drives it with synthetic mouse and
 * keyboard input and checks what comes out at the other end. What the shell in the window receives
 * lands in one file, what the desktop is asked to open in another. Both arrive late, so the tests
 * poll a file for the expected length and then compare its content.
 */
#include "platform/File.h"
#include "platform/testing/TestDisplay.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <sstream>
#include <unistd.h>

using platform::HelperProgram;
using platform::TestDisplay;

namespace {

namespace fs = std::filesystem;

/// A window on a display of its own, whose program writes down what it gets.
class WindowRun {
  public:
    // The output becomes a printf format in single quotes, so it must hold no single quote, and a
    // percent sign would start a conversion. Backslash escapes are left for printf to expand.
    WindowRun(double scale, const std::string& output) {
        auto environment = display.environment();
        environment.push_back("QT_SCALE_FACTOR=" + std::to_string(scale));
        // Only an entry that equals this one exactly is replaced. The directory goes in front so
        // that its xdg-open is found before one of the system.
        std::ranges::replace(environment, "PATH=/usr/bin:/bin",
                             "PATH=" + programs().string() + ":/usr/bin:/bin");
        environment.push_back("BROWSER=xdg-open");
        installBrowser();
        // Raw mode comes first, so that control bytes reach cat unchanged and without an echo. The
        // shell creates the file only when it gets to cat, so its existence tells that the output
        // has been printed.
        const std::string program = "stty raw -echo; printf '" + output + "'; cat > " + heardFile().string();
        window_ = std::make_unique<HelperProgram>(HelperProgram::Command{
            .path = fs::read_symlink("/proc/self/exe").parent_path() / "vt",
            .arguments = {"window", "--size", "40x5", "--", "sh", "-c", program},
            .environment = std::move(environment),
        });
        while (window_->isRunning() && !fs::exists(heardFile())) usleep(10'000);
        display.run({"search", "--sync", "--onlyvisible", "--class", "vt"});
    }

    /// Waits until the program has heard as much.
    std::string heard(std::size_t size) const { return written(heardFile(), size); }
    /// Waits until the desktop has opened addresses of this length, each on a line of its own.
    std::string opened(std::size_t size) const { return written(openedFile(), size); }

    void clickWithCtrl(const char* x, const char* y) const {
        display.run({"mousemove", x, y, "keydown", "ctrl", "click", "1", "keyup", "ctrl"});
    }

    // Declared before window_, so that the window is destroyed first and the display outlives it.
    const TestDisplay display;

  private:
    static std::string written(const fs::path& file, std::size_t size) {
        std::string text;
        // Gives up after 2000 rounds of 10 ms, about 20 seconds, and returns what there is, so
        // callers have to check the result. It can also be longer than asked for.
        for (int patience = 2000; patience > 0 && text.size() < size; --patience) {
            text = platform::readFile(file).value_or("");
            usleep(10'000);
        }
        return text;
    }

    /// What the desktop opens addresses with.
    void installBrowser() const {
        const fs::path browser = programs() / "xdg-open";
        fs::create_directory(programs());
        platform::replaceFile(browser, "#!/bin/sh\necho \"$1\" >> " + openedFile().string() + "\n").value();
        fs::permissions(browser, fs::perms::owner_all);
    }

    fs::path programs() const { return display.home() / "programs"; }
    fs::path heardFile() const { return display.home() / "heard"; }
    fs::path openedFile() const { return display.home() / "opened"; }
    std::unique_ptr<HelperProgram> window_;
};

struct WholeRun : testing::Test {
    void SetUp() override {
        if (const auto missing = TestDisplay::missingPiece()) GTEST_SKIP() << *missing;
    }
};

/// The column of each press.
std::vector<int> columns(const std::string& reports) {
    std::vector<int> result;
    // A press ends in M and a release in m, so whichever comes first tells them apart. The prefix
    // has five characters; from "7;1M" behind it stoi reads 7 and stops at the semicolon.
    for (std::size_t at = 0; (at = reports.find("\033[<0;", at)) != std::string::npos; ++at)
        if (reports.find('M', at) < reports.find('m', at))
            result.push_back(std::stoi(reports.substr(at + 5)));
    return result;
}

TEST_F(WholeRun, everyPixelOfARowHitsItsOwnColumn) {
    for (const double scale : {1.0, 1.25, 1.75}) {
        const WindowRun run(scale, "\\033[?1000h\\033[?1006h");
        constexpr int pixels = 300;
        std::vector<std::string> orders;
        for (int x = 0; x < pixels; ++x)
            orders.insert(orders.end(),
                          {"mousemove", std::to_string(x), "5", "mousedown", "1", "mouseup", "1"});
        run.display.run(orders);

        constexpr std::size_t shortestClick = 2 * std::string_view("\033[<0;1;1M").size();
        std::vector<int> hit;
        // Columns from 10 on make longer reports, so the full length is not known beforehand.
        // Begin with the least, 300 * 18 = 5400, and ask for one more until 300 presses are in.
        for (std::size_t size = pixels * shortestClick; hit.size() < pixels; ++size) {
            const std::string reports = run.heard(size);
            ASSERT_GE(reports.size(), size) << "clicks are missing at scale " << scale;
            hit = columns(reports);
        }
        // The pixels that hit column 1 measure a cell: if there are 8, pixel 17 has to hit column
        // 17 / 8 + 1 = 3.
        const auto width = std::ranges::count(hit, 1);
        EXPECT_GE(width, 6 * scale);
        for (int x = 0; x < pixels; ++x)
            EXPECT_EQ(hit[static_cast<std::size_t>(x)], x / width + 1) << x << " at " << scale;
    }
}

TEST_F(WholeRun, selectsCopiesAndPastes) {
    const WindowRun run(1, "hello world");
    run.display.run({"mousemove", "12", "5", "click", "--repeat", "2", "--delay", "20", "1"});
    run.display.run({"mousemove", "100", "50", "click", "2"});
    EXPECT_EQ(run.heard(5), "hello");
    // From here on the two selections differ: the clipboard keeps "hello", while the next double
    // click makes "world" what the middle button pastes.
    run.display.press("ctrl+shift+c");
    run.display.run({"mousemove", "60", "5", "click", "--repeat", "2", "--delay", "20", "1"});
    run.display.press("ctrl+shift+v");
    run.display.run({"click", "2"});
    EXPECT_EQ(run.heard(15), "hellohelloworld");
}

/// All of it over a program that wants the mouse, and hears only what is pasted in the end.
TEST_F(WholeRun, opensLinksAndFindsTextBehindTheProgramsBack) {
    // The line feeds scroll the needle out of the five rows, so the search has to reach into the
    // history. The first address must be opened without the full stop behind it, the second is
    // hidden behind the text "link".
    const WindowRun run(1, "a needle\\r\\n\\n\\n\\n\\n\\n\\n\\033[Hsee https://a.example/in?text=1.\\r\\n"
                           "\\033]8;;https://b.example/made\\007link\\033]8;;\\007\\033[?1000h\\033[?1006h");
    const std::string links = "https://a.example/in?text=1\nhttps://b.example/made\n";
    run.clickWithCtrl("100", "5");
    // Without this wait the two openers could append their lines in either order.
    run.opened(links.find('\n') + 1);
    run.clickWithCtrl("5", "20");
    EXPECT_EQ(run.opened(links.size()), links);

    run.display.press("ctrl+shift+f");
    run.display.type("NEEDLE");
    run.display.press("Return");
    run.display.run({"mousemove", "60", "24", "click", "1", "click", "4"}); // in the bar
    run.display.press("Escape");
    run.display.press("ctrl+shift+c");
    run.display.press("ctrl+shift+v");
    // The whole file is compared, so a mouse report from any click before would stand in front of
    // the needle.
    EXPECT_EQ(run.heard(6), "needle");
}

} // namespace
