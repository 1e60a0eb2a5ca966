#include "app/shell/ProgramArguments.h"

#include <gtest/gtest.h>
#include <vector>

namespace tidewell {
namespace {

using Task = ProgramArguments::Task;

TEST(ProgramArguments, knowsItsOwnOptionsAndQts) {
    struct Case {
        std::vector<const char*> arguments;
        Task task = Task::window;
        bool isError = false;
    };
    const Case cases[] = {
        {{}},
        {{"--help"}, Task::help},
        {{"-platform", "offscreen", "--selftest"}, Task::selfTest},
        {{"--synctest", "http://127.0.0.1:1/"}, Task::syncTest},
        {{"--synctest"}, Task::window, true},
        {{"--platform", "--help"}}, // its value, however odd
        {{"-style=fusion", "-reverse"}},
        {{"--selftets"}, Task::window, true},
        {{"-style", "fusion", "web-01"}, Task::window, true},
    };
    for (const auto& [arguments, task, isError] : cases) {
        std::vector<char*> line;
        std::string shown;
        for (const char* argument : arguments) {
            line.push_back(const_cast<char*>(argument));
            shown += std::string(argument) + " ";
        }
        const ProgramArguments parsed = ProgramArguments::parsed(line);
        EXPECT_EQ(parsed.task, task) << shown;
        EXPECT_EQ(parsed.error.has_value(), isError) << shown;
    }
}

} // namespace
} // namespace tidewell
