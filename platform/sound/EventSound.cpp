#include "platform/sound/EventSound.h"

#include "platform/BackgroundJob.h"

#include <canberra.h>
#include <chrono>
#include <future>
#include <memory>
#include <mutex>

namespace platform {

namespace {

constexpr auto longestSound = std::chrono::seconds(5);

/// Held while a context may load or unload its driver: the library does that with another one, which is not
/// made for threads.
std::mutex drivers;

struct DestroyContext {
    void operator()(ca_context* context) const { ca_context_destroy(context); }
};

/// Blocks while it looks for a sound server, and until the sound is over: destroying its context cuts it off.
void play(const std::string& name) {
    std::promise<void> finished; // outlives the context, which keeps it at its end
    std::unique_lock lock(drivers);
    ca_context* made = nullptr;
    if (ca_context_create(&made) != CA_SUCCESS) return;
    const std::unique_ptr<ca_context, DestroyContext> context(made);
    ca_proplist* properties = nullptr;
    if (ca_proplist_create(&properties) != CA_SUCCESS) return;
    const std::unique_ptr<ca_proplist, decltype(&ca_proplist_destroy)> owner(properties, ca_proplist_destroy);
    ca_proplist_sets(properties, CA_PROP_EVENT_ID, name.c_str());

    const auto finish = [](ca_context*, std::uint32_t, int, void* promise) {
        static_cast<std::promise<void>*>(promise)->set_value();
    };
    if (ca_context_play_full(made, 0, properties, finish, &finished) != CA_SUCCESS) return;
    lock.unlock();
    finished.get_future().wait_for(longestSound);
    lock.lock();
}

} // namespace

void playEventSound(std::string name) {
    runInBackground("event-sound", [name = std::move(name)] { play(name); });
}

} // namespace platform
