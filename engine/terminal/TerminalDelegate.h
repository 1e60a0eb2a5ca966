#pragma once

#include "engine/graphics/ImageSizeRequest.h"
#include "engine/graphics/InlineImage.h"
#include "engine/graphics/KittyClipboard.h"
#include "engine/model/Bytes.h"
#include "engine/model/Color.h"
#include "engine/reports/MousePointerShape.h"
#include "engine/reports/ProgressReport.h"
#include "engine/reports/TerminalProgramStatus.h"
#include "engine/terminal/CursorStyle.h"
#include "engine/terminal/WindowCommand.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace cobaltine {

class Terminal;

/// The only way in which a terminal speaks to its host. A host overrides what it cares for.
///
/// Every call comes with the terminal's lock held, on the thread that holds it, and must not take it again.
/// The completions of the clipboard requests may be called later, on any thread.
class TerminalDelegate {
  public:
    virtual ~TerminalDelegate() = default;

    /// Bytes for the program: the answer to a question, or a report that it asked for.
    virtual void send(Terminal& source, Bytes data) = 0;

    virtual void showCursor(Terminal&) {}
    virtual void hideCursor(Terminal&) {}
    virtual void cursorStyleChanged(Terminal&, CursorStyle) {}
    virtual void setTerminalTitle(Terminal&, std::string_view) {}
    virtual void setTerminalIconTitle(Terminal&, std::string_view) {}
    virtual void bell(Terminal&) {}

    virtual void sizeChanged(Terminal&) {}
    virtual void bufferActivated(Terminal&) {}
    virtual void synchronizedOutputChanged(Terminal&, [[maybe_unused]] bool active) {}
    virtual void selectionChanged(Terminal&) {}
    /// The answer to a question about the window; none when the host has none.
    virtual std::optional<std::vector<std::uint8_t>> windowCommand(Terminal&,
                                                                   const WindowManipulationCommand&) {
        return {};
    }
    struct CellSize {
        std::int64_t width = 0;
        std::int64_t height = 0;
        bool operator==(const CellSize&) const = default;
    };
    virtual std::optional<CellSize> cellSizeInPixels(Terminal&) { return {}; }

    /// Whether the program may be told what stands on the screen, and may name directories and documents.
    virtual bool isProcessTrusted(Terminal&) { return true; }
    virtual void hostCurrentDirectoryUpdated(Terminal&) {}
    virtual void hostCurrentDocumentUpdated(Terminal&) {}

    virtual void mouseModeChanged(Terminal&) {}
    virtual bool supportsMousePointerShape(Terminal&, MousePointerShape) { return false; }
    virtual void mousePointerShapeChanged(Terminal&) {}

    /// One colour of the palette, or all of them when there is no index.
    virtual void colorChanged(Terminal&, std::optional<int>) {}
    virtual void setForegroundColor(Terminal&, const Color&) {}
    virtual void setBackgroundColor(Terminal&, const Color&) {}
    virtual void setCursorColor(Terminal&, const std::optional<Color>&) {}
    struct DefaultColors {
        Color foreground;
        Color background;
    };
    virtual DefaultColors getColors(Terminal& source);

    virtual void notify(Terminal&, [[maybe_unused]] std::string_view title,
                        [[maybe_unused]] std::string_view body) {}
    virtual void progressReport(Terminal&, const ProgressReport&) {}
    virtual void programStatusChanged(Terminal&,
                                      [[maybe_unused]] std::span<const TerminalProgramStatus> records) {}
    virtual void iTermContent(Terminal&, [[maybe_unused]] Bytes content) {}

    virtual void clipboardCopy(Terminal&, KittyClipboardLocation, [[maybe_unused]] Bytes content) {}
    virtual std::optional<std::vector<std::uint8_t>> clipboardRead(Terminal&) { return {}; }
    /// True when the host will answer later.
    virtual bool clipboardReadRequest(Terminal&, [[maybe_unused]] std::string_view selection) {
        return false;
    }

    /// The bytes that a paste must not carry, for this program's line discipline.
    virtual std::set<std::uint8_t> terminalControlBytesForPaste(Terminal&);

    // The kitty clipboard protocol. Each request returns whether its completion will be called.
    virtual KittyClipboardCapabilities kittyClipboardCapabilities(Terminal&) { return {}; }
    virtual bool kittyClipboardSendPasteEvent(Terminal& source, Bytes data);
    virtual bool kittyClipboardAvailableMimeTypes(
        Terminal&, KittyClipboardLocation,
        [[maybe_unused]] std::function<void(std::optional<std::vector<std::string>>)> completion) {
        return false;
    }
    virtual bool
    kittyClipboardRead(Terminal&, KittyClipboardLocation, [[maybe_unused]] std::string_view mimeType,
                       [[maybe_unused]] std::function<void(KittyClipboardReadResult)> completion) {
        return false;
    }
    virtual bool
    kittyClipboardWrite(Terminal&, KittyClipboardLocation, const KittyClipboardWriteContent&,
                        [[maybe_unused]] std::function<void(KittyClipboardWriteResult)> completion) {
        return false;
    }
    virtual bool kittyClipboardRequestPermission(
        Terminal&, const KittyClipboardPermissionRequest&,
        [[maybe_unused]] std::function<void(KittyClipboardPermissionResult)> completion) {
        return false;
    }

    // Pictures in the text, decoded. `insertBitmap` and `insertInlineImage` show them.
    virtual void createImageFromBitmap(Terminal&, [[maybe_unused]] std::vector<std::uint8_t>& bytes,
                                       [[maybe_unused]] std::int64_t width,
                                       [[maybe_unused]] std::int64_t height) {}
    /// An animation in view shows its next frame. Comes from a timer, too.
    virtual void imagesChanged(Terminal&) {}
    struct ImagePlacement {
        ImageSizeRequest width;
        ImageSizeRequest height;
        bool preserveAspectRatio = true;
    };
    virtual void createImage(Terminal&, [[maybe_unused]] InlineImage& image, const ImagePlacement&) {}
};

} // namespace cobaltine
