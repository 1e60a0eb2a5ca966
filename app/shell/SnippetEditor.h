#pragma once

#include "app/shell/FormField.h"
#include "app/shell/Panel.h"
#include "app/vault/VaultStore.h"

namespace tidewell {

class SnippetEditor final : public Panel {
  public:
    SnippetEditor(VaultStore& store, SnippetEntry snippet);

    QWidget* firstInput() const override { return name_; }
    void accept() override;

  private:
    SnippetEntry edited() const;

    VaultStore& store_;
    const SnippetEntry opened_;
    QLineEdit* name_;
    QPlainTextEdit* command_;
    FormField* commandField_;
};

} // namespace tidewell
