#include "app/shell/SettingsPanel.h"

#include "app/sessions/CommandGuard.h"
#include "app/sessions/SessionSettings.h"
#include "app/shell/AppStyle.h"
#include "app/shell/Choice.h"
#include "app/shell/FormField.h"
#include "app/shell/PanelLayer.h"
#include "app/shell/Question.h"
#include "app/shell/ScreenReader.h"
#include "app/shell/ScrollArea.h"
#include "app/shell/Separator.h"
#include "app/vault/VaultSettings.h"

#include <QCheckBox>
#include <QIntValidator>
#include <QKeyEvent>
#include <QPointer>

namespace tidewell {

namespace {

constexpr std::pair<const char*, const char*> appearances[] = {
    {"system", "Как в системе"},
    {"light", "Светлая"},
    {"dark", "Тёмная"},
};
constexpr std::pair<int, const char*> lockTimes[] = {
    {5, "5 минут"}, {15, "15 минут"}, {30, "30 минут"}, {60, "1 час"}, {240, "4 часа"}, {0, "Никогда"},
};
constexpr int sectionWidth = 124;
constexpr int rowGap = 8;
constexpr int fontSizes[] = {9, 10, 11, 12, 13, 14, 15, 16, 18, 20, 24};

/// A value that isn't offered is one, too.
void chooseOrAdd(QComboBox& choice, const QVariant& value, const QString& name) {
    if (choice.findData(value) < 0) choice.addItem(name, value);
    choose(choice, value);
}

QString wrongAddress() {
    return QObject::tr("Нужен адрес вида https://…");
}

} // namespace

SettingsPanel::SettingsPanel(const Services& services)
    : Panel(tr("Настройки")), services_(services), settings_(services.store.settings()), rows_(&content()) {
    rows_->setContentsMargins(24, 0, 24, 0);
    addLook();
    addLine();
    addSafety();
    addLine();
    addTerminal();
    addLine();
    addAccount();
    rows_->addSpacing(18);
    setMain(tr("Готово"));
    subscription_ = services.store.changed.subscribe([this] { followAccount(); });
    followAccount();
}

SettingsPanel::Row SettingsPanel::addRow(const QString& section, const RowText& text,
                                         const std::vector<QWidget*>& controls) {
    auto* words = new QVBoxLayout;
    words->setSpacing(0);
    words->addStretch();
    auto* label = new Label(text.name, TextSize::body, &ThemeColors::text1);
    label->setBuddy(controls.back());
    words->addWidget(label);
    auto* detail = new Label(text.detail, TextSize::small, &ThemeColors::text2);
    // What stands there from the start is heard at its control, not with the panel.
    setRole(*detail, text.detail.isEmpty() ? QAccessible::Notification : QAccessible::Paragraph);
    detail->setAccessibleName(text.detail);
    detail->setVisible(!text.detail.isEmpty());
    words->addWidget(detail);
    words->addStretch();

    auto* row = new QHBoxLayout;
    row->setSpacing(rowGap);
    auto* name = new Label(section, TextSize::body, Weight::bold, &ThemeColors::text1);
    name->setFixedWidth(sectionWidth);
    row->addWidget(name);
    row->addLayout(words, 1);
    for (QWidget* control : controls) {
        const bool isWord = qobject_cast<QLabel*>(control);
        if (!isWord && control->accessibleName().isEmpty()) control->setAccessibleName(text.name);
        if (control->accessibleDescription().isEmpty()) control->setAccessibleDescription(text.detail);
        row->addWidget(control);
    }
    row->addStrut(44);
    rows_->addLayout(row);
    return {label, detail};
}

Label* SettingsPanel::addNote() {
    auto* note = new Label({}, TextSize::small, &ThemeColors::text2);
    setRole(*note, QAccessible::Notification);
    note->setWordWrap(true);
    note->setContentsMargins(sectionWidth + rowGap, 0, 0, 8);
    note->hide();
    rows_->addWidget(note);
    return note;
}

void SettingsPanel::addLine() {
    rows_->addSpacing(10);
    rows_->addWidget(new Separator);
    rows_->addSpacing(10);
}

QCheckBox* SettingsPanel::makeCheckBox(const QString& name, const platform::Setting<bool>& setting) {
    auto* box = new QCheckBox;
    box->setAccessibleName(name);
    box->setChecked(settings_[setting]);
    connect(box, &QCheckBox::toggled, this, [this, &setting](bool isOn) { settings_.set(setting, isOn); });
    return box;
}

void SettingsPanel::addLook() {
    auto* theme = makeChoice();
    theme->setFixedWidth(200);
    for (const auto& [value, name] : appearances) theme->addItem(tr(name), QLatin1String(value));
    choose(*theme, QString::fromStdString(settings_[setting::appearance]));
    connect(theme, &QComboBox::currentIndexChanged, this, [this, theme] {
        settings_.set(setting::appearance, theme->currentData().toString().toStdString());
    });
    addRow(tr("Вид"), {tr("Тема")}, {theme});

    auto* font = makeChoice();
    font->setFixedWidth(88);
    for (const int size : fontSizes) font->addItem(QString::number(size), size);
    const auto showSize = [this, font] {
        const QSignalBlocker silence(font);
        const double size = settings_[setting::fontSize];
        chooseOrAdd(*font, size, QString::number(size));
    };
    showSize();
    fontSizeChange_ = settings_.changed.subscribe([showSize](std::string_view key) {
        if (key == setting::fontSize.key) showSize();
    });
    connect(font, &QComboBox::currentIndexChanged, this, [this, font] {
        settings_.set(setting::fontSize, font->currentData().toDouble());
        services_.sessions.setFontSize(font->currentData().toDouble());
    });
    addRow({}, {tr("Размер шрифта в терминале")}, {font});
}

void SettingsPanel::addSafety() {
    auto* lock = makeChoice();
    lock->setFixedWidth(200);
    for (const auto& [minutes, name] : lockTimes) lock->addItem(tr(name), minutes);
    const int minutes = static_cast<int>(std::max<std::int64_t>(0, settings_[setting::autoLockMinutes]));
    chooseOrAdd(*lock, minutes, tr("%1 мин").arg(minutes));
    connect(lock, &QComboBox::currentIndexChanged, this,
            [this, lock] { settings_.set(setting::autoLockMinutes, lock->currentData().toInt()); });
    addRow(tr("Безопасность"), {tr("Автоблокировка")}, {lock});

    auto* fingerprint = new QCheckBox;
    fingerprint->setEnabled(false);
    addRow({}, {tr("Отпечаток пальца"), tr("На этом компьютере недоступен")}, {fingerprint})
        .name->setColor(&ThemeColors::text3);

    const QString guard = tr("Предупреждать об опасных командах");
    const QString model = QString::fromUtf8(CommandGuard().modelStatusText());
    addRow({}, {guard, tr("Проверка языковой моделью: ") + model},
           {makeCheckBox(guard, setting::commandGuard)});
}

void SettingsPanel::addTerminal() {
    const QString name = tr("Звук после долгой команды");
    auto* seconds = new QLineEdit(QString::number(settings_[setting::longCommandSeconds]));
    seconds->setFixedWidth(72);
    seconds->setAccessibleName(tr("От скольких секунд"));
    seconds->setValidator(new QIntValidator(1, 86400, seconds));
    connect(seconds, &QLineEdit::textChanged, this, [this, seconds](const QString& text) {
        setInvalid(*seconds, !seconds->hasAcceptableInput());
        if (seconds->hasAcceptableInput()) settings_.set(setting::longCommandSeconds, text.toDouble());
    });
    auto* sound = makeCheckBox(name, setting::soundOnLongCommands);
    seconds->setEnabled(sound->isChecked());
    connect(sound, &QCheckBox::toggled, seconds, &QWidget::setEnabled);
    auto* unit = new Label(tr("секунд"), TextSize::small, &ThemeColors::text2);
    unit->setFixedWidth(unit->sizeHint().width() + 16);
    addRow(tr("Терминал"), {name},
           {new Label(tr("от"), TextSize::small, &ThemeColors::text2), seconds, unit, sound});
}

void SettingsPanel::addAccount() {
    const QString syncName = tr("Синхронизация");
    sync_ = makeCheckBox(syncName, setting::syncEnabled);
    connect(sync_, &QCheckBox::toggled, this, [this] { services_.store.followSyncSettings(); });
    addRow(tr("Аккаунт"), {syncName}, {sync_});

    const std::string address = settings_[setting::serverURL];
    address_ =
        new QLineEdit(address == setting::serverURL.fallback ? QString() : QString::fromStdString(address));
    address_->setFixedWidth(240); // leaves its name room on a laptop's screen at a scale of 2
    connect(address_, &QLineEdit::editingFinished, this, [this] {
        const std::string typed = trimmedText(*address_);
        if (typed == settings_[setting::serverURL] ||
            (typed.empty() && !settings_.value<std::string>(setting::serverURL.key)))
            return;
        if (typed.empty())
            settings_.remove(setting::serverURL.key);
        else
            settings_.set(setting::serverURL, typed);
        services_.store.followSyncSettings();
        if (!typed.empty() && !services_.store.makeSyncClient({})) showError(*address_, wrongAddress());
    });
    addressError_ = addRow({}, {tr("Адрес сервера синхронизации")}, {address_}).detail;

    email_ = new QLineEdit;
    email_->setPlaceholderText(tr("E-mail"));
    email_->setAccessibleName(tr("E-mail"));
    email_->setFixedWidth(200);
    attach_ = new Button(Button::Kind::plain, tr("Подключить"));
    delete_ = new Button(Button::Kind::warning, tr("Удалить аккаунт…"));
    connect(attach_, &Button::clicked, this, [this] { attach(); });
    connect(delete_, &Button::clicked, this, [this] { askToDeleteAccount(); });
    const Row account = addRow({}, {tr("Аккаунт")}, {email_, attach_, delete_});
    account_ = account.name;
    emailError_ = account.detail;
    for (QLineEdit* field : {address_, email_})
        connect(field, &QLineEdit::textChanged, this, [this, field] { showError(*field, {}); });
    accountNote_ = addNote();

    mailsOn_ = new Button(Button::Kind::plain, tr("Включить"));
    mailsOff_ = new Button(Button::Kind::plain, tr("Выключить"));
    connect(mailsOn_, &Button::clicked, this, [this] { setMails(*mailsOn_, true); });
    connect(mailsOff_, &Button::clicked, this, [this] { setMails(*mailsOff_, false); });
    addRow({}, {tr("Письма о серверах")}, {mailsOn_, mailsOff_});
    mailsNote_ = addNote();
}

void SettingsPanel::followAccount() {
    const auto& local = services_.store.local();
    const bool hasAccount = local && local->email && !services_.store.isAccountLost();
    const bool isOn = services_.store.syncState().isOn();
    if (std::exchange(hasAccount_, hasAccount) && !hasAccount && local && local->email)
        email_->setText(QString::fromStdString(*local->email));
    email_->setVisible(!hasAccount);
    attach_->setVisible(!hasAccount);
    delete_->setVisible(hasAccount && isOn);
    mailsOn_->setEnabled(hasAccount && isOn);
    mailsOff_->setEnabled(hasAccount && isOn);
    sync_->setChecked(settings_[setting::syncEnabled]);
    account_->setText(hasAccount ? QString::fromStdString(*local->email) : tr("Аккаунт"));
}

void SettingsPanel::showError(QLineEdit& field, const QString& error) {
    Label& place = &field == address_ ? *addressError_ : *emailError_;
    place.setText(error);
    place.setColor(&ThemeColors::danger);
    place.setAccessibleName(error);
    field.setAccessibleDescription(error);
    setInvalid(field, !error.isEmpty());
    error.isEmpty() ? place.hide() : announce(place);
}

void SettingsPanel::refuse(QLineEdit& field, const QString& error) {
    say(*accountNote_, {}, &ThemeColors::text2); // it was about the attempt before
    leadTo(field);                               // a screen reader would read the field over its error
    showError(field, error);
}

void SettingsPanel::say(Label& note, const QString& text, Label::Color color) {
    note.setText(text);
    note.setColor(color);
    note.setAccessibleName(text);
    text.isEmpty() ? note.hide() : announce(note);
    if (grown) grown();
    if (!text.isEmpty()) bringIntoView(note);
}

void SettingsPanel::showOutcome(Label& note, const VaultStore::Outcome& outcome, const QString& success) {
    if (outcome)
        say(note, success, &ThemeColors::text2);
    else if (outcome.error().kind == VaultError::Kind::unknownAccount)
        say(note, tr("Сервер не знает этот аккаунт. Подключите его снова."), &ThemeColors::danger);
    else
        say(note, QString::fromStdString(outcome.error().description()), &ThemeColors::danger);
}

/// Whoever has typed an e-mail wants it connected, not the panel closed.
void SettingsPanel::keyPressEvent(QKeyEvent* event) {
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isReturn && address_->hasFocus() && !addressError_->isHidden()) return; // it was found just now
    if (!isReturn || !email_->hasFocus() || email_->text().isEmpty()) return Panel::keyPressEvent(event);
    if (attach_->isEnabled()) attach();
}

