#pragma once

#include "engine/graphics/InlineImages.h"
#include "engine/terminal/TerminalOptions.h"
#include "tools/vt/Command.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vt {

/// Takes the options off the front of a command's arguments.
class OptionReader {
  public:
    explicit OptionReader(Arguments arguments) : rest_(arguments) {}

    /// The next option's name; none where the other arguments begin. "--" ends the options.
    std::optional<std::string_view> next();
    /// What stands behind the option.
    std::string_view value();
    std::int64_t number(std::int64_t lowest, std::int64_t highest);

    [[noreturn]] void refuse() const; ///< an option that the command doesn't have

    Arguments rest() const { return rest_; }

  private:
    Arguments rest_;
    std::string_view name_;
};

std::int64_t parseNumber(std::string_view text, std::int64_t lowest, std::int64_t highest);

struct GridSize {
    std::int64_t cols = 80;
    std::int64_t rows = 24;
};
/// "80x24"
GridSize parseSize(std::string_view text);

/// What every command takes that shows a screen.
struct ScreenOptions {
    enum class Form : std::uint8_t { object, text, ansi };

    GridSize size;
    std::optional<std::int64_t> scrollback;
    bool cells = false;
    std::optional<cobaltine::TerminalDelegate::CellSize> cell; ///< in pixels
    std::string images;                                        ///< the folder to write them to
    Form form = Form::object;

    /// False when the option is none of these.
    bool take(std::string_view name, OptionReader& options);
    cobaltine::TerminalOptions terminal(cobaltine::TerminalOptions options = {}) const;
    std::optional<cobaltine::ImageScreen> screen() const;
};

} // namespace vt
