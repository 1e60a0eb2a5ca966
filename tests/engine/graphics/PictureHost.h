/*
 * Gives the graphics tests a real terminal and plays its delegate. Text is fed in, image callbacks
 * put pictures straight into the terminal, and replies are gathered until repliesTo() returns
 * them. Images and placements are read back from a fresh render snapshot as short strings for
 * comparison. The terminal's lock is taken in the constructor and held for the host's life, so
 * tests can reach into the terminal without locking.
 */
#pragma once

#include "engine/graphics/InlineImages.h"
#include "engine/graphics/KittyRenderModel.h"
#include "engine/graphics/RasterImages.h"
#include "engine/graphics/TerminalGraphics.h"
#include "platform/Base64.h"

#include <memory>
#include <string>
#include <string_view>

namespace cobaltine {

/// A terminal with cells of 10 by 20 pixels that shows every picture, with its lock held.
class PictureHost : public TerminalDelegate {
  public:
    explicit PictureHost(TerminalOptions options = smallScreen())
        : terminal(std::make_shared<Terminal>(this, std::move(options))), lock_(terminal->terminalLock) {}

    static TerminalOptions smallScreen() {
        TerminalOptions options;
        options.cols = 20;
        options.rows = 6;
        options.scrollback = 10;
        return options;
    }

    // Declared before lock_, which is made from it and so is released before this reference to the
    // terminal goes.
    const std::shared_ptr<Terminal> terminal;
    CellSize cell{10, 20};
    double scale = 1;

    PictureHost& feed(std::string_view text) {
        terminal->feed(text);
        return *this;
    }
    /// The replies to a graphics command, without their frames.
    std::string command(std::string_view control, std::string_view data = {}) {
        // Without data the semicolon is left out as well.
        return repliesTo("\033_G" + std::string(control) +
                         (data.empty() ? "" : ";" + platform::base64Encoded(data)) + "\033\\");
    }
    // Drops replies from before, feeds the text and joins the new replies with spaces, or returns
    // an empty string if none came.
    std::string repliesTo(std::string_view text) {
        replies_.clear();
        feed(text);
        std::string answers;
        for (std::string_view rest = replies_; !rest.empty();) {
            const std::size_t end = rest.find("\033\\");
            // Takes off the two bytes before the G and the two that end the reply. In
            // "\033_Gi=1;OK\033\\" the end is at 9, so 7 bytes from 2 on give "Gi=1;OK". A reply
            // without that ending would not be split properly.
            answers += (answers.empty() ? "" : " ") + std::string(rest.substr(2, end - 2));
            rest.remove_prefix(end + 2);
        }
        return answers;
    }

    /// The placements as "image[.name]@column,row columns*rows source", the lowest first.
    std::string placements() {
        // Image 1 under the name 7 reads "1.7@3,2 2*4 of 0,0+20*80". A name of 0 means none and is
        // left out; the source gives its corner, then its size in pixels.
        std::string text;
        for (const auto& placement : kittyGraphicsRenderSnapshot(*terminal).placements) {
            const auto& cells = placement.geometry;
            const auto& source = placement.visibleSource;
            const auto number = [](std::int64_t value) { return std::to_string(value); };
            text += (text.empty() ? "" : "; ") + number(placement.imageId) +
                    (placement.placementId ? "." + number(placement.placementId) : "") +
                    (placement.isVirtual ? " virtual" : "") + "@" + number(cells.column) + "," +
                    number(cells.row) + " " + number(cells.columns) + "*" + number(cells.rows) + " of " +
                    number(source.x) + "," + number(source.y) + "+" + number(source.width) + "*" +
                    number(source.height);
        }
        return text;
    }
    std::string images() {
        std::string text;
        for (const auto& [id, image] : kittyGraphicsRenderSnapshot(*terminal).imagesById)
            text += (text.empty() ? "" : " ") + std::to_string(id);
        return text;
    }

    std::optional<CellSize> cellSizeInPixels(Terminal&) override { return cell; }
    void createImage(Terminal& source, InlineImage& image, const ImagePlacement& placement) override {
        // The image is moved from, so the caller's object is used up.
        insertInlineImage(source, std::move(image), placement, screen());
    }
    void createImageFromBitmap(Terminal& source, std::vector<std::uint8_t>& bytes, std::int64_t width,
                               std::int64_t height) override {
        insertBitmap(source, {width, height, std::move(bytes)}, screen());
    }
    ImageScreen screen() const { return {cell, scale}; }

  private:
    // Appends, since one feed may bring several replies.
    void send(Terminal&, Bytes data) override { replies_.append(data.begin(), data.end()); }

    std::string replies_;
    std::unique_lock<TerminalLock> lock_;
};

/// So many pixels of one colour.
inline std::string pixels(std::size_t count, std::string_view rgba = {"\xFF\0\0\xFF", 4}) {
    std::string bytes;
    for (std::size_t i = 0; i < count; ++i) bytes += rgba;
    return bytes;
}

} // namespace cobaltine
