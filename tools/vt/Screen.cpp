/*
 * Performs the steps of a command line on one terminal, in their order, and prints the screen that
 * results. The caller of the steps holds the terminal's lock; feeding gives it up only while
 * clipboard answers are pending. Selection and search belong to the same terminal and live as long
 * as the steps do, so a later step builds on what earlier ones left. Text given in a step has its
 * escapes replaced first, while the bytes of a file go in as they are.
 */
#include "tools/vt/Screen.h"

#include "engine/graphics/KittyClipboardProtocol.h"
#include "tools/vt/ClipboardHost.h"
#include "tools/vt/Options.h"
#include "tools/vt/Selecting.h"

#include <charconv>
#include <chrono>
#include <fstream>
#include <iostream>
#include <iterator>
#include <mutex>
#include <thread>

namespace vt {

namespace {

using namespace cobaltine;

/// A terminal that performs steps, each a name and a value with a colon between.
class Stage {
  public:
    using ClipboardAnswer = std::optional<KittyClipboardPermissionResult>;

    // The order of the members matters: the terminal gets the address of program_, and the
    // selection and the search get the terminal, so each must be declared after what it refers to.
    Stage(const ScreenOptions& options, ClipboardAnswer clipboard)
        : terminal_(std::make_shared<Terminal>(&program_, terminalOptions(options, clipboard.has_value()))),
          selection_(*terminal_),
          search_(*terminal_) {
        program_.screen = options.screen();
        program_.answer = clipboard;
    }

    void perform(std::string_view step) {
        // Only the first colon cuts, so a value may hold more of them: "select:row:3" is the step
        // "select" with the value "row:3".
        const std::size_t colon = step.find(':');
        const std::string_view name = step.substr(0, colon);
        if (colon == std::string_view::npos)
            throw BadArguments("a step is NAME:VALUE, not '" + std::string(step) + "'");
        const std::string_view value = step.substr(colon + 1);
        if (name == "feed") {
            feed(unescaped(value));
        } else if (name == "file") {
            feed(readFile(value));
        } else if (name == "resize") {
            const GridSize size = parseSize(value);
            terminal_->resize({.cols = size.cols, .rows = size.rows});
            selection_.selectNone();
            search_.invalidate();
        } else if (name == "select") {
            select(selection_, value);
        } else if (name == "find" || name.starts_with("find-")) {
            // The rest of the name holds the options: nothing for "find", "-back" for "find-back".
            find(search_, selection_, name.substr(4), value);
        } else if (name == "wait") {
            terminal_->terminalLock.unlock();
            std::this_thread::sleep_for(std::chrono::milliseconds(parseNumber(value, 0, 1 << 30)));
            terminal_->terminalLock.lock();
        } else if (name == "split") {
            // Holds for all later "feed" and "file" steps until the next "split". The cuts count
            // bytes after the escapes are replaced, so they can fall inside a character or a
            // control sequence.
            piece_ = static_cast<std::size_t>(parseNumber(value, 1, 1 << 30));
        } else {
            throw BadArguments("no step '" + std::string(name) + "'");
        }
    }

    Terminal& terminal() { return *terminal_; }
    const ClipboardHost& program() const { return program_; }
    const SelectionService& selection() const { return selection_; }

  private:
    static TerminalOptions terminalOptions(const ScreenOptions& options, bool hasClipboard) {
        TerminalOptions result = options.terminal();
        // Without an answer to give, the policy stays as the options made it.
        if (hasClipboard) result.kittyClipboardPolicy = anyClipboardUse;
        return result;
    }

    void feed(std::string_view text) {
        for (std::size_t at = 0; at < text.size();) {
            // At the start piece_ is npos, which takes the whole text at once. After "split:3", a
            // text of 7 bytes goes in as 3, 3 and 1.
            const std::string_view piece = text.substr(at, piece_);
            search_.invalidate();
            selection_.keepWhileUnchanged([&] { terminal_->feed(piece); });
            at += piece.size();
        }
        // Waiting here lets the next step and the final picture see the answers. Holding the lock
        // all the while would keep them from ever arriving.
        while (!terminal_->clipboard->isIdle()) { // the answers take the lock
            terminal_->terminalLock.unlock();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            terminal_->terminalLock.lock();
        }
    }

