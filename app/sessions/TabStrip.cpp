#include "app/sessions/TabStrip.h"

#include "app/sessions/TabChip.h"
#include "app/shell/ScrollArea.h"
#include "platform/qt/FingerMove.h"

#include <QHBoxLayout>
#include <QScrollBar>
#include <algorithm>
#include <cstdlib>

namespace tidewell {

namespace {

constexpr int stripHeight = 40;

} // namespace

TabStrip::TabStrip(TerminalSessions& sessions, QWidget* parent)
    : QScrollArea(parent),
      sessions_(sessions),
      subscription_(sessions.changed.subscribe([this] { refresh(); })) {
    setFocusPolicy(Qt::NoFocus);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFixedHeight(stripHeight);
    setWidgetResizable(true);

    auto* row = new QWidget;
    auto* layout = new QHBoxLayout(row);
    layout->setContentsMargins(8, 6, 8, 6);
    layout->setSpacing(4);
    layout->addStretch();
    setWidget(row);
    for (QWidget* ground : {viewport(), row}) ground->setAutoFillBackground(false);
    refresh();
}

void TabStrip::refresh() {
    auto* layout = static_cast<QHBoxLayout*>(widget()->layout());
    std::erase_if(chips_, [&](TabChip* chip) {
        const bool isGone = std::ranges::none_of(
            sessions_.sessions(), [&](const auto& session) { return session->id() == chip->id; });
        if (isGone) {
            chip->hide();
            chip->deleteLater(); // its cross may have asked for this
        }
        return isGone;
    });
    for (std::size_t i = 0; i < sessions_.sessions().size(); ++i) {
        const TerminalSession& session = *sessions_.sessions()[i];
        if (i == chips_.size()) {
            auto* chip = new TabChip(session.id(), QString::fromStdString(session.name()), widget());
            connect(chip, &QAbstractButton::clicked, this, [this, id = chip->id] { sessions_.select(id); });
            connect(&chip->cross(), &QAbstractButton::clicked, this,
                    [this, id = chip->id] { sessions_.closeForUser(id); });
            layout->insertWidget(static_cast<int>(i), chip);
            chip->show();
            chips_.push_back(chip);
        }
        chips_[i]->setName(QString::fromStdString(session.name())); // its host may have been edited
        chips_[i]->showTab(session.state(), session.id() == sessions_.selected());
    }
    showSelected();
}

void TabStrip::showSelected() {
    const auto chip = std::ranges::find(chips_, sessions_.selected(), &TabChip::id);
    if (chip != chips_.end()) scrollTo(*this, **chip, 8);
}

void TabStrip::resizeEvent(QResizeEvent* event) {
    QScrollArea::resizeEvent(event);
    showSelected();
}

/// Chips that came while nobody saw the page get their places only now.
void TabStrip::showEvent(QShowEvent* event) {
    QScrollArea::showEvent(event);
    showSelected();
}

void TabStrip::wheelEvent(QWheelEvent* event) {
    const QPoint fingers = platform::fingerMove(*event);
    const QPoint move = fingers.isNull() ? event->angleDelta() / 2 : fingers;
    const int way = std::abs(move.x()) > std::abs(move.y()) ? move.x() : move.y();
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() - way);
    event->accept();
}

} // namespace tidewell
