#include "app/shell/Sidebar.h"

#include "app/shell/ScrollArea.h"
#include "app/shell/Separator.h"
#include "app/shell/Tile.h"

#include <QDateTime>
#include <QKeyEvent>
#include <QPainter>
#include <QVBoxLayout>
#include <tuple>
#include <utility>

namespace tidewell {

namespace {

constexpr int textLeft = 44;
constexpr int rightMargin = 8;

/// A row that one presses, with a ground of its own when it is chosen.
class Entry : public QAbstractButton {
  public:
    Entry(const QString& name, int height) {
        setAccessibleName(name);
        setFocusPolicy(Qt::TabFocus); // a click leaves the keyboard where it is
        setFixedHeight(height);
        setCheckable(false);
        setProperty(ownRing, true); // the next entry is too near for one around it
    }

    void setChosen(bool isChosen, const QString& detail = {}) {
        const QString chosen = isChosen ? QObject::tr("выбрано") : QString();
        const QString both = chosen.isEmpty() || detail.isEmpty() ? QString() : QStringLiteral(", ");
        setAccessibleDescription(chosen + both + detail);
        if (isChosen == isChosen_) return;
        isChosen_ = isChosen;
        update();
    }

  protected:
    bool isChosen() const { return isChosen_; }

    void paintGround(QPainter& painter, const QColor& chosen) const {
        QColor ground = chosen;
        if (!isChosen_) {
            ground = AppTheme::colors().text1;
            ground.setAlphaF(underMouse() ? 0.06F : 0);
        }
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(ground);
        painter.drawRoundedRect(rect(), size::radius, size::radius);
        if (hasFocus()) {
            painter.setPen(QPen(AppTheme::colors().accent, 2));
            painter.setBrush(Qt::NoBrush);
            painter.drawRoundedRect(rect().adjusted(1, 1, -1, -1), size::radius - 1, size::radius - 1);
        }
        painter.restore();
    }

    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return click();
        QAbstractButton::keyPressEvent(event);
    }
    bool event(QEvent* event) override {
        if (event->type() == QEvent::Enter || event->type() == QEvent::Leave) update();
        return QAbstractButton::event(event);
    }

  private:
    bool isChosen_ = false;
};

/// The words of a session below its name: the state unless it is connected, and what runs there.
struct Detail {
    QString state{};
    QString title{};
};

Detail detailOf(const TerminalSession& session) {
    const QString state = QString::fromUtf8(session.state().name());
    const QString title =
        session.title() == session.name() ? QString() : QString::fromStdString(session.title());
    if (title.isEmpty()) return {.state = state};
    if (session.state().kind == SessionState::Kind::connected) return {.title = title};
    return {state + QStringLiteral(" · "), title};
}

QString syncWords(const SyncState& state) {
    using enum SyncState::Kind;
    switch (state.kind) {
    case ok: {
        const auto time = QDateTime::fromMSecsSinceEpoch(state.time.time_since_epoch().count());
        return QObject::tr("Синхронизировано в %1").arg(time.toString(QStringLiteral("HH:mm")));
    }
    case failed: return QString::fromStdString(state.text);
    case off: return QObject::tr("Синхронизация выключена");
    case idle: return QObject::tr("Ещё не синхронизировано");
    case syncing: return QObject::tr("Синхронизируется…");
    case needsAccount: return QObject::tr("Нет аккаунта");
    }
    return {};
}

} // namespace

class Sidebar::PageEntry final : public Entry {
  public:
    PageEntry(const QString& name, Icon icon, int height) : Entry(name, height), icon_(icon) {}

  private:
    void paintEvent(QPaintEvent*) override {
        const ThemeColors& colors = AppTheme::colors();
        QPainter painter(this);
        paintGround(painter, colors.water);
        paintIcon(painter, icon_, QRectF(12, (height() - size::icon) / 2, size::icon, size::icon),
                  isChosen() ? colors.accent : colors.text2);
        painter.setFont(AppTheme::font(TextSize::body, isChosen() ? Weight::bold : Weight::regular));
        painter.setPen(isChosen() ? colors.text1 : colors.text2);
        painter.drawText(rect().adjusted(textLeft, 0, 0, 0), Qt::AlignVCenter, accessibleName());
    }

