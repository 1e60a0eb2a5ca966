#include "app/shell/SetupScreen.h"

#include "app/shell/ScrollArea.h"
#include "app/shell/Separator.h"
#include "app/vault/VaultSettings.h"

#include <QKeyEvent>
#include <QPointer>

namespace tidewell {

namespace {

QString warning() {
    return QObject::tr("Забытый пароль не восстановить: хранилище не откроет никто.");
}

/// What stands before the fields: who one is dealing with.
QHBoxLayout* makeHead(Label* title, const QString& text) {
    auto* words = new QVBoxLayout;
    words->setSpacing(0);
    words->addStretch();
    words->addWidget(title);
    words->addWidget(new Label(text, TextSize::body, &ThemeColors::text2));
    words->addStretch();
    auto* head = new QHBoxLayout;
    head->setSpacing(16);
    head->addWidget(new AppIcon(56));
    head->addLayout(words, 1);
    return head;
}

} // namespace

SetupScreen::SetupScreen(VaultStore& store)
    : FrontScreen({.panelWidth = 480,
                   .padding = 32,
                   .spaceInside = 28,
                   .farSea = 0.69,
                   .nearSea = 0.75,
                   .spaceAbove = 2,
                   .spaceBelow = 3}),
      store_(store),
      title_(new Label({}, TextSize::title, Weight::bold, &ThemeColors::text1)),
      damage_(new Label({}, TextSize::small, &ThemeColors::danger)),
      password_(makePasswordInput()),
      again_(makePasswordInput()),
      email_(new QLineEdit),
      address_(new QLineEdit),
      passwordField_(new FormField(tr("Мастер-пароль"), password_)),
      againField_(new FormField(tr("Мастер-пароль ещё раз"), again_)),
      emailField_(new FormField(tr("E-mail"), email_)),
      addressField_(new FormField(tr("Адрес сервера синхронизации"), address_)),
      note_(new QWidget),
      main_(new Button(Button::Kind::main, {})),
      other_(new Button(Button::Kind::link, {})) {

    auto* note = new QVBoxLayout(note_);
    note->setContentsMargins(0, 0, 0, 10);
    note->setSpacing(0);
    note->addWidget(new Label(warning(), TextSize::small, &ThemeColors::text2));
    note->addSpacing(12);
    note->addWidget(new Separator);
    note->addSpacing(14);
    note->addWidget(
        new Label(tr("Синхронизация (необязательно)"), TextSize::body, Weight::bold, &ThemeColors::text1));

    damage_->setWordWrap(true);
    damage_->setContentsMargins(0, 0, 0, 12);
    fields().addLayout(makeHead(title_, tr("Серверы, ключи и сниппеты под одним паролем")));
    fields().addSpacing(20);
    fields().addWidget(damage_);
    fields().addWidget(passwordField_);
    fields().addWidget(againField_);
    fields().addWidget(note_);
    fields().addWidget(emailField_);
    fields().addWidget(addressField_);

    main_->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    main_->setFixedHeight(40);
    buttons().addSpacing(33);
    buttons().addWidget(main_);
    buttons().addSpacing(12);
    other_->setFixedHeight(28);
    buttons().addWidget(other_, 0, Qt::AlignHCenter);
    connect(main_, &Button::clicked, this, [this] { go(); });
    connect(other_, &Button::clicked, this,
            [this] { setWay(way_ == Way::create ? Way::connect : Way::create); });
    setWay(Way::create);
}

void SetupScreen::setWay(Way way) {
    way_ = way;
    const bool isNew = way == Way::create;
    title_->setText(isNew ? tr("Новое хранилище") : tr("Существующее хранилище"));
    main_->setText(isNew ? tr("Создать хранилище") : tr("Подключить"));
    other_->setText(isNew ? tr("Подключить существующее") : tr("Создать новое хранилище"));
    // Only an account needs an address. The settings know it where there was one before.
    const std::string known = store_.settings()[setting::serverURL];
    if (isNew && email_->text().isEmpty()) address_->clear();
    if (!isNew && address_->text().isEmpty() && known != setting::serverURL.fallback)
        address_->setText(QString::fromStdString(known));
    againField_->setVisible(isNew);
    note_->setVisible(isNew);

    // Whoever connects begins with the e-mail.
    fields().removeWidget(emailField_);
    fields().insertWidget(isNew ? fields().indexOf(addressField_) : fields().indexOf(passwordField_),
                          emailField_);
    using Order = std::initializer_list<QWidget*>;
    QWidget* before = nullptr;
    for (QWidget* next : isNew ? Order{password_, again_, email_, address_, main_, other_}
                               : Order{email_, password_, address_, main_, other_, again_}) {
        if (before) QWidget::setTabOrder(before, next);
        before = next;
    }
    for (FormField* field : {passwordField_, againField_, emailField_, addressField_}) field->setError({});
    passwordField_->setHint(isNew ? warning() : QString());
    if (isVisible()) focusFirst();
}

void SetupScreen::focusFirst() {
    showDamage();
    leadTo(way_ == Way::create ? *password_ : *email_);
}

void SetupScreen::showDamage() {
    const auto& error = store_.lastError();
    damage_->setVisible(error.has_value());
    if (error) damage_->setText(QString::fromStdString(*error));
}

/// Names the first mistake.
bool SetupScreen::checkFields() {
    const auto fail = [](FormField* field, const QString& error) {
        field->refuse(error);
        return false;
    };
    const bool wantsAccount = way_ == Way::connect || !trimmedText(*email_).empty();
    if (way_ == Way::connect && trimmedText(*email_).empty()) return fail(emailField_, tr("Введите e-mail"));
    if (password_->text().isEmpty()) return fail(passwordField_, tr("Введите пароль"));
    if (way_ == Way::create && again_->text() != password_->text())
        return fail(againField_,
                    again_->text().isEmpty() ? tr("Введите пароль ещё раз") : tr("Пароли не совпадают"));
    if (wantsAccount && trimmedText(*address_).empty())
        return fail(addressField_, way_ == Way::connect
                                       ? tr("Введите адрес сервера")
                                       : tr("Введите адрес сервера или оставьте пустым и e-mail"));
    if (!wantsAccount && !trimmedText(*address_).empty())
        return fail(emailField_, tr("Введите e-mail или оставьте пустым и адрес сервера"));
    return true;
}

QCoro::Task<> SetupScreen::go() {
    if (!checkFields()) co_return;
    const QPointer<SetupScreen> self(this);
    const std::string email = trimmedText(*email_);
    platform::Settings& settings = store_.settings();
    const auto addressBefore = settings.value<std::string>(setting::serverURL.key);
    const auto forgetAddress = [&] {
        addressBefore ? settings.set(setting::serverURL, *addressBefore)
                      : settings.remove(setting::serverURL.key);
    };
    if (!email.empty()) settings.set(setting::serverURL, trimmedText(*address_));
    if (!email.empty() && !store_.makeSyncClient(email)) {
        forgetAddress();
        co_return addressField_->refuse(tr("Это не адрес вида https://…"));
    }
    platform::SecretText password(password_->text().toStdString());

    // A refusal that comes late must not take away what was typed meanwhile.
    const auto setBusy = [&](const QString& text) {
        main_->setBusy(text);
        other_->setEnabled(text.isEmpty());
        for (QLineEdit* input : {password_, again_}) input->setReadOnly(!text.isEmpty());
    };
    setBusy(way_ == Way::create ? tr("Хранилище создаётся…") : tr("Подключается…"));
    const auto done = way_ == Way::create ? co_await store_.create(std::move(password), email)
                                          : co_await store_.connect(email, std::move(password));
    if (!self) co_return;
    setBusy({});
    if (!done) {
        forgetAddress();
        co_return showFailure(done.error());
    }
    for (QLineEdit* input : {password_, again_, email_, address_}) input->clear();
    setWay(Way::create);
}

void SetupScreen::showFailure(const VaultError& error) {
    const bool isMendingEmail = email_->hasFocus();
    const auto field = [&] {
        switch (error.kind) {
        case VaultError::Kind::network: return addressField_;
        case VaultError::Kind::server:
        case VaultError::Kind::takenEmail: return emailField_; // the address was good
        case VaultError::Kind::unknownAccount: return isMendingEmail ? emailField_ : passwordField_;
        default: return passwordField_;
        }
    }();
    field->refuse(QString::fromStdString(error.description()));
}

void SetupScreen::keyPressEvent(QKeyEvent* event) {
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isReturn && main_->isEnabled()) go();
}

} // namespace tidewell
