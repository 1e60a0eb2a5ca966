#pragma once

#include "engine/model/Bytes.h"
#include "engine/model/Locked.h"
#include "engine/view/KeyInDelivery.h"
#include "platform/Queue.h"

#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace cobaltine {

/// Carries what the user types and pastes to the main thread, piece by piece and in order.
///
/// On the main thread a piece is delivered before `send` returns, unless others wait; it goes behind them.
/// What is sent while one is being delivered comes after it.
class ViewInput {
  public:
    using Receiver = std::function<void(Bytes)>;

    ViewInput(std::shared_ptr<platform::Queue> mainQueue, Receiver receiver);
    /// Whatever still waits is dropped. The receiver may end the view that it is called for.
    ~ViewInput();

    void send(Bytes bytes, std::optional<KeyInDelivery> key = {});
    /// Brings what waits to the program now. On the main thread.
    void deliverWaiting();

    /// None while something else than a key is delivered, or nothing.
    const KeyInDelivery* keyInDelivery() const;

  private:
    struct Piece {
        std::vector<std::uint8_t> bytes;
        std::optional<KeyInDelivery> key;
    };
    struct State;

    const std::shared_ptr<platform::Queue> mainQueue_;
    const std::shared_ptr<State> state_;
};

} // namespace cobaltine
