#pragma once

#include "engine/frames/BidiPresentationState.h"
#include "engine/graphics/ImageConfiguration.h"
#include "engine/graphics/KittyClipboard.h"
#include "engine/model/Color.h"
#include "engine/model/RegionalIndicatorWidth.h"
#include "engine/terminal/CursorStyle.h"
#include "platform/Clamped.h"

#include <cstdint>
#include <limits>
#include <optional>
#include <string>

namespace cobaltine {

/// What a host decides about a terminal when it makes one.
struct TerminalOptions {
    std::int64_t cols = 80;
    std::int64_t rows = 25;
    bool convertEol = false; ///< a line feed returns the carriage too
    std::string termName = "xterm-256color";
    CursorStyle cursorStyle = CursorStyle::blinkBlock;
    bool screenReaderMode = false; ///< carried for the host
    std::int64_t scrollback = 500; ///< lines
    std::int64_t tabStopWidth = 8; ///< carried for the host; the terminal's own stays 8
    bool enableSixelReported = true;
    KittyGraphicsConfiguration kittyGraphics = {};
    InlineImageConfiguration inlineImages = {};
    Ansi256PaletteStrategy ansi256PaletteStrategy = Ansi256PaletteStrategy::base16Lab;
    RegionalIndicatorWidth regionalIndicatorWidth = RegionalIndicatorWidth::wide;
    BidiPresentationState initialBidiState = {};
    platform::Clamped<1> maximumBidiParagraphRows = 500;
    bool initialBidiArrowKeySwap = false;
    std::optional<std::string> featureReport = {}; ///< the answer to OSC 1337's question for capabilities
    /// Of clipboards and pictures. Titles, paths and the like may have 64 KB.
    std::int64_t maximumOscBytes = 65 << 20;
    bool enableOsc8Hyperlinks = true;
    bool enableRectangularAreaChecksum = false;
    KittyClipboardPolicy kittyClipboardPolicy = {};
    platform::Clamped<64 << 20> kittyClipboardWriteLimitBytes = {};
    platform::Clamped<1, std::numeric_limits<std::int32_t>::max()> kittyClipboardMaximumRepresentations = 256;
    platform::Clamped<0, std::numeric_limits<std::int32_t>::max()> kittyClipboardMaximumAliases = 256;
};

} // namespace cobaltine
