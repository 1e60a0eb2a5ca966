#include "app/sessions/SessionState.h"

namespace tidewell {

std::string_view SessionState::name() const {
    switch (kind) {
    case Kind::connecting: return "подключается";
    case Kind::connected: return "подключён";
    case Kind::closed: return "закрыт";
    }
    return {};
}

std::string SessionState::closedBanner() const {
    const std::string code = exitCode ? std::to_string(*exitCode) : "—";
    const std::string news = exitCode == 0 ? "Сеанс завершён" : "Соединение закрыто (код " + code + ")";
    return "\r\n\x1b[2m" + news + ". Enter — подключиться снова, Ctrl+Shift+W — закрыть вкладку.\x1b[0m\r\n";
}

} // namespace tidewell
