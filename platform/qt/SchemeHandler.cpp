#include <gio/gio.h> // before Qt's macros

#include "platform/BackgroundJob.h"
#include "platform/Text.h"
#include "platform/qt/MainQueue.h"
#include "platform/qt/SchemeHandler.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <memory>
#include <utility>

namespace platform {

namespace {

constexpr auto limit = std::chrono::seconds(1);

/// There an address is opened only by a program that is registered for it. On other desktops xdg-open goes on
/// to browsers that it knows by name, whatever the address is.
constexpr std::string_view strictDesktops[] = {"GNOME", "KDE", "MATE", "Cinnamon", "Deepin"};
constexpr std::string_view browsers = "x-www-browser:firefox:iceweasel:seamonkey:mozilla:epiphany:konqueror:"
                                      "chromium:chromium-browser:google-chrome";

std::string_view variable(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

bool isInstalled(const std::string& program) {
    const std::unique_ptr<char, decltype(&g_free)> path(g_find_program_in_path(program.c_str()), &g_free);
    return path != nullptr;
}

std::string browserByName() {
    const std::string_view desktop = variable("XDG_CURRENT_DESKTOP");
    if (std::ranges::any_of(strictDesktops, [&](auto name) { return desktop.contains(name); })) return "";
    const std::string_view wanted = variable("BROWSER");
    for (const std::string_view command : pieces(wanted.empty() ? browsers : wanted, ':')) {
        const std::string name(command.substr(0, command.find(' ')));
        if (isInstalled(name)) return name;
    }
    return "";
}

std::string schemeHandler(const std::string& scheme) {
    GAppInfo* program = g_app_info_get_default_for_uri_scheme(scheme.c_str());
    if (!program) return browserByName();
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
