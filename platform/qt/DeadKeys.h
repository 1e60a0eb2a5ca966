#pragma once

#include <cstdint>
#include <string>

struct xkb_compose_table;
struct xkb_compose_state;

namespace platform {

/// Whether the desktop has an input method, which takes dead keys, too. When Qt can't find the one that it is
/// asked for, it composes them by itself, and may bring the letters around them out of order.
bool hasInputMethod();

/// Makes one character of a dead key, or of a Compose key, and the keys behind it, as the user's language has
/// it.
class DeadKeys {
  public:
    DeadKeys();
    ~DeadKeys();
    DeadKeys(const DeadKeys&) = delete;
    DeadKeys& operator=(const DeadKeys&) = delete;

    enum class Answer : std::uint8_t {
        none, ///< the key stands for itself
        waiting,
        text,
    };
    /// Takes the symbol that X11 gives a pressed key.
    Answer press(std::uint32_t symbol);
    std::string text() const; ///< after that answer
    void reset();

  private:
    xkb_compose_table* table_ = nullptr;
    xkb_compose_state* state_ = nullptr;
};

} // namespace platform
