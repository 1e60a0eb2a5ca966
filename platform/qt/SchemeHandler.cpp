#include <gio/gio.h> // before Qt's macros

#include "platform/BackgroundJob.h"
#include "platform/qt/MainQueue.h"
#include "platform/qt/SchemeHandler.h"

#include <chrono>
#include <cstdlib>
#include <memory>
#include <utility>

namespace platform {

namespace {

constexpr auto limit = std::chrono::seconds(1);

/// What opens web pages where the desktop has no choice of its own.
std::string fallbackBrowser() {
    if (const char* browser = std::getenv("BROWSER"); browser && *browser) return browser;
    char* path = g_find_program_in_path("x-www-browser");
    const std::string browser = path ? path : "";
    g_free(path);
    return browser;
}

std::string schemeHandler(const std::string& scheme) {
    GAppInfo* program = g_app_info_get_default_for_uri_scheme(scheme.c_str());
    if (!program) return scheme == "http" || scheme == "https" ? fallbackBrowser() : "";
    std::string name = g_app_info_get_display_name(program);
    g_object_unref(program);
    return name;
}

} // namespace

void findSchemeHandler(const std::string& scheme, std::function<void(const SchemeHandler& program)> then) {
    // Never dropped: a late answer may come at the end of the program.
    static MainQueue& main = *new MainQueue;
    // Both see the same function, and whoever comes first takes it.
    const auto answer =
        [asker = std::make_shared<decltype(then)>(std::move(then))](const SchemeHandler& program) {
            if (const auto first = std::exchange(*asker, nullptr)) first(program);
        };
    main.after(limit, [answer] { answer(std::nullopt); });
    runInBackground(
        "scheme", [scheme, answer] { main.async([answer, name = schemeHandler(scheme)] { answer(name); }); });
}

} // namespace platform
