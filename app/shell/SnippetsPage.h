#pragma once

#include "app/shell/EntryList.h"
#include "app/shell/Page.h"
#include "app/shell/Services.h"

class QScrollArea;

namespace tidewell {

class EmptyPage;

/// Commands that are worth keeping.
class SnippetsPage final : public Page {
  public:
    explicit SnippetsPage(const Services& services);

    void addSnippet() { services_.ui.setEditingSnippet(SnippetEntry()); }
    void focusRow(const platform::Uuid& snippet) { list_->focusRow(snippet); }

  private:
    void update();
    void with(const platform::Uuid& id, const std::function<void(const SnippetEntry&)>& action) const;
    void insert(const SnippetEntry& snippet) const;
    void remove(const SnippetEntry& snippet) const;

    const Services services_;
    EntryList* list_;
    QScrollArea* scroll_;
    EmptyPage* empty_;
    Button* addHere_;
    std::vector<platform::Subscription> subscriptions_;
};

} // namespace tidewell
