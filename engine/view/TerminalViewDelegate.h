#pragma once

#include "engine/graphics/KittyClipboard.h"
#include "engine/interaction/TerminalLinkRequest.h"
#include "engine/model/Bytes.h"
#include "engine/reports/ProgressReport.h"
#include "engine/reports/TerminalProgramStatus.h"
#include "engine/view/BellStyle.h"

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

class TerminalView;

/// The owner of a terminal view: takes what the terminal and its user say. Every call comes on the main
/// thread and without locks.
class TerminalViewDelegate {
  public:
    virtual ~TerminalViewDelegate() = default;

    virtual void sizeChanged(TerminalView& source, std::int64_t newCols, std::int64_t newRows) = 0;
    virtual void setTerminalTitle(TerminalView& source, std::string_view title) = 0;
    virtual void hostCurrentDirectoryUpdate(TerminalView& source,
                                            const std::optional<std::string>& directory) = 0;
    /// Bytes for the program.
    virtual void send(TerminalView& source, Bytes data) = 0;
    /// From 0, the oldest line, to 1, the live screen.
    virtual void scrolled(TerminalView& source, double position) = 0;
    /// Rows of the screen, both included. Only while the view's `notifyUpdateChanges` is on.
    virtual void rangeChanged(TerminalView& source, std::int64_t startY, std::int64_t endY) = 0;

    virtual void bell(TerminalView& source);
    virtual void bell(TerminalView& source, BellStyle style) {
        if (playsSound(style)) bell(source);
    }
    /// A program sets the clipboard.
    virtual void clipboardCopy(TerminalView&, KittyClipboardLocation, [[maybe_unused]] Bytes content) {}
    /// A program wants to read the clipboard. The answer may come later, on the main thread, and holds
    /// until the program ends, if the view runs one.
    virtual void clipboardReadRequested(TerminalView&, const std::function<void(bool isAllowed)>& answer) {
        answer(false);
    }
    /// What a program may read; none when it gets no reply. Asked only after a yes.
    virtual std::optional<std::vector<std::uint8_t>> clipboardRead(TerminalView&, KittyClipboardLocation) {
        return {};
    }

    // Programs that read and write clipboards in any format, as far as the terminal's options let them.

    /// What they may do at all. After a change: the view's `refreshKittyClipboardCapabilities`.
    virtual KittyClipboardCapabilities kittyClipboardCapabilities(TerminalView&) { return {}; }
    /// None, like everything that the owner doesn't answer, means the desktop's clipboard.
    virtual std::optional<std::vector<std::string>> kittyClipboardAvailableMimeTypes(TerminalView&,
                                                                                     KittyClipboardLocation) {
        return {};
    }
    virtual std::optional<KittyClipboardReadResult>
    kittyClipboardRead(TerminalView&, KittyClipboardLocation, [[maybe_unused]] std::string_view mimeType) {
        return {};
    }
    virtual KittyClipboardWriteResult kittyClipboardWrite(TerminalView&, KittyClipboardLocation,
                                                          const KittyClipboardWriteContent&) {
        return KittyClipboardWriteResult::unsupported;
    }
    /// The answer may come later, on any thread.
    virtual void
    kittyClipboardRequestPermission(TerminalView&, const KittyClipboardPermissionRequest&,
                                    const std::function<void(KittyClipboardPermissionResult)>& answer) {
        answer({});
    }

    /// What the terminal left to its host of a request in iTerm2's manner.
    virtual void iTermContent(TerminalView&, [[maybe_unused]] Bytes content) {}
    virtual void programStatusChanged(TerminalView&, std::span<const TerminalProgramStatus>) {}
    virtual void selectionFinished(TerminalView&) {}
    /// The user wants to open a link. This form examines it, perhaps asks, and hands its address to the next.
    virtual void requestOpenLink(TerminalView& source, const TerminalLinkRequest& request);
    virtual void requestOpenLink(TerminalView& source, const std::string& link,
                                 const std::map<std::string, std::string>& params);
    /// It has come, gone or moved.
    virtual void findBarChanged(TerminalView&) {}
    virtual void progressReport(TerminalView&, const ProgressReport&) {}
    virtual void notification(TerminalView&, [[maybe_unused]] std::string_view title,
                              [[maybe_unused]] std::string_view body) {}
};

} // namespace cobaltine
