#pragma once

#include "app/sessions/PageCommand.h"
#include "app/sessions/TerminalSessions.h"
#include "app/shell/UIState.h"
#include "app/vault/VaultStore.h"
#include "engine/interaction/EditCommand.h"

#include <QWidget>

#include <memory>

class QAction;

namespace tidewell {

/// The open SSH tabs: their chips, the terminal of the one in front, and what the page can do with it.
class TerminalPage final : public QWidget {
  public:
    TerminalPage(VaultStore& store, TerminalSessions& sessions, UIState& ui, QWidget* parent = nullptr);
    ~TerminalPage() override;

    /// For the window: the name of the tab in front.
    QString title() const;

    /// One for each command, with its key, enabled while it can do something. They work while the page is
    /// seen, and a menu may show them, too.
    QAction* action(PageCommand command) const;
    /// The same for the text of the terminal in front. Their menu says when it opens and closes: only in
    /// between do they tell whether they could do anything.
    QAction* action(cobaltine::EditCommand command) const;
    void editMenuOpens() const;
    void editMenuCloses() const;

    /// Gives the keyboard to the terminal in front.
    void focusTerminal();

  protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void changeEvent(QEvent* event) override;

  private:
    struct Parts;
    const std::unique_ptr<Parts> parts_;
};

} // namespace tidewell
