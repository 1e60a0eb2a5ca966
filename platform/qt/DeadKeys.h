#pragma once

#include <cstdint>
#include <string>

struct xkb_compose_table;
struct xkb_compose_state;

namespace platform {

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
