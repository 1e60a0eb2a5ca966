#include "app/shell/KeyEditor.h"

#include "app/tools/EditedEntry.h"

#include <QCoroFuture>
#include <QFontDatabase>
#include <QGridLayout>
#include <QPointer>
#include <QRegularExpression>
#include <QtConcurrentRun>

namespace tidewell {

namespace {

/// The key without the blanks that come along when it is copied from a page or a letter: ssh reads none that
/// has them. Empty lines inside belong to it.
QString withoutBlankEdges(QString key) {
    static const QRegularExpression blanks(QStringLiteral(R"(\A\s+|^[ \t]+|[ \t]+$)"),
                                           QRegularExpression::MultilineOption);
    return key.remove(blanks);
}

} // namespace

KeyEditor::KeyEditor(VaultStore& store, KeyTools tools, SSHKeyEntry key,
                     std::function<void(const platform::Uuid&)> saved)
    : Panel(key.name.empty() ? tr("Новый ключ") : QString::fromStdString(key.name)),
      store_(store),
      tools_(std::move(tools)),
      opened_(std::move(key)),
      saved_(std::move(saved)),
      name_(new QLineEdit(QString::fromStdString(opened_.name))),
      privateKey_(makeTextInput(opened_.privateKey, 160)),
      passphrase_(makePasswordInput()),
      publicKey_(new QLineEdit(QString::fromStdString(opened_.publicKey))),
      privateField_(new FormField(tr("Закрытый ключ"), privateKey_)),
      passphraseField_(new FormField(tr("Пароль ключа"), passphrase_)),
      generate_(new Button(Button::Kind::plain, tr("Создать ed25519"), Icon::key)) {
    passphrase_->setText(QString::fromStdString(opened_.passphrase));
    QFont fixed = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    fixed.setPixelSize(static_cast<int>(TextSize::small));
    privateKey_->setFont(fixed);
    publicKey_->setCursorPosition(0);

    auto* grid = new QGridLayout;
    grid->setHorizontalSpacing(16);
    grid->setVerticalSpacing(0);
    for (int column = 0; column < 3; ++column) grid->setColumnStretch(column, 1);
    grid->addWidget(new FormField(tr("Название"), name_), 0, 0, 1, 2);
    auto* generatePlace = new QVBoxLayout;
    generatePlace->setContentsMargins(0, 20, 0, 0); // beside the field, not its name
    generatePlace->addWidget(generate_, 0, Qt::AlignTop | Qt::AlignRight);
    grid->addLayout(generatePlace, 0, 2);
    grid->addWidget(privateField_, 1, 0, 1, 3);
    grid->addWidget(passphraseField_, 2, 0);
    grid->addWidget(new FormField(tr("Открытый ключ"), publicKey_), 2, 1, 1, 2);
    content().addLayout(grid);

    addCancel();
    save_ = &setMain(tr("Сохранить"));
    const auto follow = [this] { generate_->setEnabled(privateKey_->document()->isEmpty()); };
    connect(privateKey_, &QPlainTextEdit::textChanged, this, follow);
    connect(generate_, &Button::clicked, this, [this] { generate(); });
    follow();
    hasEdits = [this, shown = edited()] { return edited() != shown; };
}

QCoro::Task<> KeyEditor::generate() {
    const QPointer<KeyEditor> self(this);
    generate_->setBusy(tr("Создаётся…"));
    const auto pair = co_await QtConcurrent::run(
        [name = name_->text().trimmed().toStdString()] { return KeyTools::generateEd25519Key(name); });
    if (!self) co_return;
    generate_->setBusy({});
    if (!pair) co_return privateField_->setError(tr("Не удалось создать ключ"));
    if (!privateKey_->document()->isEmpty()) co_return; // a key was pasted meanwhile
    privateKey_->setPlainText(QString::fromStdString(pair->privateKey));
    publicKey_->setText(QString::fromStdString(pair->publicKey));
    publicKey_->setCursorPosition(0);
    passphrase_->clear();
    (name_->text().isEmpty() ? static_cast<QWidget*>(name_) : save_)->setFocus(Qt::OtherFocusReason);
}

SSHKeyEntry KeyEditor::edited() const {
    SSHKeyEntry key = opened_;
    key.name = trimmedText(*name_);
    key.privateKey = withoutBlankEdges(privateKey_->toPlainText()).toStdString();
    key.passphrase = passphrase_->text().toStdString();
    key.publicKey = trimmedText(*publicKey_);
    return key;
}

/// The public key comes from the private one. A locked key without its passphrase is kept as it is.
QCoro::Task<> KeyEditor::save() {
    const SSHKeyEntry typed = edited();
    SSHKeyEntry key = typed;
    const bool isPrivate = key.privateKey.contains("PRIVATE ");
    if (key.privateKey.empty() && key.publicKey.empty())
        co_return privateField_->refuse(tr("Вставьте ключ или создайте новый"));
    if (!isPrivate && !key.privateKey.empty() && key.privateKey != opened_.privateKey)
        co_return privateField_->refuse(
            tr("Это не закрытый ключ: тот начинается со строки «-----BEGIN … PRIVATE KEY-----»"));
    if (isPrivate) {
        const QPointer<KeyEditor> self(this);
        save_->setBusy(tr("Проверяется…"));
        const auto publicKey = co_await QtConcurrent::run(
            [tools = tools_, key] { return tools.derivePublicKey(key.privateKey, key.passphrase); });
        if (!self) co_return;
        save_->setBusy({});
        // A vault that was locked meanwhile takes nothing. The editor comes back with it.
        if (store_.phase() != VaultStore::Phase::unlocked || edited() != typed) co_return;
        const bool isLocked = KeyTools::isEncrypted(key.privateKey);
        const bool isReplaced = key.privateKey != opened_.privateKey && key.publicKey == opened_.publicKey;
        if (publicKey)
            key.publicKey = *publicKey;
        else if (!isLocked)
            co_return privateField_->refuse(tr("Ключ не читается"));
        else if (!key.passphrase.empty())
            co_return passphraseField_->refuse(tr("Пароль не подходит"));
        else if (isReplaced)
            key.publicKey.clear(); // it belongs to the key before
    }
    saveEdited(store_, opened_, key);
    const auto saved = saved_;
    close();
    saved(key.id);
}

} // namespace tidewell