    Icon icon_;
};

class Sidebar::SessionEntry final : public Entry {
  public:
    SessionEntry(const TerminalSession& session, TerminalSessions& sessions)
        : Entry(QString::fromStdString(session.name()), 44),
          close_(new Button(Icon::close, tr("Закрыть вкладку"), this)) {
        const platform::Uuid id = session.id();
        connect(close_, &Button::clicked, this, [&sessions, id] { sessions.closeForUser(id); });
        close_->setFocusPolicy(Qt::NoFocus);
        close_->hide();
    }

    void present(const TerminalSession& session, bool isInFront) {
        using Kind = SessionState::Kind;
        const Kind kind = session.state().kind;
        dot_ = kind == Kind::connected    ? &ThemeColors::success
               : kind == Kind::connecting ? &ThemeColors::waiting
                                          : &ThemeColors::text3;
        detail_ = detailOf(session);
        setAccessibleName(QString::fromStdString(session.name()));
        const QString detail = detail_.state + detail_.title;
        setToolTip(asToolTip(accessibleName() + QLatin1Char('\n') + detail));
        setChosen(isInFront, detail);
        close_->setVisible(isInFront || underMouse());
        update();
    }

  private:
    void paintEvent(QPaintEvent*) override {
        const ThemeColors& colors = AppTheme::colors();
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        paintGround(painter, colors.panel);
        painter.setPen(Qt::NoPen);
        painter.setBrush(colors.*dot_);
        painter.drawEllipse(18, 9, 8, 8);

        const int room = width() - textLeft - (close_->isVisible() ? 36 : 8);
        const auto write = [&](int top, int height, const QString& whole, const QString& cut) {
            const QFontMetrics metrics = painter.fontMetrics();
            const int rest = room - metrics.horizontalAdvance(whole);
            painter.drawText(QRect(textLeft, top, room, height), Qt::AlignVCenter | Qt::TextSingleLine,
                             whole + metrics.elidedText(cut, Qt::ElideMiddle, rest));
        };
        painter.setPen(colors.text1);
        painter.setFont(AppTheme::font(TextSize::body));
        write(3, 20, {}, accessibleName());
        painter.setPen(colors.text2);
        painter.setFont(AppTheme::font(TextSize::small));
        write(22, 16, detail_.state, detail_.title);
    }
    void resizeEvent(QResizeEvent*) override { close_->setGeometry(width() - 30, 8, 24, 28); }
    void enterEvent(QEnterEvent*) override { close_->show(); }
    void leaveEvent(QEvent*) override { close_->setVisible(isChosen()); }

    Button* close_;
    Detail detail_{};
    Label::Color dot_ = &ThemeColors::text3;
};

