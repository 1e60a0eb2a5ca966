#pragma once

#include "app/shell/Label.h"
#include "app/shell/UIState.h"
#include "app/vault/VaultStore.h"

#include <QWidget>

namespace tidewell {

/// A line between a page's header and its content: that the vault could not be saved, or what was just done.
/// It isn't there while there is nothing to say.
class NoticeBar final : public QWidget {
  public:
    /// Without the window's state it tells of the vault alone.
    explicit NoticeBar(VaultStore& store, UIState* ui = nullptr);

  protected:
    void paintEvent(QPaintEvent* event) override;

  private:
    void update();
    UIState::Notice notice() const;

    VaultStore& store_;
    UIState* ui_;
    Label* text_;
    std::vector<platform::Subscription> subscriptions_;
};

} // namespace tidewell
