#pragma once

#include "engine/graphics/KittyClipboard.h"
#include "platform/Time.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

/// What a program may do again without a question, as long as it says the same password.
class KittyClipboardGrants {
  public:
    struct Key {
        std::string password;
        KittyClipboardAccess direction = KittyClipboardAccess::read;
        KittyClipboardLocation location = KittyClipboardLocation::standard;

        bool operator==(const Key&) const = default;
    };

    /// One too many takes the place of the oldest.
    void insert(Key key) {
        if (key.password.empty() || contains(key)) return;
        if (keys_.size() == most) keys_.erase(keys_.begin());
        keys_.push_back(std::move(key));
    }
    bool contains(const Key& key) const { return std::ranges::find(keys_, key) != keys_.end(); }
    void removeAll() { keys_.clear(); }

  private:
    static constexpr std::size_t most = 32;
    std::vector<Key> keys_; ///< the oldest first
};

/// With such a word a program may read, once and soon, what the user has just pasted into it.
class KittyClipboardPasteTokens {
  public:
    void remember(std::string token, TerminalClipboardSnapshot snapshot, platform::Instant now);
    /// Takes just as long whatever word is tried.
    std::optional<TerminalClipboardSnapshot> consume(std::string_view token, KittyClipboardLocation location,
                                                     platform::Instant now);
    void remove(KittyClipboardLocation location);
    void removeAll() { tokens_.clear(); }

    /// A random word; none when there is no randomness.
    static std::optional<std::string> makeToken();

  private:
    struct Token {
        std::string text;
        TerminalClipboardSnapshot snapshot;
        platform::Instant deadline;
    };
    void removeExpired(platform::Instant now);

    static constexpr std::size_t most = 32;
    std::vector<Token> tokens_; ///< the oldest first
};

} // namespace cobaltine
