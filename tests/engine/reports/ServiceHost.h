/*
 * Stands in for the application around a terminal and turns everything it is told into one string
 * that tests can compare. Bytes the terminal sends and the calls it makes are appended to the same
 * log, which shows their order. A test feeds input through after and gets back what that input
 * caused; expectAnswers does so for a whole table. The public flags and the clipboard decide how
 * the host answers when the terminal asks it something.
 */
#pragma once

#include "engine/terminal/Terminal.h"

#include <gtest/gtest.h>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>

namespace cobaltine {

/// A terminal with a host that writes down, in order, what comes out: answers as they are, calls as
/// "{name arguments}".
struct ServiceHost : TerminalDelegate {
    // The size given here replaces the one in the options. The log is cleared last, so that
    // nothing said during construction gets into the first answer.
    explicit ServiceHost(Terminal::Size size = {.cols = 80, .rows = 24}, TerminalOptions options = {}) {
        options.cols = size.cols;
        options.rows = size.rows;
        terminal = std::make_shared<Terminal>(this, std::move(options));
        // Held for as long as the host lives, so tests can feed the terminal and read its state
        // without locking again.
        lock = std::unique_lock(terminal->terminalLock);
        log.clear();
    }

    // Clears the log but not the terminal: modes, stacks and records from earlier input still
    // apply.
    std::string after(std::string_view input) {
        log.clear();
        terminal->feed(input);
        return log;
    }

    bool isTrusted = true;
    bool answersLater = false;
    bool showsShapes = true;
    // Empty means that there is no clipboard to read, which differs from a clipboard holding an
    // empty string.
    std::optional<std::string> clipboard;

    std::string log;
    std::shared_ptr<Terminal> terminal;
    // Declared after terminal, so it is set up second and released first.
    std::unique_lock<TerminalLock> lock;

  private:
    void tell(const std::string& call) { log += "{" + call + "}"; }
    static std::string text(Bytes bytes) { return {bytes.begin(), bytes.end()}; }
    static std::string text(const ImageSizeRequest& size) {
        // Indexed by the unit's number, so the order has to match the enumeration. A value of 0 is
        // left out: 0 with the first unit reads "auto", 50 with the last "50 %".
        constexpr std::string_view units[] = {"auto", " cells", " px", " %"};
        return (size.value > 0 ? std::to_string(size.value) : "") +
               std::string(units[static_cast<int>(size.unit)]);
    }

    void send(Terminal&, Bytes data) override { log += text(data); }
    bool isProcessTrusted(Terminal&) override { return isTrusted; }
    void hostCurrentDirectoryUpdated(Terminal& source) override {
        // The call carries no value, so the new one is read from the terminal, which must already
        // have stored it.
        tell("directory " + source.hostCurrentDirectory.value_or("none"));
    }
    void hostCurrentDocumentUpdated(Terminal& source) override {
        tell("document " + source.hostCurrentDocument.value_or("none"));
    }
    void mouseModeChanged(Terminal&) override { tell("mouse mode"); }
    bool supportsMousePointerShape(Terminal&, MousePointerShape) override { return showsShapes; }
    void mousePointerShapeChanged(Terminal& source) override {
        const auto shape = source.buffer().pointerShape();
        tell("pointer " + (shape ? std::string(name(*shape)) : "none"));
    }
    void colorChanged(Terminal&, std::optional<int> index) override {
        // No index means that the whole palette may have changed.
        tell("color " + (index ? std::to_string(*index) : "all"));
    }
    void setCursorColor(Terminal&, const std::optional<Color>& color) override {
        tell("cursor " + (color ? color->formatted() : "none"));
    }
    void notify(Terminal&, std::string_view title, std::string_view body) override {
        tell("notify " + std::string(title) + "|" + std::string(body));
    }
    void progressReport(Terminal&, const ProgressReport& report) override {
        tell("progress " + std::to_string(static_cast<int>(report.state)) +
             (report.progress ? " at " + std::to_string(*report.progress) : ""));
    }
    void programStatusChanged(Terminal&, std::span<const TerminalProgramStatus> records) override {
        // Counts the records that are left, not those that changed.
        tell("status of " + std::to_string(records.size()));
    }
    void iTermContent(Terminal&, Bytes content) override { tell("content " + text(content)); }
    void clipboardCopy(Terminal&, KittyClipboardLocation location, Bytes content) override {
        tell((location == KittyClipboardLocation::primary ? "select " : "copy ") + text(content));
    }
    std::optional<std::vector<std::uint8_t>> clipboardRead(Terminal&) override {
        if (!clipboard) return std::nullopt;
        return std::vector<std::uint8_t>(clipboard->begin(), clipboard->end());
    }
    bool clipboardReadRequest(Terminal&, std::string_view selection) override {
        // Logged only when the host takes the request on. Otherwise it returns false and leaves no
        // trace.
        if (answersLater) tell("read " + std::string(selection));
        return answersLater;
    }
    void createImage(Terminal&, InlineImage& image, const ImagePlacement& placement) override {
        tell("image of " + std::to_string(image.picture.width) + " by " +
             std::to_string(image.picture.height) + " as " + text(placement.width) + " by " +
             text(placement.height) + (placement.preserveAspectRatio ? "" : " distorted"));
    }
};

/// What comes out when a program writes something. The cases of a table go to one terminal.
struct ServiceCase {
    std::string_view input;
    std::string_view log;
};

// The cases run in order on one terminal, so a row may depend on the state left by the rows above
// it.
inline void expectAnswers(ServiceHost& host, std::span<const ServiceCase> cases) {
    for (const ServiceCase& each : cases)
        EXPECT_EQ(host.after(each.input), each.log) << "fed: " << testing::PrintToString(each.input);
}

} // namespace cobaltine