Sidebar::Sidebar(const Services& services)
    : services_(services),
      sessions_(new QVBoxLayout),
      sessionArea_(new QScrollArea),
      syncText_(new Label({}, TextSize::small, &ThemeColors::text2)),
      sync_(new Button(Icon::sync, tr("Синхронизировать"))) {
    setFixedWidth(size::sidebar);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(8, 12, 1, 8);
    column->setSpacing(0);
    auto* top = new QVBoxLayout;
    top->setContentsMargins(0, 0, rightMargin, 0);
    top->setSpacing(2);
    column->addLayout(top);

    using enum UIState::Page;
    const std::tuple<UIState::Page, QString, Icon> pages[] = {
        {servers, tr("Серверы"), Icon::server},
        {keys, tr("Ключи"), Icon::key},
        {snippets, tr("Сниппеты"), Icon::snippet},
        {terminal, tr("Терминал"), Icon::terminal},
    };
    for (const auto& [page, name, icon] : pages) {
        auto* entry = new PageEntry(name, icon, 36);
        connect(entry, &Entry::clicked, this, [this, page] { services_.ui.setPage(page); });
        pages_[page] = entry;
        top->addWidget(entry);
    }
    top->addSpacing(6);
    top->addWidget(new Separator);
    top->addSpacing(8);

    auto* list = new QWidget;
    list->setLayout(sessions_);
    sessions_->setContentsMargins(0, 0, rightMargin, 0); // where the scroll bar is clear of the crosses
    sessions_->setSpacing(0);
    sessions_->addStretch();
    makePlain(*sessionArea_, list);
    sessionArea_->setMinimumHeight(1); // in a low window the sessions yield, not the pages
    column->addWidget(sessionArea_, 1);

    auto* bottom = new QVBoxLayout;
    bottom->setContentsMargins(0, 2, rightMargin, 0);
    bottom->setSpacing(0);
    bottom->addWidget(new Separator);
    bottom->addSpacing(6);
    column->addLayout(bottom);
    auto* syncLine = new QHBoxLayout;
    syncLine->setContentsMargins(12, 0, 0, 0);
    syncLine->addWidget(syncText_, 1);
    syncLine->addWidget(sync_);
    sync_->setFixedSize(32, 32);
    bottom->addLayout(syncLine);
    connect(sync_, &Button::clicked, this, [this] { services_.store.syncNow(); });

    auto* lock = new PageEntry(tr("Заблокировать"), Icon::lock, 32);
    auto* settings = new PageEntry(tr("Настройки"), Icon::settings, 32);
    bottom->addWidget(lock);
    bottom->addWidget(settings);
    connect(lock, &Entry::clicked, this, [this] { lockWanted(); });
    connect(settings, &Entry::clicked, this, [this] { settingsWanted(); });

    const auto refresh = [this] { update(); };
    subscriptions_ = {services.ui.changed.subscribe(refresh), services.store.changed.subscribe(refresh),
                      services.sessions.changed.subscribe(refresh)};
    update();
}

void Sidebar::update() {
    for (const auto& [page, entry] : pages_) entry->setChosen(page == services_.ui.page());
    updateSessions();
    updateSync();
}

void Sidebar::updateSessions() {
    const auto& open = services_.sessions.sessions();
    std::erase_if(entries_, [&](const auto& entry) {
        const bool isOpen =
            std::ranges::any_of(open, [&](const auto& one) { return one->id() == entry.first; });
        if (!isOpen) {
            entry.second->hide();
            entry.second->deleteLater();
        }
        return !isOpen;
    });
    const bool isTerminal = services_.ui.page() == UIState::Page::terminal;
    QWidget* above = pages_.at(UIState::Page::terminal);
    for (const auto& session : open) {
        SessionEntry*& entry = entries_[session->id()];
        if (!entry) {
            entry = new SessionEntry(*session, services_.sessions);
            sessions_->insertWidget(sessions_->count() - 1, entry);
            entry->show();
            setTabOrder(above, entry);
            connect(entry, &Entry::clicked, this, [this, id = session->id()] {
                services_.sessions.select(id);
                services_.ui.setPage(UIState::Page::terminal);
            });
        }
        entry->present(*session, isTerminal && services_.sessions.selected() == session->id());
        above = entry;
    }
    scrollToFront();
}

/// Only when another session comes to the front: otherwise the user's own scrolling would be undone.
void Sidebar::scrollToFront() {
    if (inView_ == services_.sessions.selected()) return;
    inView_ = services_.sessions.selected();
    if (!inView_) return;
    scrollTo(*sessionArea_, *entries_.at(*inView_));
}

void Sidebar::updateSync() {
    using Kind = SyncState::Kind;
    const SyncState& state = services_.store.syncState();
    const bool isLost = state.isOn() && services_.store.isAccountLost();
    const bool isNews = std::exchange(wasLost_, isLost) != isLost;
    syncText_->setContentsMargins(0, 0, 0, isLost ? 6 : 0);
    syncText_->setWordWrap(isLost); // it stays until the person does something
    syncText_->setText(isLost ? tr("Сервер не знает этот аккаунт. Подключите его снова в настройках.")
                              : syncWords(state));
    if (isNews) voice_.say(isLost ? syncText_->text() : QString());
    syncText_->setColor(isLost || state.kind == Kind::failed ? &ThemeColors::danger : &ThemeColors::text2);
    sync_->setEnabled(state.canStart());
}

void Sidebar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), AppTheme::colors().side);
    paintLine(painter, {width() - 1, 0, 1, height()});
}

} // namespace tidewell
