#pragma once

#include "app/sessions/ClipboardBar.h"
#include "app/sessions/SuggestionBar.h"
#include "app/sessions/TerminalSessions.h"

#include <QWidget>
#include <vector>

namespace tidewell {

/// The terminals of all tabs, one upon the other; the one in front is seen. The others go on unseen.
///
/// Each lies in a group as large as the deck, by whose name screen readers tell the tabs.
class TerminalDeck final : public QWidget {
  public:
    explicit TerminalDeck(TerminalSessions& sessions, QWidget* parent = nullptr);
    /// The terminals belong to their sessions, which may live on.
    ~TerminalDeck() override;

    /// Gives the keyboard to the terminal in front, while the deck is seen.
    void focusTerminal();
    /// As the buttons of the question do it, which can't be reached by keys.
    void answerClipboard(bool isAllowed) { clipboardBar_->answer(isAllowed); }

  protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;

  private:
    void refresh();
    void takeIn(TerminalSession& session);
    void bringToFront(const std::shared_ptr<TerminalSession>& session);
    void showHints();
    void placeSuggestions();
    void placeClipboardBar();
    QRect terminalPlace() const;

    TerminalSessions& sessions_;
    std::vector<QWidget*> terminals_;
    std::optional<platform::Uuid> front_;
    SuggestionBar* suggestions_;
    ClipboardBar* clipboardBar_;
    platform::Subscription subscription_;
    platform::Subscription hints_; ///< of the tab in front
};

} // namespace tidewell
