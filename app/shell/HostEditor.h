#pragma once

#include "app/shell/FormField.h"
#include "app/shell/Panel.h"
#include "app/vault/VaultStore.h"

namespace tidewell {

/// Everything about one server, new or known. Only what the person changes is saved.
class HostEditor final : public Panel {
  public:
    HostEditor(VaultStore& store, HostEntry host, std::function<void(const platform::Uuid&)> saved);

    QWidget* firstInput() const override { return label_; }
    void accept() override;

  private:
    void fill();
    void followLogin();
    bool checkFields();
    HostEntry edited() const;

    VaultStore& store_;
    const HostEntry opened_;
    const std::function<void(const platform::Uuid&)> saved_;
    QLineEdit* label_;
    QComboBox* group_;
    QLineEdit* address_;
    QLineEdit* port_;
    QLineEdit* user_;
    QComboBox* login_;
    QComboBox* key_;
    QLineEdit* password_;
    QComboBox* jump_;
    QComboBox* color_;
    QPlainTextEdit* notes_;
    FormField* addressField_;
    FormField* portField_;
    FormField* keyField_;
    FormField* passwordField_;
};

} // namespace tidewell
