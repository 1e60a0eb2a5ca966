#pragma once

#include "engine/graphics/KittyClipboard.h"
#include "engine/view/TerminalView.h"
#include "platform/Time.h"
#include "platform/qt/Pasteboard.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

/// The formats of a clipboard by their plain names, in lower case and each once.
struct ClipboardFormats {
    struct Format {
        std::string mimeType;
        std::string name; ///< as the clipboard calls it
    };
    std::vector<Format> formats;

    ClipboardFormats() = default;
    /// A format with a parameter counts only where the plain one is missing.
    explicit ClipboardFormats(const std::vector<std::string>& names);

    std::vector<std::string> mimeTypes() const;
    const Format* find(std::string_view mimeType) const;
};

/// Brings programs that read and write clipboards by themselves together with those of the desktop. The
/// view's owner comes first: it may offer something else, and says whether a program may.
///
/// On the main thread, without locks.
class ViewKittyClipboard {
  public:
    using Location = KittyClipboardLocation;

    explicit ViewKittyClipboard(TerminalView::Parts& parts) : parts_(parts) {}

    /// The owner may allow more or less than before.
    void refreshCapabilities();

    // What programs want.

    std::optional<std::vector<std::string>> mimeTypes(Location location);
    KittyClipboardReadResult read(Location location, std::string_view mimeType);
    KittyClipboardWriteResult write(Location location, const KittyClipboardWriteContent& content);
    void ask(const KittyClipboardPermissionRequest& request,
             std::function<void(KittyClipboardPermissionResult)> answer);

    // What the user pastes.

    /// Tells a program that wants it what there is to read. False when there is a text to paste instead.
    bool sendPasteEvent(Location location);
    void pasteText(std::string_view text);

    std::function<platform::Instant()> clock = platform::Clock::now;

  private:
    platform::Pasteboard& pasteboard(Location location) const;
    TerminalClipboardSnapshot snapshot(Location location, std::vector<std::string> types,
                                       std::optional<ClipboardFormats> formats) const;
    KittyClipboardReadResult readSnapshot(const TerminalClipboardSnapshot& pasted,
                                          const std::optional<ClipboardFormats>& formats,
                                          std::string_view mimeType);
    KittyClipboardReadResult readFormat(Location location, const ClipboardFormats::Format* format);
    KittyClipboardWriteResult publish(Location location, const KittyClipboardWriteContent& content);
    TerminalPasteResult paste(TerminalPasteRequest request);

    /// Looks at a clipboard for a program. Whoever copied may hang, which holds up the whole window.
    template <typename Look>
    auto lookedAt(Location location, Look look) -> decltype(look());
    std::optional<std::int64_t>& hangingSince(Location location) {
        return hanging_[location == Location::primary ? 1 : 0];
    }

    TerminalView::Parts& parts_;
    /// The change count of a clipboard that took long and gave nothing: it counts as empty until that moves.
    std::optional<std::int64_t> hanging_[2];
};

} // namespace cobaltine
