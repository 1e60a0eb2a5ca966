#pragma once

#include "app/vault/VaultData.h"
#include "platform/Notifier.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace tidewell {

/// What the parts of the main window share: each changes it, and all hear of it.
class UIState {
  public:
    enum class Page { servers, keys, snippets, terminal };

    Page page() const { return page_; }
    void setPage(Page page) { change(page_, page); }

    /// Whether the quick-connect panel is open.
    bool quickConnect() const { return quickConnect_; }
    void setQuickConnect(bool open) { change(quickConnect_, open); }

    /// The snippet that the editor is open on.
    const std::optional<SnippetEntry>& editingSnippet() const { return editingSnippet_; }
    void setEditingSnippet(std::optional<SnippetEntry> snippet) {
        change(editingSnippet_, std::move(snippet));
    }

    /// A line about what was just done, until it is closed or the next one comes.
    struct Notice {
        std::string text{};
        bool isFailure = false;
        std::vector<platform::Uuid> lockedKeys{}; ///< whose passphrases it asks for

        bool operator==(const Notice&) const = default;
    };
    const Notice& notice() const { return notice_; }
    void setNotice(Notice notice) { change(notice_, std::move(notice)); }

    platform::Notifier<> changed;

  private:
    template <typename Value>
    void change(Value& field, Value value) {
        if (field == value) return;
        field = std::move(value);
        changed.notify();
    }

    Page page_ = Page::servers;
    bool quickConnect_ = false;
    std::optional<SnippetEntry> editingSnippet_;
    Notice notice_;
};

} // namespace tidewell
