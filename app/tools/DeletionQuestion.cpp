#include "app/tools/DeletionQuestion.h"

#include "app/tools/HostRoute.h"
#include "app/tools/Wording.h"

#include <QString>
#include <vector>

namespace tidewell {

namespace {

constexpr char final[] = "Вернуть его будет нельзя.";

constexpr qsizetype mostLetters = 60; // the question must fit into the window

/// Of a command, which may have many lines.
std::string beginning(const std::string& text) {
    const QString whole = QString::fromStdString(text).trimmed();
    const QString line = whole.section('\n', 0, 0).left(mostLetters).trimmed();
    return (line.size() < whole.size() ? line + QChar(u'…') : line).toStdString();
}

template <typename Condition>
std::vector<std::string> hostsThat(const VaultData& vault, Condition needsIt) {
    std::vector<std::string> names;
    for (const HostEntry& host : vault.hosts)
        if (!host.deleted && needsIt(host)) names.push_back(nameOf(host));
    return names;
}

} // namespace

DeletionQuestion DeletionQuestion::about(const HostEntry& host, const VaultData& vault) {
    const auto names = hostsThat(
        vault, [&](const HostEntry& other) { return other.jumpHostId == host.id && other.id != host.id; });
    const std::string title = "Удалить сервер «" + nameOf(host) + "»?";
    if (names.empty()) return {title, final};
    const std::string verb = names.size() == 1 ? "подключается " : "подключаются ";
    return {title,
            "Через него " + verb + listed(names, noun::server) + ". Без него подключение будет прямым."};
}

DeletionQuestion DeletionQuestion::about(const SSHKeyEntry& key, const VaultData& vault) {
    const auto names = hostsThat(
        vault, [&](const HostEntry& host) { return host.auth == AuthMethod::key && host.keyId == key.id; });
    const std::string title =
        key.name.empty() ? "Удалить ключ без названия?" : "Удалить ключ «" + key.name + "»?";
    if (names.empty()) return {title, final};
    return {title,
            "Этот ключ нужен для входа на " + listed(names, noun::server) + ". Там понадобится другой ключ."};
}

DeletionQuestion DeletionQuestion::about(const SnippetEntry& snippet) {
    const std::string& name = snippet.name.empty() ? snippet.command : snippet.name;
    return {"Удалить сниппет «" + beginning(name) + "»?", final};
}

} // namespace tidewell
