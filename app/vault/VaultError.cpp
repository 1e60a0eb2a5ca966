#include "app/vault/VaultError.h"

namespace tidewell {

std::string VaultError::description() const {
    switch (kind) {
    case Kind::server:
    case Kind::unknownAccount:
    case Kind::takenEmail: return "Сервер синхронизации: " + message;
    case Kind::network: return "Нет связи с сервером: " + message;
    case Kind::crypto: return "Ошибка шифрования";
    case Kind::wrongPassword: return "Неверный мастер-пароль";
    case Kind::corrupted: return "Файл хранилища повреждён";
    case Kind::other: break;
    }
    return message;
}

} // namespace tidewell
