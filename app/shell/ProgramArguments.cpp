#include "app/shell/ProgramArguments.h"

#include <algorithm>
#include <string_view>

namespace tidewell {

namespace {

struct QtOption {
    std::string_view name;
    bool hasValue = true; ///< which is the next argument
};

constexpr QtOption qtOptions[] = {
    {"platform"},       {"platformpluginpath"},
    {"platformtheme"},  {"plugin"},
    {"session"},        {"style"},
    {"stylesheet"},     {"qwindowgeometry"},
    {"geometry"},       {"qwindowicon"},
    {"icon"},           {"qwindowtitle"},
    {"title"},          {"display"},
    {"name"},           {"visual"},
    {"reverse", false}, {"widgetcount", false},
    {"nograb", false},  {"dograb", false},
    {"qdebug", false},
};

/// "-style fusion", "--style fusion" and "-style=fusion" are the same to Qt.
const QtOption* qtOption(std::string_view argument) {
    if (!argument.starts_with('-')) return nullptr;
    argument.remove_prefix(argument.starts_with("--") ? 2 : 1);
    const auto* found = std::ranges::find(qtOptions, argument.substr(0, argument.find('=')), &QtOption::name);
    return found == std::end(qtOptions) ? nullptr : found;
}

} // namespace

ProgramArguments ProgramArguments::parsed(std::span<char* const> arguments) {
    ProgramArguments result;
    const auto fail = [&](const std::string& error) {
        result.error = error;
        return result;
    };
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        const std::string argument = arguments[i];
        const bool hasNext = i + 1 < arguments.size();
        if (argument == "--help" || argument == "-h") {
            result.task = Task::help;
            return result;
        }
        if (argument == "--selftest") {
            result.task = Task::selfTest;
        } else if (argument == "--synctest") {
            if (!hasNext) return fail("Не хватает адреса сервера после --synctest");
            result.task = Task::syncTest;
            result.syncServer = arguments[++i];
        } else if (const QtOption* option = qtOption(argument)) {
            if (option->hasValue && !argument.contains('=')) ++i;
        } else {
            return fail("Неизвестный параметр: " + argument);
        }
    }
    return result;
}

const char* const ProgramArguments::help =
    "tidewell                   открывает окно\n"
    "tidewell --selftest        проверяет программу на этом компьютере\n"
    "tidewell --synctest АДРЕС  проверяет новый, пустой сервер синхронизации\n"
    "tidewell --help            показывает эти строки\n"
    "\n"
    "Параметры Qt, например -platform, тоже действуют.\n";

} // namespace tidewell
