#pragma once

#include "engine/view/TerminalView.h"
#include "platform/Queue.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>

namespace cobaltine {

/// The main queues of all views. Frames have one of their own, so that no flood of calls delays them.
const std::shared_ptr<platform::Queue>& viewCallQueue();
const std::shared_ptr<platform::Queue>& viewFrameQueue();

/// What other threads may hold of a view. Only the main thread looks inside.
struct ViewToken {
    TerminalView* view = nullptr; ///< none when the view is gone
    int ownerCalls = 0;           ///< under way
    bool isLeaving = false;       ///< it is deleted after them
};

/// Carries what a terminal tells, with its values, from any thread to the view on the main one, in order.
///
/// A program can tell more than a window can show: when too much of one kind waits, the newest call takes the
/// place of the one before.
class ViewCalls {
  public:
    enum class Kind : std::uint8_t {
        title,
        size,
        directory,
        input,
        iTermContent,
        notification,
        progress,
        clipboardCopy,
        primarySelectionCopy,
        clipboardRead,
    };
    static constexpr std::size_t kindCount = 10;
    using Body = std::move_only_function<void(TerminalView&)>;

    explicit ViewCalls(std::shared_ptr<const ViewToken> token,
                       std::shared_ptr<platform::Queue> queue = viewCallQueue());

    /// `size` is what the values of the call take up in bytes.
    void post(Kind kind, std::size_t size, Body body);

  private:
    struct Call {
        Kind kind;
        std::size_t size;
        Body body;
    };
    struct Waiting {
        std::size_t count = 0;
        std::size_t bytes = 0;
        std::weak_ptr<Call> newest;
    };
    struct State {
        std::mutex mutex;
        std::array<Waiting, kindCount> waiting;
    };

    static void run(State& state, Call& call, const ViewToken& token);

    const std::shared_ptr<const ViewToken> token_;
    const std::shared_ptr<platform::Queue> queue_;
    const std::shared_ptr<State> state_ = std::make_shared<State>();
};

} // namespace cobaltine
