#include "app/shell/EntryList.h"

#include "app/shell/PassingNote.h"
#include "app/shell/ScrollArea.h"
#include "app/shell/Tile.h"

#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QMenu>
#include <QVBoxLayout>
#include <set>

namespace tidewell {

/// Return or a click opens the editor; the buttons do the rest.
class EntryList::Entry final : public QAbstractButton {
  public:
    Entry(const platform::Uuid& id, EntryList& list)
        : id_(id),
          name_(new Label({}, TextSize::body, Weight::bold, &ThemeColors::text1)),
          detail_(new Label({}, TextSize::small, &ThemeColors::text2)),
          use_(new Button(list.look_.useSign, list.look_.useName)),
          sign_(list.look_.sign) {
        setFixedHeight(56);
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); // long texts yield to the buttons
        setFocusPolicy(Qt::StrongFocus);
        auto* words = new QVBoxLayout;
        words->setSpacing(0);
        words->addStretch();
        words->addWidget(name_);
        words->addWidget(detail_);
        words->addStretch();
        for (Label* label : {name_, detail_}) {
            label->setAttribute(Qt::WA_TransparentForMouseEvents);
            label->cutInMiddle();
        }

        actions_ = new Button(Icon::more, tr("Действия"));
        auto* row = new QHBoxLayout(this);
        row->setContentsMargins(48, 0, 12, 0);
        row->setSpacing(4);
        row->addLayout(words, 1);
        row->addWidget(use_);
        row->addWidget(actions_);

        connect(this, &Entry::clicked, this, [&list, id] { list.requests_.edit(id); });
        connect(use_, &Button::clicked, this, [&list, id] { list.requests_.use(id); });
        showActions_ = [&list, id](const QPoint& place) { list.showActions(id, place); };
        connect(actions_, &Button::clicked, this, [this] { showActions_(belowActions()); });
    }

    const platform::Uuid& id() const { return id_; }
    /// Tab leads here from the last button of the row above.
    void followInTabOrder(const Entry& above) {
        setTabOrder(above.actions_, this);
        setTabOrder(this, use_);
        setTabOrder(use_, actions_);
    }

    void setRow(const Row& row, bool isFirst) {
        setAccessibleName(row.name);
        setToolTip(asToolTip(row.toolTip));
        name_->setText(row.name);
        use_->setEnabled(row.canUse);
        row_ = row;
        isFirst_ = isFirst;
        showDetail();
        update();
    }
    void say(const QString& text) { note_.say(text); }

  private:
    void showDetail() {
        const bool hasNote = !note_.text().isEmpty();
        const QString& text = hasNote ? note_.text() : row_.detail;
        setAccessibleDescription(text);
        detail_->setText(text);
        detail_->setColor(hasNote ? &ThemeColors::text1 : row_.detailColor);
    }

    void paintEvent(QPaintEvent*) override {
        const ThemeColors& colors = AppTheme::colors();
        QPainter painter(this);
        if (!isFirst_) paintLine(painter, {16, 0, width() - 32, 1});
        paintIcon(painter, sign_, {16, 18, 20, 20}, colors.text2);
        if (!underMouse()) return;
        QColor shade = colors.text1;
        shade.setAlphaF(0.04F);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(shade);
        painter.drawRoundedRect(rect().adjusted(1, 1, -1, -1), size::radius, size::radius);
    }
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return click();
        if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down) return event->ignore();
        QAbstractButton::keyPressEvent(event);
    }

    /// A button on it may repaint only its own part of the ground.
    bool event(QEvent* event) override {
        if (event->type() == QEvent::Enter || event->type() == QEvent::Leave) update();
        return QAbstractButton::event(event);
    }

    void contextMenuEvent(QContextMenuEvent* event) override {
        showActions_(event->reason() == QContextMenuEvent::Mouse ? event->globalPos() : belowActions());
    }
    QPoint belowActions() const { return actions_->mapToGlobal(QPoint(0, actions_->height())); }

    const platform::Uuid id_;
    Label* name_;
    Label* detail_;
    Button* use_;
    Button* actions_;
    std::function<void(const QPoint&)> showActions_;
    Icon sign_;
    Row row_{};
    PassingNote note_{*this, [this] { showDetail(); }};
    bool isFirst_ = true;
};

EntryList::EntryList(Look look, Requests requests)
    : look_(std::move(look)), requests_(std::move(requests)), column_(new QVBoxLayout) {
    auto* page = new QVBoxLayout(this);
    page->setContentsMargins(24, size::ringRoom, 24, 24);
    column_->setSpacing(0);
    page->addLayout(column_);
    page->addStretch();
}

void EntryList::setRows(const std::vector<Row>& rows) {
    std::set<platform::Uuid> ids;
    for (const Row& row : rows) ids.insert(row.id);
    passKeyboardOn(allEntries(), [&](const Entry* entry) { return ids.contains(entry->id()); });
    std::erase_if(entries_, [&](const auto& entry) {
        const bool isGone = !ids.contains(entry.first);
        if (isGone) {
            column_->removeWidget(entry.second);
            entry.second->hide();
            entry.second->deleteLater();
        }
        return isGone;
    });
    Entry* before = nullptr;
    for (int i = 0; const Row& row : rows) {
        Entry*& entry = entries_[row.id];
        if (!entry) entry = new Entry(row.id, *this);
        if (column_->indexOf(entry) != i) column_->insertWidget(i, entry);
        entry->show(); // the layout would do so later, and nobody could lead there yet
        entry->setRow(row, i == 0);
        if (before) entry->followInTabOrder(*before);
        before = entry;
        ++i;
    }
    update();
}

std::vector<EntryList::Entry*> EntryList::allEntries() const {
    std::vector<Entry*> all;
    for (int i = 0; i < column_->count(); ++i)
        all.push_back(static_cast<Entry*>(column_->itemAt(i)->widget()));
    return all;
}

void EntryList::focusRow(const platform::Uuid& id) {
    if (const auto entry = entries_.find(id); entry != entries_.end()) leadTo(*entry->second);
}

void EntryList::say(const platform::Uuid& id, const QString& text) {
    if (const auto entry = entries_.find(id); entry != entries_.end()) entry->second->say(text);
}

void EntryList::showActions(const platform::Uuid& id, const QPoint& place) {
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(tr("Изменить…"), this, [this, id] { requests_.edit(id); });
    menu->addAction(tr("Удалить…"), this, [this, id] { requests_.remove(id); });
    menu->popup(place);
}

void EntryList::keyPressEvent(QKeyEvent* event) {
    Entry* entry = entryByKey(allEntries(), event->key());
    entry ? leadTo(*entry) : event->ignore();
}

void EntryList::focusInEvent(QFocusEvent* event) {
    if (const QLayoutItem* first = column_->itemAt(0)) first->widget()->setFocus(event->reason());
}

void EntryList::paintEvent(QPaintEvent*) {
    if (entries_.empty()) return;
    const ThemeColors& colors = AppTheme::colors();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(colors.line);
    painter.setBrush(colors.panel);
    painter.drawRoundedRect(QRectF(column_->geometry()).adjusted(-0.5, -0.5, 0.5, 0.5), size::cardRadius,
                            size::cardRadius);
}

} // namespace tidewell
