#include "app/shell/LockScreen.h"

#include <QKeyEvent>
#include <QPointer>

namespace tidewell {

LockScreen::LockScreen(VaultStore& store)
    : FrontScreen({.panelWidth = 400,
                   .padding = 24,
                   .spaceInside = 24,
                   .farSea = 0.54,
                   .nearSea = 0.6,
                   .spaceAbove = 2,
                   .spaceBelow = 5}),
      store_(store),
      head_(new QWidget),
      password_(makePasswordInput()),
      field_(new FormField(tr("Мастер-пароль"), password_)),
      openButton_(new Button(Button::Kind::main, tr("Открыть"))),
      resetButton_(new Button(Button::Kind::flat, tr("Удалить хранилище с этого компьютера…"))) {
    auto* head = new QVBoxLayout(head_);
    head->setContentsMargins(0, 0, 0, 26);
    head->setSpacing(12);
    head->addWidget(new AppIcon(88), 0, Qt::AlignHCenter);
    auto* name = new Label(QStringLiteral("Tidewell"), TextSize::title, Weight::bold, &ThemeColors::text1);
    head->addWidget(name, 0, Qt::AlignHCenter);
    top().addWidget(head_);

    fields().addWidget(field_);
    openButton_->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    openButton_->setFixedHeight(40);
    buttons().addSpacing(4);
    buttons().addWidget(openButton_);
    connect(openButton_, &Button::clicked, this, [this] { open(); });

    bottom().addWidget(resetButton_, 0, Qt::AlignHCenter);
    connect(resetButton_, &Button::clicked, this, [this] { askForReset(); });
    wholeHeight_ = sizeHint().height();
}

void LockScreen::focusPassword() {
    password_->clear();
    field_->setError({});
    password_->setFocus(Qt::OtherFocusReason);
}

QCoro::Task<> LockScreen::open() {
    if (password_->text().isEmpty()) {
        field_->refuse(tr("Введите пароль"));
        co_return;
    }
    const QPointer<LockScreen> self(this);
    openButton_->setBusy(tr("Открывается…"));
    password_->setReadOnly(true);
    const auto opened = co_await store_.unlock(platform::SecretText(password_->text().toStdString()));
    if (!self) co_return;
    openButton_->setBusy({});
    password_->setReadOnly(false);
    if (opened) co_return password_->clear();
    field_->refuse(QString::fromStdString(opened.error().description()));
}

QCoro::Task<> LockScreen::askForReset() {
    const QPointer<LockScreen> self(this);
    focusPassword(); // whoever cancels types the password next, and Return must not ask again
    resetButton_->setBusy(tr("Проверяется копия на сервере…"));
    co_await resetWanted();
    if (self) resetButton_->setBusy({});
}

/// In a low window the password, and what is wrong with it, go before the rest.
void LockScreen::resizeEvent(QResizeEvent* event) {
    FrontScreen::resizeEvent(event);
    head_->setVisible(height() >= wholeHeight_);
    resetButton_->setVisible(height() >= wholeHeight_ - head_->sizeHint().height());
}

void LockScreen::keyPressEvent(QKeyEvent* event) {
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isReturn && openButton_->isEnabled()) open();
}

} // namespace tidewell
