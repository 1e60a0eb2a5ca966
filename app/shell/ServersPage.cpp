#include "app/shell/ServersPage.h"

#include "app/shell/EmptyPage.h"
#include "app/shell/HostEditor.h"
#include "app/shell/PageHeader.h"
#include "app/shell/PanelLayer.h"
#include "app/shell/Question.h"
#include "app/shell/ScrollArea.h"
#include "app/tools/DeletionQuestion.h"
#include "app/tools/HostRoute.h"
#include "app/tools/HostSearch.h"
#include "app/tools/SshConfigImport.h"
#include "app/tools/Wording.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMenu>
#include <QPointer>
#include <QVBoxLayout>

namespace tidewell {

ServersPage::ServersPage(const Services& services)
    : services_(services),
      grid_(new CardGrid({
          .connect = [this](const auto& host) { connectTo(host); },
          .upgrade = [this](const auto& host) { upgrade(host); },
          .actions = [this](const auto& host, const QPoint& place) { showActions(host, place); },
      })),
      scroll_(new QScrollArea),
      empty_(new EmptyPage(Icon::server, tr("Серверов пока нет"),
                           tr("Добавьте первый или возьмите их из настроек ssh"))) {
    const QString importText = tr("Импорт из ~/.ssh/config");
    const QString newText = tr("Новый сервер");
    auto* header = new PageHeader(tr("Серверы"), services.ui);
    import_ = &header->addYielding(importText, Icon::import);
    auto& add = header->addButton(Button::Kind::main, newText, Icon::plus);
    auto& importHere = empty_->addButton(Button::Kind::plain, importText, Icon::import);
    addHere_ = &empty_->addButton(Button::Kind::main, newText, Icon::plus);
    for (Button* button : {import_, &importHere})
        connect(button, &Button::clicked, this, [this] { importHosts(); });
    for (Button* button : {&add, addHere_}) connect(button, &Button::clicked, this, [this] { addHost(); });

    layOutPage(*this, *header, services, *scroll_, *grid_, *empty_);

    const auto refresh = [this] { update(); };
    subscriptions_ = {services.store.changed.subscribe(refresh),
                      services.sessions.changed.subscribe([this] { followConnections(); }),
                      services.pings.changed.subscribe([this](const auto& host) { followProbe(host); }),
                      services.updates.changed().subscribe([this](const auto&) { update(); })};
}

void ServersPage::showEvent(QShowEvent*) {
    update();
}

/// Tabs change their titles all the time, which no card shows.
void ServersPage::followConnections() {
    std::vector<std::pair<platform::Uuid, SessionState>> connections;
    for (const auto& session : services_.sessions.sessions())
        connections.emplace_back(session->host().id, session->state());
    if (std::exchange(connections_, connections) != connections) update();
}

void ServersPage::update() {
    dropAnsweredNotice();
    // What a vault held that locks right now comes back with it.
    if (!isVisible() || services_.store.phase() != VaultStore::Phase::unlocked) return;
    std::vector<CardGrid::Group> groups;
    for (const HostEntry& host : hostsByGroup(services_.store.visibleHosts())) {
        const QString group = QString::fromStdString(host.group);
        if (groups.empty() || groups.back().name != group) groups.push_back({group, {}});
        groups.back().cards.push_back(content(host));
    }
    const auto ungrouped = std::ranges::find(groups, QString(), &CardGrid::Group::name);
    if (groups.size() > 1 && ungrouped != groups.end()) ungrouped->name = tr("Без группы");
    const bool isEmpty = groups.empty();
    if (isEmpty) exchange(*scroll_, *empty_, *addHere_); // while the last card still has the keyboard
    grid_->setGroups(std::move(groups));
    if (!isEmpty) exchange(*empty_, *scroll_, *grid_);
}

/// The passphrases that it asks for may be there by now.
void ServersPage::dropAnsweredNotice() {
    const auto& locked = services_.ui.notice().lockedKeys;
    if (locked.empty() || services_.store.phase() != VaultStore::Phase::unlocked) return;
    const auto isWaitedFor = [&](const SSHKeyEntry& key) {
        return std::ranges::count(locked, key.id) > 0 && lacksPassphrase(key);
    };
    if (std::ranges::none_of(services_.store.visibleKeys(), isWaitedFor)) services_.ui.setNotice({});
}

HostCard::Content ServersPage::content(const HostEntry& host) const {
    HostCard::Content content{.host = host.id,
                              .name = QString::fromStdString(nameOf(host)),
                              .address = QString::fromStdString(host.displayAddress()),
                              .color = host.color};
    for (const auto& session : services_.sessions.sessions()) {
        if (session->host().id != host.id || session->state().isClosed()) continue;
        const bool isConnected = session->state().kind == SessionState::Kind::connected;
        const auto connection =
            isConnected ? HostCard::Connection::connected : HostCard::Connection::connecting;
        if (connection <= content.connection) continue;
        content.connection = connection;
        content.state = QString::fromUtf8(session->state().name());
    }
    if (const HostEntry* jump = jumpHostOf(host, services_.store.data()))
        content.jump = tr("через «%1»").arg(QString::fromStdString(nameOf(*jump)));
    if (const auto time = services_.pings.connectTime(host.id))
        content.time = tr("%1 мс").arg(time->count());
    else if (services_.pings.isUnreachable(host))
        content.time = tr("нет связи");
    if (const auto updates = services_.updates.updates(host.id); updates && *updates > 0)
        content.updates = QString::fromStdString(counted(*updates, noun::update));
    return content;
}

void ServersPage::addHost() {
    edit({});
}

void ServersPage::edit(const HostEntry& host) {
    const QPointer<ServersPage> self(this);
    services_.panels.open(
        std::make_unique<HostEditor>(services_.store, host, [self](const platform::Uuid& saved) {
            if (self) self->focusHost(saved);
        }));
}

void ServersPage::focusHost(const platform::Uuid& host) {
    if (HostCard* card = grid_->card(host)) leadTo(*card);
}

void ServersPage::connectTo(const platform::Uuid& id) {
    for (const HostEntry& host : services_.store.visibleHosts()) {
        if (host.id != id) continue;
        services_.store.noteActivity();
        services_.sessions.open(host);
        return services_.ui.setPage(UIState::Page::terminal);
    }
}

void ServersPage::upgrade(const platform::Uuid& id) {
    for (const HostEntry& host : services_.store.visibleHosts()) {
        if (host.id != id) continue;
        services_.store.noteActivity();
        services_.updates.expectUpgrade(host.id);
        services_.sessions.open(
            host, {.command = UpdateChecker::upgradeCommand(), .title = UpdateChecker::upgradeTitle(host)});
        countAgainAfter(services_.sessions.current(), host);
        return services_.ui.setPage(UIState::Page::terminal);
    }
}

void ServersPage::countAgainAfter(const std::shared_ptr<TerminalSession>& upgrade, const HostEntry& host) {
    if (!upgrade) return;
    upgrades_[upgrade->id()] = upgrade->changed.subscribe([this, host, tab = std::weak_ptr(upgrade)] {
        const auto session = tab.lock();
        if (!session || !session->state().isClosed()) return;
        if (session->state().exitCode == 0) services_.updates.check(host);
        const auto subscription = upgrades_.extract(session->id()); // what runs here ends with it
    });
}

void ServersPage::showActions(const platform::Uuid& id, const QPoint& place) {
    const auto hosts = services_.store.visibleHosts();
    const auto found = std::ranges::find(hosts, id, &HostEntry::id);
    if (found == hosts.end()) return;
    const HostEntry host = *found;

    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(tr("Изменить…"), this, [this, host] { edit(host); });
    menu->addAction(tr("Дублировать"), this, [this, host] {
        HostEntry copy = host;
        copy.id = platform::Uuid::random();
        copy.label = nameOf(host) + tr(" (копия)").toStdString();
        services_.store.saveHost(copy, VaultStore::Announcement::toTheAccount);
        focusHost(copy.id);
    });
    menu->addAction(tr("Скопировать команду ssh"), this, [this, host] {
        QGuiApplication::clipboard()->setText(
            QString::fromStdString(sshCommandLine(host, services_.store.data())));
        if (HostCard* card = grid_->card(host.id)) card->note().say(tr("Команда ssh скопирована"));
    });
    auto* probe = menu->addAction(tr("Проверить связь"), this, [this, host] { this->probe(host); });
    probe->setEnabled(services_.pings.canProbe(host));
    menu->addSeparator();
    menu->addAction(tr("Удалить…"), this, [this, host] { remove(host); });
    menu->popup(place);
}

void ServersPage::probe(const HostEntry& host) {
    HostCard* card = grid_->card(host.id);
    if (!card) return;
    card->note().say(tr("Проверяется связь…"), std::chrono::minutes(1));
    probed_.insert(host.id);
    services_.pings.probe(host);
}

/// Also when the answer is the old one.
void ServersPage::followProbe(const platform::Uuid& id) {
    update();
    HostCard* card = grid_->card(id);
    if (probed_.erase(id) == 0 || !card) return;
    const HostEntry* host = visibleEntry(services_.store.data().hosts, id);
    if (!host) return card->note().say({}); // the vault was locked meanwhile, and the card will tell the rest
    if (const auto time = services_.pings.connectTime(id))
        card->note().say(tr("Связь есть: %1 мс").arg(time->count()));
    else
        card->note().say(services_.pings.isUnreachable(*host) ? tr("Сервер не отвечает")
                                                              : tr("Связь измерить нельзя"));
}

void ServersPage::remove(const HostEntry& host) {
    const auto question = DeletionQuestion::about(host, services_.store.data());
    services_.panels.open(std::make_unique<Question>(
        QString::fromStdString(question.title), QString::fromStdString(question.text), tr("Удалить"),
        [&store = services_.store, id = host.id] { store.deleteHost(id); }));
}

QCoro::Task<> ServersPage::importHosts() {
    const QPointer<ServersPage> self(this);
    if (!import_->isEnabled()) co_return;
    services_.ui.setNotice({}); // the next one may read the same, and is news all the same
    import_->setBusy(tr("Читаются настройки…"));
    const SshConfigReading reading =
        co_await SshConfigReading::inBackground(SshConfigFile::ofThePerson(), services_.keyTools);
    if (!self) co_return;
    import_->setBusy({});
    if (services_.store.phase() != VaultStore::Phase::unlocked) co_return;
    const auto import = SshConfigImport::into(services_.store, reading);
    UIState::Notice notice{.text = import.summary(), .isFailure = !import.problem.empty()};
    for (const SSHKeyEntry& key : import.keys)
        if (lacksPassphrase(key)) notice.lockedKeys.push_back(key.id);
    services_.ui.setNotice(std::move(notice));
    if (!import.hosts.empty()) focusHost(import.hosts.front().id);
}

} // namespace tidewell
