#pragma once

#include "tools/vt/ClipboardUser.h"
#include "tools/vt/Listening.h"

#include <optional>
#include <vector>

namespace vt {

/// A host with two clipboards in memory, for one terminal.
class ClipboardHost final : public Listening<cobaltine::TerminalDelegate> {
  public:
    /// The user's answer to every question; without one, programs find no clipboard.
    std::optional<cobaltine::KittyClipboardPermissionResult> answer;

    /// What lies there, by location. Whoever reads it holds the terminal's lock.
    QJsonObject clipboards() const;

  private:
    using Location = cobaltine::KittyClipboardLocation;
    using Representations = std::vector<cobaltine::KittyClipboardRepresentation>;

    const Representations& at(Location location) const {
        return location == Location::primary ? primary_ : standard_;
    }

    cobaltine::KittyClipboardCapabilities kittyClipboardCapabilities(Terminal&) override {
        return answer ? anyClipboard : cobaltine::KittyClipboardCapabilities();
    }
    bool kittyClipboardAvailableMimeTypes(
        Terminal&, Location location,
        std::function<void(std::optional<std::vector<std::string>>)> completion) override;
    bool kittyClipboardRead(Terminal&, Location location, std::string_view mimeType,
                            std::function<void(cobaltine::KittyClipboardReadResult)> completion) override;
    bool kittyClipboardWrite(Terminal&, Location location,
                             const cobaltine::KittyClipboardWriteContent& content,
                             std::function<void(cobaltine::KittyClipboardWriteResult)> completion) override;
    bool kittyClipboardRequestPermission(
        Terminal&, const cobaltine::KittyClipboardPermissionRequest& request,
        std::function<void(cobaltine::KittyClipboardPermissionResult)> completion) override;

    Representations standard_;
    Representations primary_;
};

} // namespace vt
