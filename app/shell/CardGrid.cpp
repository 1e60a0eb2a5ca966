#include "app/shell/CardGrid.h"

#include "app/shell/ScrollArea.h"

#include <QKeyEvent>
#include <set>

namespace tidewell {

namespace {

constexpr int side = 24;
constexpr int gap = 12;
constexpr int headingHeight = 20;

} // namespace

HostCard* CardGrid::card(const platform::Uuid& host) const {
    const auto found = cards_.find(host);
    return found == cards_.end() ? nullptr : found->second;
}

void CardGrid::setGroups(std::vector<Group> groups) {
    std::set<platform::Uuid> hosts;
    for (const Group& group : groups)
        for (const auto& content : group.cards) hosts.insert(content.host);
    passKeyboardOn(allCards(), [&](const HostCard* card) { return hosts.contains(card->content().host); });
    std::erase_if(cards_, [&](const auto& entry) {
        const bool isGone = !hosts.contains(entry.first);
        if (isGone) {
            entry.second->hide();
            entry.second->deleteLater(); // it may be on the stack
        }
        return isGone;
    });

    while (sections_.size() > groups.size()) {
        delete sections_.back().name;
        delete sections_.back().count;
        sections_.pop_back();
    }
    while (sections_.size() < groups.size()) {
        auto* name = new Label({}, TextSize::body, Weight::bold, &ThemeColors::text2, this);
        auto* count = new Label({}, TextSize::body, &ThemeColors::text2, this);
        name->show();
        count->show();
        sections_.push_back({name, count, {}});
    }

    QWidget* before = nullptr;
    for (std::size_t i = 0; i < groups.size(); ++i) {
        Section& section = sections_[i];
        section.name->setText(groups[i].name);
        section.count->setText(QString::number(groups[i].cards.size()));
        section.cards.clear();
        for (auto& content : groups[i].cards) {
            HostCard*& card = cards_[content.host];
            if (card) {
                card->setContent(std::move(content));
            } else {
                card = new HostCard(std::move(content), requests_, this);
                card->show();
            }
            section.cards.push_back(card);
            before = card->followInTabOrder(before);
        }
    }
    place();
}

void CardGrid::place() {
    const int room = width() - 2 * side;
    const int columns = std::max(1, (room + gap) / (HostCard::minimumWidth + gap));
    int top = size::ringRoom;
    for (const Section& section : sections_) {
        const bool hasHeading = !section.name->text().isEmpty();
        section.name->setVisible(hasHeading);
        section.count->setVisible(hasHeading);
        if (hasHeading) {
            const int name = std::min(section.name->sizeHint().width(), room - 48);
            section.name->setGeometry(side, top, name, headingHeight);
            section.count->setGeometry(side + name + 8, top, 40, headingHeight);
            top += headingHeight + 8;
        }
        for (std::size_t i = 0; i < section.cards.size(); ++i) {
            const int column = static_cast<int>(i) % columns;
            const int row = static_cast<int>(i) / columns;
            // Rounded at both ends, so that all columns fill the page.
            const auto start = [&](int index) { return (index * (room + gap) + columns / 2) / columns; };
            const int left = start(column);
            const int right = start(column + 1) - gap;
            section.cards[i]->setGeometry(side + left, top + row * (HostCard::height + gap), right - left,
                                          HostCard::height);
        }
        const int rows = (static_cast<int>(section.cards.size()) + columns - 1) / columns;
        top += rows * (HostCard::height + gap) - gap + 16;
    }
    setMinimumHeight(top + 8);
}

void CardGrid::resizeEvent(QResizeEvent* event) {
    if (event->size().width() != event->oldSize().width()) place();
}

HostCard* CardGrid::firstCard() const {
    return sections_.empty() ? nullptr : sections_.front().cards.front();
}

std::vector<HostCard*> CardGrid::allCards() const {
    std::vector<HostCard*> all;
    for (const Section& section : sections_)
        all.insert(all.end(), section.cards.begin(), section.cards.end());
    return all;
}

void CardGrid::keyPressEvent(QKeyEvent* event) {
    HostCard* card = entryByKey(allCards(), event->key());
    card ? leadTo(*card) : event->ignore();
}

void CardGrid::focusInEvent(QFocusEvent* event) {
    if (HostCard* card = firstCard()) card->setFocus(event->reason());
}

} // namespace tidewell
