/*
 * Connects to the IBus daemon, registers one engine, asks for it to become the global one and then
 * handles key events from the main loop. A key that pressed() takes changes `composed`, and show()
 * sends the new state to the client as preedit text. The string belongs to the process, so engines
 * made by the factory share it.
 */
#include <fstream>
#include <ibus.h>
#include <string>

// An input method for tests: small letters compose as many suns, which the space bar settles. It writes the
// file of its argument when it is at work.

namespace {

std::string composed;

// The length counts characters, not bytes: after three letters `composed` holds nine bytes but the
// length is 3, so the underline spans 0 to 3 and the cursor stands behind the last sun. An empty
// string hides the preedit, as after a commit.
void show(IBusEngine* engine) {
    IBusText* const text = ibus_text_new_from_string(composed.c_str());
    const guint length = ibus_text_get_length(text);
    ibus_text_append_attribute(text, IBUS_ATTR_TYPE_UNDERLINE, IBUS_ATTR_UNDERLINE_SINGLE, 0, int(length));
    ibus_engine_update_preedit_text(engine, text, length, length > 0);
}

gboolean pressed(IBusEngine* engine, guint symbol, guint, guint state, gpointer) {
    // Releases arrive here as well; without this test one stroke would add two suns.
    if (state & (IBUS_RELEASE_MASK | IBUS_CONTROL_MASK)) return FALSE;
    if (symbol == IBUS_KEY_space && !composed.empty()) {
        ibus_engine_commit_text(engine, ibus_text_new_from_string(composed.c_str()));
        composed.clear();
    } else if (symbol >= IBUS_KEY_a && symbol <= IBUS_KEY_z) {
        composed += "日";
    } else {
        // The key goes on to the application, as does a space while nothing is composed.
        return FALSE;
    }
    show(engine);
    return TRUE;
}

void reset(IBusEngine*, gpointer) {
    composed.clear();
}

IBusEngine* makeEngine(IBusFactory* factory, const char* name, gpointer) {
    static int count = 0;
    // Each engine needs an object path of its own on the bus; the first ends in 1.
    const std::string path = "/org/freedesktop/IBus/Engine/" + std::to_string(++count);
    IBusEngine* const engine =
        ibus_engine_new(name, path.c_str(), ibus_service_get_connection(IBUS_SERVICE(factory)));
    g_signal_connect(engine, "process-key-event", G_CALLBACK(pressed), nullptr);
    g_signal_connect(engine, "reset", G_CALLBACK(reset), nullptr);
    return engine;
}

} // namespace

int main(int, char** arguments) {
    ibus_init();
    IBusBus* const bus = ibus_bus_new();
    while (!ibus_bus_is_connected(bus)) g_main_context_iteration(nullptr, TRUE);
    IBusFactory* const factory = ibus_factory_new(ibus_bus_get_connection(bus));
    // Connected before the component is registered, so that a request for an engine finds its
    // handler.
    g_signal_connect(factory, "create-engine", G_CALLBACK(makeEngine), nullptr);
    IBusComponent* const component = ibus_component_new("test.Composer", "", "", "", "", "", "", "");
    ibus_component_add_engine(component, ibus_engine_desc_new("composer", "", "", "", "", "", "", "us"));
    if (!ibus_bus_register_component(bus, component)) return 1;
    ibus_bus_set_global_engine_async(
        bus, "composer", -1, nullptr,
        [](GObject* source, GAsyncResult* result, gpointer path) {
            if (ibus_bus_set_global_engine_async_finish(IBUS_BUS(source), result, nullptr))
                std::ofstream(static_cast<char*>(path)) << "ready";
        },
        arguments[1]);
    ibus_main();
}
