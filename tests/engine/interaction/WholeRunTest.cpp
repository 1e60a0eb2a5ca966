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
    WindowRun(double scale, const std::string& output) {
        auto environment = display.environment();
        environment.push_back("QT_SCALE_FACTOR=" + std::to_string(scale));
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
    std::string heard(std::size_t size) const {
        std::string text;
        for (int patience = 2000; patience > 0 && text.size() < size; --patience) {
            text = platform::readFile(heardFile()).value_or("");
            usleep(10'000);
        }
        return text;
    }

    const TestDisplay display;

  private:
    fs::path heardFile() const { return display.home() / "heard"; }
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
        for (std::size_t size = pixels * shortestClick; hit.size() < pixels; ++size) {
            const std::string reports = run.heard(size);
            ASSERT_GE(reports.size(), size) << "clicks are missing at scale " << scale;
            hit = columns(reports);
        }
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
    run.display.press("ctrl+shift+c");
    run.display.run({"mousemove", "60", "5", "click", "--repeat", "2", "--delay", "20", "1"});
    run.display.press("ctrl+shift+v");
    run.display.run({"click", "2"});
    EXPECT_EQ(run.heard(15), "hellohelloworld");
}

} // namespace
