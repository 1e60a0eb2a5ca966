#include "app/shell/SnippetsPage.h"

#include "app/shell/EmptyPage.h"
#include "app/shell/PageHeader.h"
#include "app/shell/PanelLayer.h"
#include "app/shell/Question.h"
#include "app/shell/ScrollArea.h"
#include "app/tools/DeletionQuestion.h"
#include "app/tools/Wording.h"

#include <QVBoxLayout>

namespace tidewell {

SnippetsPage::SnippetsPage(const Services& services)
    : services_(services),
      list_(new EntryList(
          {Icon::snippet, Icon::insert, tr("Выполнить в текущем сеансе")},
          {.use =
               [this](const auto& id) { with(id, [this](const SnippetEntry& snippet) { insert(snippet); }); },
           .edit =
               [this](const auto& id) {
                   with(id, [this](const SnippetEntry& snippet) { services_.ui.setEditingSnippet(snippet); });
               },
           .remove =
               [this](const auto& id) {
                   with(id, [this](const SnippetEntry& snippet) { remove(snippet); });
               }})),
      scroll_(new QScrollArea),
      empty_(new EmptyPage(Icon::snippet, tr("Сниппетов пока нет"),
                           tr("Команды, которые не хочется набирать заново"))) {
    auto* header = new PageHeader(tr("Сниппеты"), services.ui);
    auto& add = header->addButton(Button::Kind::main, tr("Новый сниппет"), Icon::plus);
    addHere_ = &empty_->addButton(Button::Kind::main, tr("Новый сниппет"), Icon::plus);
    for (Button* button : {&add, addHere_}) connect(button, &Button::clicked, this, [this] { addSnippet(); });

    layOutPage(*this, *header, services, *scroll_, *list_, *empty_);
    const auto refresh = [this] { update(); };
    subscriptions_ = {services.store.changed.subscribe(refresh),
                      services.sessions.changed.subscribe(refresh)};
    update();
}

void SnippetsPage::update() {
    if (services_.store.phase() != VaultStore::Phase::unlocked) return; // nobody sees the page
    const auto session = services_.sessions.current();
    const bool canInsert = session && !session->state().isClosed();
    std::vector<EntryList::Row> rows;
    for (const SnippetEntry& snippet : services_.store.visibleSnippets()) {
        const QString command = QString::fromStdString(inOneLine(snippet.command));
        const QString name = QString::fromStdString(snippet.name);
        rows.push_back({.id = snippet.id,
                        .name = name.isEmpty() ? command : name,
                        .detail = command,
                        .toolTip = QString::fromStdString(snippet.command),
                        .canUse = canInsert});
    }
    if (rows.empty()) exchange(*scroll_, *empty_, *addHere_); // while the last row still has the keyboard
    list_->setRows(rows);
    if (!rows.empty()) exchange(*empty_, *scroll_, *list_);
}

void SnippetsPage::with(const platform::Uuid& id,
                        const std::function<void(const SnippetEntry&)>& action) const {
    for (const SnippetEntry& snippet : services_.store.visibleSnippets())
        if (snippet.id == id) return action(snippet);
}

void SnippetsPage::insert(const SnippetEntry& snippet) const {
    const auto session = services_.sessions.current();
    if (!session) return;
    services_.ui.setPage(UIState::Page::terminal);
    session->insertSnippet(snippet.command);
}

void SnippetsPage::remove(const SnippetEntry& snippet) const {
    const auto question = DeletionQuestion::about(snippet);
    services_.panels.open(std::make_unique<Question>(
        QString::fromStdString(question.title), QString::fromStdString(question.text), tr("Удалить"),
        [&store = services_.store, id = snippet.id] {
            store.mutate([&](VaultData& vault) { vault.tombstoneSnippet(id); });
        }));
}

} // namespace tidewell