QCoro::Task<> SettingsPanel::attach() {
    const std::string email = trimmedText(*email_);
    if (trimmedText(*address_).empty()) co_return refuse(*address_, tr("Введите адрес сервера"));
    if (!services_.store.makeSyncClient(email)) co_return refuse(*address_, wrongAddress());
    if (email.empty()) co_return refuse(*email_, tr("Введите e-mail"));
    const QPointer<SettingsPanel> self(this);
    attach_->setBusy(tr("Подключается…"));
    const auto outcome = co_await services_.store.attachAccount(email);
    if (!self) co_return;
    attach_->setBusy({});
    followAccount();
    if (!outcome && outcome.error().kind == VaultError::Kind::takenEmail)
        co_return say(
            *accountNote_,
            tr("Аккаунт с этим e-mail уже есть, и в нём другое хранилище. Чтобы подключить его здесь, "
               "удалите это хранилище на экране блокировки. Серверы, ключи и сниппеты отсюда пропадут."),
            &ThemeColors::danger);
    showOutcome(*accountNote_, outcome, {});
}

void SettingsPanel::askToDeleteAccount() {
    const QPointer<SettingsPanel> self(this);
    services_.panels.open(std::make_unique<Question>(
        tr("Удалить аккаунт синхронизации?"),
        tr("Копия хранилища на сервере пропадёт. Всё, что есть на этом компьютере, останется."),
        tr("Удалить"), [self] {
            if (self) self->deleteAccount();
        }));
}

QCoro::Task<> SettingsPanel::deleteAccount() {
    const QPointer<SettingsPanel> self(this);
    delete_->setBusy(tr("Удаляется…"));
    const auto outcome = co_await services_.store.deleteAccount();
    if (!self) co_return;
    delete_->setBusy({});
    followAccount();
    showOutcome(*accountNote_, outcome, outcome ? tr("Аккаунт удалён") : QString());
}

QCoro::Task<> SettingsPanel::setMails(Button& button, bool wanted) {
    const QPointer<SettingsPanel> self(this);
    button.setEnabled(false);
    const auto outcome = co_await services_.store.setNotifyHosts(wanted);
    if (!self) co_return;
    button.setEnabled(true);
    button.setFocus(Qt::OtherFocusReason);
    showOutcome(*mailsNote_, outcome, wanted ? tr("Письма включены") : tr("Письма выключены"));
}

} // namespace tidewell
