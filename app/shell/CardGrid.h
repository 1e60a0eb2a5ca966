#pragma once

#include "app/shell/HostCard.h"
#include "app/shell/Label.h"

#include <map>
#include <vector>

namespace tidewell {

/// The cards of all servers, gathered by group. Cards stay the same while their servers do, so that the
/// keyboard, the pointer and open menus keep what they have.
class CardGrid final : public QWidget {
  public:
    explicit CardGrid(HostCard::Requests requests) : requests_(std::move(requests)) {}

    struct Group {
        QString name;
        std::vector<HostCard::Content> cards;
    };
    void setGroups(std::vector<Group> groups);
    /// None when there is no such card.
    HostCard* card(const platform::Uuid& host) const;

  protected:
    void resizeEvent(QResizeEvent* event) override;
    /// Arrows, Home, End and the keys for pages lead from card to card.
    void keyPressEvent(QKeyEvent* event) override;
    /// Whoever comes to the page with the keyboard stands on its first card.
    void focusInEvent(QFocusEvent* event) override;

  private:
    struct Section {
        Label* name;
        Label* count;
        std::vector<HostCard*> cards;
    };

    void place();
    HostCard* firstCard() const;
    std::vector<HostCard*> allCards() const; ///< in their order

    const HostCard::Requests requests_;
    std::map<platform::Uuid, HostCard*> cards_;
    std::vector<Section> sections_;
};

} // namespace tidewell
