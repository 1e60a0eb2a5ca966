#pragma once

#include "app/sessions/KeyTools.h"
#include "app/shell/FormField.h"
#include "app/shell/Panel.h"
#include "app/vault/VaultStore.h"

#include <QCoroTask>

namespace tidewell {

/// One SSH key: pasted, or made here.
class KeyEditor final : public Panel {
  public:
    KeyEditor(VaultStore& store, KeyTools tools, SSHKeyEntry key,
              std::function<void(const platform::Uuid&)> saved);

    QWidget* firstInput() const override { return name_; }
    void accept() override { save(); }

  private:
    QCoro::Task<> generate();
    QCoro::Task<> save();
    SSHKeyEntry edited() const;

    VaultStore& store_;
    const KeyTools tools_;
    const SSHKeyEntry opened_;
    const std::function<void(const platform::Uuid&)> saved_;
    QLineEdit* name_;
    QPlainTextEdit* privateKey_;
    QLineEdit* passphrase_;
    QLineEdit* publicKey_;
    FormField* privateField_;
    FormField* passphraseField_;
    Button* generate_;
    Button* save_;
};

} // namespace tidewell
