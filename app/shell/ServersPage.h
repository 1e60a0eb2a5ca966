#pragma once

#include "app/shell/Button.h"
#include "app/shell/CardGrid.h"
#include "app/shell/Page.h"
#include "app/shell/Services.h"

#include <QCoroTask>
#include <set>

class QScrollArea;

namespace tidewell {

class EmptyPage;

/// All servers, and the ways to new ones.
class ServersPage final : public Page {
  public:
    explicit ServersPage(const Services& services);

    void addHost();
    QCoro::Task<> importHosts();

  protected:
    void showEvent(QShowEvent* event) override;

  private:
    void followConnections();
    void update();
    void dropAnsweredNotice();
    HostCard::Content content(const HostEntry& host) const;

    void edit(const HostEntry& host);
    void connectTo(const platform::Uuid& host);
    void upgrade(const platform::Uuid& host);
    void countAgainAfter(const std::shared_ptr<TerminalSession>& upgrade, const HostEntry& host);
    void showActions(const platform::Uuid& host, const QPoint& place);
    void probe(const HostEntry& host);
    void followProbe(const platform::Uuid& id);
    void remove(const HostEntry& host);
    void focusHost(const platform::Uuid& host);

    const Services services_;
    CardGrid* grid_;
    QScrollArea* scroll_;
    EmptyPage* empty_;
    Button* import_;
    Button* addHere_;
    std::set<platform::Uuid> probed_;                                  ///< by hand, without an answer yet
    std::vector<std::pair<platform::Uuid, SessionState>> connections_; ///< of all tabs, each with its host
    std::map<platform::Uuid, platform::Subscription> upgrades_;        ///< by their tab
    std::vector<platform::Subscription> subscriptions_;
};

} // namespace tidewell
