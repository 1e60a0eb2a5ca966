#include "app/sessions/TerminalDeck.h"

#include "app/sessions/SSHTerminalView.h"
#include "app/sessions/TerminalColors.h"
#include "app/shell/ScreenReader.h"

#include <QPainter>
#include <algorithm>

namespace tidewell {

namespace {

/// What is said to whoever comes to the tab.
QString nameOf(const TerminalSession& session) {
    const std::string_view state = session.state().name();
    return QString::fromStdString(session.name()) + QStringLiteral(", ") +
           QString::fromUtf8(state.data(), static_cast<qsizetype>(state.size()));
}

} // namespace

TerminalDeck::TerminalDeck(TerminalSessions& sessions, QWidget* parent)
    : QWidget(parent),
      sessions_(sessions),
      suggestions_(new SuggestionBar(this)),
      clipboardBar_(new ClipboardBar(this)),
      subscription_(sessions.changed.subscribe([this] { refresh(); })) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    clipboardBar_->answered = [this](bool isAllowed) {
        if (const auto session = sessions_.current()) session->answerClipboard(isAllowed);
    };
    refresh();
}

TerminalDeck::~TerminalDeck() {
    for (const auto& session : sessions_.sessions()) session->view().onFindBarChanged = nullptr;
    for (QWidget* terminal : terminals_) terminal->setParent(nullptr);
}

void TerminalDeck::refresh() {
    const auto& sessions = sessions_.sessions();
    std::erase_if(terminals_, [&](QWidget* terminal) {
        const bool isGone =
            std::ranges::none_of(sessions, [&](const auto& session) { return &session->view() == terminal; });
        if (isGone) {
            QWidget* group = terminal->parentWidget();
            QWidget* focus = window()->focusWidget();
            if (group->isAncestorOf(focus)) focus->clearFocus(); // or it would wander through the sidebar
            terminal->setParent(nullptr);
            group->hide();
            group->deleteLater(); // a key in the terminal may have asked for this
        }
        return isGone;
    });
    for (const auto& session : sessions) {
        if (std::ranges::find(terminals_, &session->view()) == terminals_.end()) takeIn(*session);
        QWidget& group = *session->view().parentWidget();
        if (const QString name = nameOf(*session); name != group.accessibleName())
            group.setAccessibleName(name);
    }
    const auto front = sessions_.current();
    if (front_ != sessions_.selected()) {
        clipboardBar_->hide(); // what the next tab asks must be seen anew
        bringToFront(front);
    }
    if (front) clipboardBar_->setServer(QString::fromStdString(front->name()));
    clipboardBar_->setVisible(front && front->asksForClipboard());
    placeClipboardBar();
    update();
}

void TerminalDeck::takeIn(TerminalSession& session) {
    auto* group = new QWidget(this);
    setRole(*group, QAccessible::Grouping);
    group->hide();
    group->setGeometry(rect());
    SSHTerminalView& terminal = session.view();
    terminal.setParent(group);
    terminal.setGeometry(terminalPlace());
    terminal.show();
    terminal.onFindBarChanged = [this] { placeClipboardBar(); };
    terminals_.push_back(&terminal);
}

void TerminalDeck::bringToFront(const std::shared_ptr<TerminalSession>& session) {
    front_ = sessions_.selected();
    hints_ = session ? session->hintsChanged.subscribe([this] { showHints(); }) : nullptr;
    suggestions_->hide(); // or those of the tab before would fade over this one
    showHints();
    if (session) session->view().parentWidget()->show();
    focusTerminal(); // before the old one is hidden, or the focus would wander through the window
    for (QWidget* terminal : terminals_)
        terminal->parentWidget()->setVisible(session && terminal == &session->view());
    suggestions_->raise();
    clipboardBar_->raise();
}

void TerminalDeck::focusTerminal() {
    const auto session = sessions_.current();
    if (session && isVisible()) session->view().setFocus();
}

void TerminalDeck::showHints() {
    const auto front = sessions_.current();
    suggestions_->showHints(front ? front->hints() : CommandHints{});
    placeSuggestions();
}

void TerminalDeck::placeSuggestions() {
    const auto front = sessions_.current();
    if (!front || suggestions_->isHidden()) return;
    const SSHTerminalView& view = front->view();
    suggestions_->place(view.linePlace().translated(view.pos()));
}

/// Below the bar in which the user may be looking for something.
void TerminalDeck::placeClipboardBar() {
    const auto front = sessions_.current();
    const QWidget* findBar = front ? front->view().findBar() : nullptr;
    const int top = findBar ? findBar->mapTo(this, QPoint(0, findBar->height() + 8)).y() : 0;
    clipboardBar_->setGeometry(0, top, width(), clipboardBar_->heightForWidth(width()));
}

QRect TerminalDeck::terminalPlace() const {
    return rect().adjusted(6, 4, -2, -2);
}

void TerminalDeck::paintEvent(QPaintEvent*) {
    QPainter(this).fillRect(rect(), TerminalColors::present().background);
}

void TerminalDeck::resizeEvent(QResizeEvent*) {
    for (QWidget* terminal : terminals_) {
        terminal->parentWidget()->setGeometry(rect());
        terminal->setGeometry(terminalPlace());
    }
    placeSuggestions();
    placeClipboardBar();
}

void TerminalDeck::showEvent(QShowEvent*) {
    focusTerminal();
}

} // namespace tidewell
