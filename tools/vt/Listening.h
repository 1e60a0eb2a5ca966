/*
 * Wraps a terminal delegate and writes down what it is told: bytes sent to the program are joined
 * into the replies, and other callbacks become JSON events in the order they arrive. Sent bytes
 * and directory changes can also go on to Base, while the other recorded callbacks end here.
 * Pictures are inserted into the terminal only if screen is set.
 */
#pragma once

#include "engine/graphics/InlineImages.h"
#include "tools/vt/ScreenObject.h"

#include <concepts>
#include <type_traits>

namespace vt {

QJsonObject progressEvent(const cobaltine::ProgressReport& report);
QJsonObject statusEvent(std::span<const cobaltine::TerminalProgramStatus> records);

/// A delegate that takes down what passes between a program and its terminal.
template <std::derived_from<cobaltine::TerminalDelegate> Base>
class Listening : public Base {
  public:
    using Base::Base;

    /// Whoever reads it holds the terminal's lock.
    const Conversation& conversation() const { return conversation_; }

    /// The cells that the terminal is shown in. Without them it shows no pictures in its text.
    std::optional<cobaltine::ImageScreen> screen;

  protected:
    using Terminal = cobaltine::Terminal;

    std::optional<cobaltine::TerminalDelegate::CellSize> cellSizeInPixels(Terminal& source) override {
        return screen ? screen->cell : Base::cellSizeInPixels(source);
    }
    // The image is moved from, so the caller's object must not be relied on afterwards. Without a
    // screen it is left untouched and nothing is inserted.
    void createImage(Terminal& source, cobaltine::InlineImage& image,
                     const cobaltine::TerminalDelegate::ImagePlacement& placement) override {
        if (screen) insertInlineImage(source, std::move(image), placement, *screen);
    }
    void createImageFromBitmap(Terminal& source, std::vector<std::uint8_t>& bytes, std::int64_t width,
                               std::int64_t height) override {
        // Takes over the caller's bytes instead of copying a whole bitmap.
        if (screen) insertBitmap(source, {width, height, std::move(bytes)}, *screen);
    }

    void send(Terminal& source, cobaltine::Bytes data) override {
        conversation_.replies.append(data.begin(), data.end());
        // An abstract Base may have no body for send, and naming it would then fail to link. The
        // test at compile time leaves the call out; any other Base still gets the bytes after they
        // are recorded.
        if constexpr (!std::is_abstract_v<Base>) Base::send(source, data);
    }

    void notify(Terminal&, std::string_view title, std::string_view body) override {
        add({{"event", "notification"}, {"title", utf8Text(title)}, {"body", utf8Text(body)}});
    }
    void progressReport(Terminal&, const cobaltine::ProgressReport& report) override {
        add(progressEvent(report));
    }
    void hostCurrentDirectoryUpdated(Terminal& source) override {
        // Base goes first, so the event records the directory as it stands after Base has reacted.
        Base::hostCurrentDirectoryUpdated(source);
        add({{"event", "directory"}, {"directory", optionalText(source.hostCurrentDirectory)}});
    }
    void clipboardCopy(Terminal&, cobaltine::KittyClipboardLocation, cobaltine::Bytes content) override {
        // Records the content only; which clipboard was meant is not kept.
        add({{"event", "clipboard"}, {"text", utf8Text(std::string(content.begin(), content.end()))}});
    }
    // Claims every shape, so none is turned down for lack of support before it can be recorded.
    bool supportsMousePointerShape(Terminal&, cobaltine::MousePointerShape) override { return true; }
    void mousePointerShapeChanged(Terminal& source) override {
        // A buffer may have no shape set; the optional then stays empty instead of naming a
        // default.
        const auto shape = source.buffer().pointerShape();
        add({{"event", "pointerShape"},
             {"shape", optionalText(shape ? std::optional(name(*shape)) : std::nullopt)}});
    }
    void programStatusChanged(Terminal&, std::span<const cobaltine::TerminalProgramStatus> records) override {
        add(statusEvent(records));
    }

    void add(const QJsonObject& event) { conversation_.events.append(event); }

  private:
    Conversation conversation_;
};

} // namespace vt
