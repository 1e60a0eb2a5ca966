#pragma once

#include "app/shell/Button.h"
#include "app/shell/Label.h"
#include "app/shell/ScreenReader.h"
#include "app/shell/Services.h"

#include <map>

class QScrollArea;
class QVBoxLayout;

namespace tidewell {

/// The way to every page and every open tab, and what the vault does by itself.
class Sidebar final : public QWidget {
  public:
    explicit Sidebar(const Services& services);

    std::function<void()> lockWanted;
    std::function<void()> settingsWanted;

  protected:
    void paintEvent(QPaintEvent* event) override;

  private:
    class PageEntry;
    class SessionEntry;

    void update();
    void updateSessions();
    void scrollToFront();
    void updateSync();

    const Services services_;
    std::map<UIState::Page, PageEntry*> pages_;
    std::map<platform::Uuid, SessionEntry*> entries_;
    QVBoxLayout* sessions_;
    QScrollArea* sessionArea_;
    std::optional<platform::Uuid> inView_; ///< the session that was in front when it was last scrolled to
    Label* syncText_;
    Voice voice_{*this};
    bool wasLost_ = false; ///< the account, as told last
    Button* sync_;
    std::vector<platform::Subscription> subscriptions_;
};

} // namespace tidewell
