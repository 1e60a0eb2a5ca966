#include "app/shell/SnippetEditor.h"

#include "app/tools/EditedEntry.h"

#include <QFontDatabase>

namespace tidewell {

SnippetEditor::SnippetEditor(VaultStore& store, SnippetEntry snippet)
    : Panel(snippet.command.empty() ? tr("Новый сниппет") : tr("Сниппет")),
      store_(store),
      opened_(std::move(snippet)),
      name_(new QLineEdit(QString::fromStdString(opened_.name))),
      command_(makeTextInput(opened_.command, 120)),
      commandField_(new FormField(tr("Команда"), command_)) {
    QFont fixed = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    fixed.setPixelSize(static_cast<int>(TextSize::body));
    command_->setFont(fixed);
    content().addWidget(new FormField(tr("Название"), name_));
    content().addWidget(commandField_);
    addCancel();
    setMain(tr("Сохранить"));
    hasEdits = [this, shown = edited()] { return edited() != shown; };
}

SnippetEntry SnippetEditor::edited() const {
    SnippetEntry snippet = opened_;
    snippet.name = trimmedText(*name_);
    snippet.command = command_->toPlainText().toStdString();
    return snippet;
}

void SnippetEditor::accept() {
    const SnippetEntry snippet = edited();
    if (snippet.command.empty()) return commandField_->refuse(tr("Введите команду"));
    saveEdited(store_, opened_, snippet);
    close();
}

} // namespace tidewell
