#pragma once

#include "app/shell/FormField.h"
#include "app/shell/FrontScreen.h"
#include "app/vault/VaultStore.h"

#include <QCoroTask>

namespace tidewell {

/// The first start: a new vault, or that of an account which is there already.
class SetupScreen final : public FrontScreen {
  public:
    explicit SetupScreen(VaultStore& store);

    void focusFirst();

  private:
    enum class Way { create, connect };

    void setWay(Way way);
    void showDamage();
    bool checkFields();
    QCoro::Task<> go();
    void showFailure(const VaultError& error);
    void keyPressEvent(QKeyEvent* event) override;

    VaultStore& store_;
    Way way_ = Way::create;
    Label* title_;
    Label* damage_;
    QLineEdit* password_;
    QLineEdit* again_;
    QLineEdit* email_;
    QLineEdit* address_;
    FormField* passwordField_;
    FormField* againField_;
    FormField* emailField_;
    FormField* addressField_;
    QWidget* note_;
    Button* main_;
    Button* other_;
};

} // namespace tidewell
