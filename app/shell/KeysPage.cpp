#include "app/shell/KeysPage.h"

#include "app/shell/EmptyPage.h"
#include "app/shell/KeyEditor.h"
#include "app/shell/PageHeader.h"
#include "app/shell/PanelLayer.h"
#include "app/shell/Question.h"
#include "app/shell/ScrollArea.h"
#include "app/tools/DeletionQuestion.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPointer>
#include <QVBoxLayout>

namespace tidewell {

namespace {

EntryList::Row rowOf(const SSHKeyEntry& key) {
    EntryList::Row row{.id = key.id, .name = QString::fromStdString(key.name), .detail = {}};
    if (row.name.isEmpty()) row.name = QObject::tr("Ключ без названия");
    const auto warn = [&](const QString& text) {
        row.detail = text;
        row.detailColor = &ThemeColors::danger;
    };
    row.canUse = !key.publicKey.empty();
    if (key.privateKey.empty()) {
        warn(QObject::tr("Нет закрытого ключа: войти с ним нельзя"));
    } else if (lacksPassphrase(key)) {
        warn(QObject::tr("Ключ закрыт паролем, а пароль не указан: войти с ним нельзя"));
    } else if (key.publicKey.empty()) {
        warn(QObject::tr("Нет открытого ключа: войти с ним нельзя"));
    } else {
        row.detail = QString::fromStdString(KeyTools::fingerprint(key.publicKey).value_or(key.publicKey));
    }
    return row;
}

} // namespace

KeysPage::KeysPage(const Services& services)
    : services_(services),
      list_(new EntryList(
          {Icon::key, Icon::copy, tr("Скопировать открытый ключ")},
          {.use =
               [this](const auto& id) {
                   with(id, [this](const SSHKeyEntry& key) {
                       QGuiApplication::clipboard()->setText(QString::fromStdString(key.publicKey));
                       list_->say(key.id, tr("Открытый ключ скопирован"));
                   });
               },
           .edit = [this](const auto& id) { with(id, [this](const SSHKeyEntry& key) { edit(key); }); },
           .remove = [this](const auto& id) { with(id, [this](const SSHKeyEntry& key) { remove(key); }); }})),
      scroll_(new QScrollArea),
      empty_(new EmptyPage(Icon::key, tr("Ключей пока нет"), tr("С ключом сервер пускает без пароля"))) {
    auto* header = new PageHeader(tr("Ключи"), services.ui);
    auto& add = header->addButton(Button::Kind::main, tr("Новый ключ"), Icon::plus);
    addHere_ = &empty_->addButton(Button::Kind::main, tr("Новый ключ"), Icon::plus);
    for (Button* button : {&add, addHere_}) connect(button, &Button::clicked, this, [this] { addKey(); });

    layOutPage(*this, *header, services, *scroll_, *list_, *empty_);
    subscription_ = services.store.changed.subscribe([this] { update(); });
    update();
}

void KeysPage::update() {
    if (services_.store.phase() != VaultStore::Phase::unlocked) return; // nobody sees the page
    std::vector<EntryList::Row> rows;
    for (const SSHKeyEntry& key : services_.store.visibleKeys()) rows.push_back(rowOf(key));
    if (rows.empty()) exchange(*scroll_, *empty_, *addHere_); // while the last row still has the keyboard
    list_->setRows(rows);
    if (!rows.empty()) exchange(*empty_, *scroll_, *list_);
}

void KeysPage::with(const platform::Uuid& id, const std::function<void(const SSHKeyEntry&)>& action) const {
    for (const SSHKeyEntry& key : services_.store.visibleKeys())
        if (key.id == id) return action(key);
}

void KeysPage::edit(const SSHKeyEntry& key) {
    const QPointer<EntryList> list(list_);
    services_.panels.open(std::make_unique<KeyEditor>(services_.store, services_.keyTools, key,
                                                      [list](const platform::Uuid& saved) {
                                                          if (list) list->focusRow(saved);
                                                      }));
}

void KeysPage::remove(const SSHKeyEntry& key) {
    const auto question = DeletionQuestion::about(key, services_.store.data());
    services_.panels.open(std::make_unique<Question>(
        QString::fromStdString(question.title), QString::fromStdString(question.text), tr("Удалить"),
        [&store = services_.store, id = key.id] {
            store.mutate([&](VaultData& vault) { vault.tombstoneKey(id); });
        }));
}

} // namespace tidewell
