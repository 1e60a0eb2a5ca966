#pragma once

#include "engine/interaction/PointerPress.h"
#include "engine/selection/SelectionService.h"

#include <gtest/gtest.h>
#include <map>
#include <string>
#include <vector>

namespace cobaltine {

using platform::KeyModifier;
using platform::KeyModifiers;

/// Links on some rows of the view, for clicks with Ctrl.
struct LinksOnRows final : LinkUnderPointer {
    std::map<std::int64_t, std::string> links;
    std::vector<std::string> opened;
    std::string underPress;

    std::string at(const PointerEvent& event) const {
        const auto found = links.find(event.place.cell.row);
        return event.modifiers.contains(KeyModifier::control) && found != links.end() ? found->second : "";
    }
    bool pressed(const PointerEvent& event) override {
        underPress = at(event);
        return !underPress.empty();
    }
    bool clicked(const PointerEvent& event) override {
        if (underPress.empty() || at(event) != underPress) return false;
        opened.push_back(underPress);
        return true;
    }
};

/// A terminal and a mouse over it, without a window. Cells have 10x20 pixels.
class Hand final : public PointerHost {
  public:
    explicit Hand(std::string_view text = {}, Terminal::Size size = {.cols = 20, .rows = 5},
                  std::int64_t scrollback = 100) {
        TerminalOptions options;
        options.cols = size.cols;
        options.rows = size.rows;
        options.scrollback = scrollback;
        terminal_ = std::make_shared<Terminal>(nullptr, std::move(options));
        selection_ = std::make_unique<SelectionService>(*terminal_);
        feed(text);
    }

    void feed(std::string_view text) {
        locked([&](Terminal& terminal) { terminal.feed(text); });
    }
    /// None while nothing is selected.
    std::string selected() {
        return locked(
            [&](Terminal&) { return selection_->isActive() ? selection_->getSelectedText() : "-"; });
    }
    std::int64_t topRow() {
        return locked([](Terminal& terminal) { return terminal.buffer().yDisp(); });
    }

    static constexpr TerminalDelegate::CellSize cell{.width = 10, .height = 20};
    /// In the middle of a cell, unless told otherwise.
    static PointerEvent at(std::int64_t col, std::int64_t row, KeyModifiers modifiers = {},
                           int clickCount = 1) {
        return atPixel(col * cell.width + 5, row * cell.height + 10, modifiers, clickCount);
    }
    static PointerEvent atPixel(std::int64_t x, std::int64_t y, KeyModifiers modifiers = {},
                                int clickCount = 1) {
        const PointerGrid grid{.cell = cell};
        return {.place = grid.place({.x = static_cast<double>(x), .y = static_cast<double>(y)}),
                .modifiers = modifiers,
                .clickCount = clickCount};
    }
    static PointerEvent with(PointerButton button, PointerEvent event) {
        event.button = button;
        return event;
    }

    void click(const PointerEvent& event) {
        press.press(event);
        press.release(event);
    }
    void dragOver(const PointerEvent& from, const PointerEvent& to) {
        press.press(from);
        press.drag(to);
        press.release(to);
    }

    Terminal& terminal() override { return *terminal_; }
    SelectionService& selection() override { return *selection_; }
    PointerGrid grid() const override { return {.cell = cell}; }
    void type(std::string_view keys) override { typed += keys; }
    void paste(std::string_view text) override {
        locked([&](Terminal& terminal) {
            Program program{typed};
            terminal.setDelegate(&program);
            terminal.paste({.text = std::string(text), .snapshot = {}}, true);
            terminal.setDelegate(nullptr);
        });
    }
    bool sendPasteEvent(KittyClipboardLocation) override { return false; }
    void report(std::string_view bytes) override { reported += bytes; }
    void scrollBy(std::int64_t rows) override {
        scrolls.push_back(rows);
        locked([&](Terminal& terminal) {
            Buffer& buffer = terminal.buffer();
            buffer.setYDisp(std::clamp<std::int64_t>(buffer.yDisp() + rows, 0, buffer.yBase()));
        });
    }
    void refreshPointer() override {}
    void selectionFinished() override { ++finishedSelections; }

    std::string typed;
    std::string reported;
    std::vector<std::int64_t> scrolls;
    int finishedSelections = 0;

  private:
    struct Program final : TerminalDelegate {
        explicit Program(std::string& text) : heard(text) {}
        void send(Terminal&, Bytes data) override { heard.append(data.begin(), data.end()); }
        std::string& heard;
    };

    std::shared_ptr<Terminal> terminal_;
    std::unique_ptr<SelectionService> selection_;

  public:
    LinksOnRows links;
    PointerReports reports{*this};
    PointerPress press{*this, reports, links};
};

/// Without the introducers.
inline std::string readable(std::string bytes) {
    for (std::size_t at = 0; (at = bytes.find("\033[", at)) != std::string::npos;)
        bytes.replace(at, 2, at ? " " : "");
    return bytes;
}

} // namespace cobaltine
