#include "engine/view/ViewInput.h"

#include <deque>
#include <utility>

namespace cobaltine {

struct ViewInput::State {
    struct Waiting {
        std::deque<Piece> pieces;
        bool isBeingDelivered = false; ///< or will be
    };
    Locked<Waiting> waiting;

    // On the main thread.
    Receiver receiver; ///< none when the view is gone
    const Piece* current = nullptr;

    void deliver() {
        while (auto piece = next()) {
            const Piece* outer = std::exchange(current, &*piece);
            if (const Receiver take = receiver) take(piece->bytes);
            current = outer;
        }
    }

    std::optional<Piece> next() {
        return waiting.withLock([](Waiting& held) -> std::optional<Piece> {
            held.isBeingDelivered = !held.pieces.empty();
            if (held.pieces.empty()) return std::nullopt;
            Piece piece = std::move(held.pieces.front());
            held.pieces.pop_front();
            return piece;
        });
    }
};

ViewInput::ViewInput(std::shared_ptr<platform::Queue> mainQueue, Receiver receiver)
    : mainQueue_(std::move(mainQueue)), state_(std::make_shared<State>()) {
    state_->receiver = std::move(receiver);
}

ViewInput::~ViewInput() {
    state_->receiver = {};
}

void ViewInput::send(Bytes bytes, std::optional<KeyInDelivery> key) {
    const bool isOnItsWay = state_->waiting.withLock([&](State::Waiting& held) {
        held.pieces.push_back({.bytes = {bytes.begin(), bytes.end()}, .key = std::move(key)});
        return std::exchange(held.isBeingDelivered, true);
    });
    if (isOnItsWay) return;
    const std::shared_ptr<State> state = state_; // the receiver may end the view
    if (mainQueue_->isCurrent()) return state->deliver();
    mainQueue_->async([state] { state->deliver(); });
}

void ViewInput::deliverWaiting() {
    if (state_->current) return;
    const std::shared_ptr<State> state = state_;
    state->deliver();
}

const KeyInDelivery* ViewInput::keyInDelivery() const {
    return state_->current && state_->current->key ? &*state_->current->key : nullptr;
}

} // namespace cobaltine
