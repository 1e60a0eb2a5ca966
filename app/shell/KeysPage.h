#pragma once

#include "app/shell/EntryList.h"
#include "app/shell/Page.h"
#include "app/shell/Services.h"

class QScrollArea;

namespace tidewell {

class EmptyPage;

/// The SSH keys of the vault.
class KeysPage final : public Page {
  public:
    explicit KeysPage(const Services& services);

    void addKey() { edit({}); }

  private:
    void update();
    void edit(const SSHKeyEntry& key);
    /// Does something with the key, if it is still there.
    void with(const platform::Uuid& id, const std::function<void(const SSHKeyEntry&)>& action) const;
    void remove(const SSHKeyEntry& key);

    const Services services_;
    EntryList* list_;
    QScrollArea* scroll_;
    EmptyPage* empty_;
    Button* addHere_;
    platform::Subscription subscription_;
};

} // namespace tidewell
