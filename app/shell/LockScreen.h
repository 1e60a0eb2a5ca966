#pragma once

#include "app/shell/FormField.h"
#include "app/shell/FrontScreen.h"
#include "app/vault/VaultStore.h"

#include <QCoroTask>

namespace tidewell {

/// Hides everything until the master password is typed.
class LockScreen final : public FrontScreen {
  public:
    explicit LockScreen(VaultStore& store);

    /// Asked for a way out: to forget the vault on this machine. May take a moment before it does something.
    std::function<QCoro::Task<>()> resetWanted;

    void focusPassword();

  private:
    QCoro::Task<> open();
    QCoro::Task<> askForReset();
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

    VaultStore& store_;
    QWidget* head_;       ///< who one is dealing with
    int wholeHeight_ = 0; ///< what everything takes
    QLineEdit* password_;
    FormField* field_;
    Button* openButton_;
    Button* resetButton_;
};

} // namespace tidewell
