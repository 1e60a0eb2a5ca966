#pragma once

#include "platform/HelperProgram.h"

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

/// A screen without a monitor for one program under test, with a home of its own, and hands to type there.
class TestDisplay {
  public:
    /// Why there can be none here.
    static std::optional<std::string> missingPiece();

    TestDisplay();
    ~TestDisplay();
    TestDisplay(const TestDisplay&) = delete;
    TestDisplay& operator=(const TestDisplay&) = delete;

    const std::filesystem::path& home() const { return home_; }
    /// For a program that shows itself there.
    const std::vector<std::string>& environment() const { return environment_; }

    /// The text goes to the window that has the focus, key by key.
    void type(const std::string& text) const { run({"type", "--delay", "5", "--", text}); }
    /// Keys by their names in X, like "Return" or "ctrl+shift+w".
    void press(const std::string& keys) const { run({"key", "--", keys}); }

    /// Anything that xdotool can do, like "mousemove", "10", "20", "click", "1".
    void run(std::vector<std::string> orders) const;

  private:
    std::filesystem::path home_;
    std::vector<std::string> environment_;
    std::unique_ptr<HelperProgram> server_;
};

} // namespace platform
