#pragma once

#include <QAbstractNativeEventFilter>
#include <cstdint>
#include <optional>
#include <string>

struct xkb_context;
struct xkb_keymap;
struct xkb_state;

namespace platform {

/// The layouts of the X server's keyboard, as far as Qt keeps quiet about them. On the main thread.
class Keymap final : QAbstractNativeEventFilter {
  public:
    /// From its first use on, a key that is held down sends presses alone, in the whole program.
    static Keymap& shared();

    struct Texts {
        std::string plain;
        std::string shifted;
        std::string typed; ///< with Shift and AltGr, as far as they are held
    };
    /// What a key types in the layout of its event. None where no X server is.
    std::optional<Texts> texts(std::uint32_t scanCode, std::uint32_t nativeModifiers);

  private:
    Keymap();
    void load();
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr* result) override;
    std::string text(std::uint32_t scanCode, std::uint32_t modifiers, std::uint32_t group);

    xkb_context* context_ = nullptr;
    xkb_keymap* keymap_ = nullptr;
    xkb_state* state_ = nullptr;
    std::optional<std::uint8_t> firstEvent_; ///< of the keyboard extension; none without an X server
    bool isCurrent_ = false;
};

} // namespace platform