    ClipboardHost program_;
    std::shared_ptr<Terminal> terminal_;
    SelectionService selection_;
    SearchService search_;
    std::size_t piece_ = std::string_view::npos;
};

int run(Arguments arguments) {
    ScreenOptions options;
    OptionReader reader(arguments);
    Stage::ClipboardAnswer clipboard;
    while (const auto name = reader.next()) {
        if (*name == "--clipboard")
            clipboard = parseClipboardAnswer(reader.value());
        else if (!options.take(*name, reader))
            reader.refuse();
    }

    Stage stage(options, clipboard);
    // Declared after the stage, so the lock is released before the terminal can be destroyed.
    const std::lock_guard lock(stage.terminal().terminalLock);
    for (const std::string_view step : reader.rest()) stage.perform(step);
    Picture result = picture(stage.terminal(), stage.program().conversation(), options);
    if (auto* object = std::get_if<QJsonObject>(&result)) {
        (*object)["selection"] = selectionValue(stage.selection());
        if (clipboard) (*object)["clipboards"] = stage.program().clipboards();
    }
    print(result);
    return 0;
}

/// The value of two hexadecimal or three octal digits.
char byteOf(std::string_view digits, std::size_t count, int base) {
    unsigned value = 0;
    const std::string_view number = digits.substr(0, count);
    const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value, base);
    // Too few digits fail by the size, a stray character by where the parser stopped, and octal
    // numbers that are too large by the value: "101" in octal is 65, but "400" is 256 and is
    // refused.
    if (error != std::errc() || number.size() != count || end != number.data() + count || value > 0xFF)
        throw BadArguments("'\\" + std::string(base == 16 ? "x" : "") + std::string(number) + "' is no byte");
    return static_cast<char>(value);
}

} // namespace

const Command screen{"screen",
                     "[--size COLSxROWS] [--scrollback N] [--cells] [--cell WIDTHxHEIGHT] [--images FOLDER] "
                     "[--as text|ansi] [--clipboard allow|remember|deny] STEP...",
                     run};

std::string unescaped(std::string_view text) {
    // The two texts run in parallel: a letter's place in the first is the place of its meaning in
    // the second. A new escape goes into both at the same place.
    constexpr std::string_view letters = "eabtnr\\";
    constexpr std::string_view meanings = "\x1B\a\b\t\n\r\\";
    std::string result;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (text[at] != '\\') {
            result += text[at];
            continue;
        }
        const std::string_view escape = text.substr(at + 1);
        const std::size_t letter = escape.empty() ? std::string_view::npos : letters.find(escape[0]);
        if (letter != std::string_view::npos) {
            result += meanings[letter];
            at += 1;
        } else if (escape.starts_with('x')) {
            result += byteOf(escape.substr(1), 2, 16);
            // The loop itself steps over one more character, so 3 here skips all four of "\x1b".
            // The octal form is as long and skips as much.
            at += 3;
        } else if (!escape.empty() && escape[0] >= '0' && escape[0] <= '7') {
            result += byteOf(escape, 3, 8);
            at += 3;
        } else {
            // A backslash at the very end comes here too, with nothing after it to show.
            throw BadArguments("no escape '\\" + std::string(escape.substr(0, 1)) + "'");
        }
    }
    return result;
}

std::string readFile(std::string_view path) {
    const std::string name(path);
    std::ifstream file;
    if (name != "-") {
        file.open(name, std::ios::binary);
        if (!file) throw BadArguments("cannot read '" + name + "'");
    }
    // For "-" the file stream stays unopened and standard input is read to its end.
    std::istream& input = name == "-" ? std::cin : file;
    return {std::istreambuf_iterator<char>(input), {}};
}

} // namespace vt
