#include "app/shell/HostEditor.h"

#include "app/shell/Choice.h"
#include "app/tools/EditedEntry.h"
#include "app/tools/HostRoute.h"
#include "app/tools/HostSearch.h"

#include <QGridLayout>
#include <QPainter>
#include <QPixmap>
#include <QRegularExpression>
#include <set>

namespace tidewell {

namespace {

struct NamedColor {
    const char* tag;
    const char* name;
};
constexpr NamedColor namedColors[] = {
    {"", "Серый"},        {"red", "Красный"}, {"orange", "Оранжевый"},
    {"green", "Зелёный"}, {"blue", "Синий"},  {"purple", "Фиолетовый"},
};

constexpr std::pair<AuthMethod, const char*> logins[] = {
    {AuthMethod::key, "Ключ"},
    {AuthMethod::password, "Пароль"},
    {AuthMethod::agent, "По настройкам ssh"},
};

QIcon colorIcon(std::string_view tag) {
    constexpr int scale = 3; // sharp at every scale of the screen
    QPixmap picture(14 * scale, 14 * scale);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(AppTheme::colors().server(tag));
    painter.drawRoundedRect(picture.rect(), 3 * scale, 3 * scale);
    QIcon icon(picture);
    icon.addPixmap(picture, QIcon::Selected); // Qt would mix it with the ground of the chosen row
    return icon;
}

/// "root@web", "web:2222", "[::1]", "ssh web" or "https://web": what belongs elsewhere, which ssh would take
/// for a part of the name.
bool saysTooMuch(const QString& address) {
    static const QRegularExpression more(QStringLiteral(R"([\s@[]|://|^[^:]*:\d+$)"));
    return address.contains(more);
}

QString text(const std::string& value) {
    return QString::fromStdString(value);
}

} // namespace

HostEditor::HostEditor(VaultStore& store, HostEntry host, std::function<void(const platform::Uuid&)> saved)
    : Panel(nameOf(host).empty() ? tr("Новый сервер") : text(nameOf(host))),
      store_(store),
      opened_(std::move(host)),
      saved_(std::move(saved)),
      label_(new QLineEdit),
      group_(makeChoice()),
      address_(new QLineEdit),
      port_(new QLineEdit),
      user_(new QLineEdit),
      login_(makeChoice()),
      key_(makeChoice()),
      password_(makePasswordInput()),
      jump_(makeChoice()),
      color_(makeChoice()),
      notes_(makeTextInput(opened_.notes, 96)),
      addressField_(new FormField(tr("Адрес"), address_)),
      portField_(new FormField(tr("Порт"), port_)),
      keyField_(new FormField(tr("Ключ из хранилища"), key_)),
      passwordField_(new FormField(tr("Пароль"), password_)) {
    group_->setEditable(true);
    group_->setCompleter(nullptr); // it would give a new group the name of one that begins like it
    color_->setIconSize({14, 14});
    fill();

    auto* grid = new QGridLayout;
    grid->setHorizontalSpacing(16);
    grid->setVerticalSpacing(0);
    for (int column = 0; column < 3; ++column) grid->setColumnStretch(column, 1);
    grid->addWidget(new FormField(tr("Название"), label_), 0, 0, 1, 2);
    grid->addWidget(new FormField(tr("Группа"), group_), 0, 2);
    grid->addWidget(addressField_, 1, 0, 1, 2);
    grid->addWidget(portField_, 1, 2);
    grid->addWidget(new FormField(tr("Пользователь"), user_), 2, 0);
    grid->addWidget(new FormField(tr("Вход"), login_), 2, 1);
    grid->addWidget(keyField_, 2, 2);
    grid->addWidget(passwordField_, 3, 0);
    grid->addWidget(new FormField(tr("Через сервер"), jump_), 3, 1);
    grid->addWidget(new FormField(tr("Цвет"), color_), 3, 2);
    grid->addWidget(new FormField(tr("Заметки"), notes_), 4, 0, 1, 3);
    content().addLayout(grid);

    addCancel();
    setMain(tr("Сохранить"));
    connect(login_, &QComboBox::currentIndexChanged, this, [this] { followLogin(); });
    connect(color_, &QComboBox::currentIndexChanged, this,
            [this] { setEdge(color_->currentData().toString().toStdString()); });
    followLogin();
    setEdge(opened_.color);
    hasEdits = [this, shown = edited()] { return edited() != shown; };
}

void HostEditor::fill() {
    const HostEntry& host = opened_;
    label_->setText(text(host.label));
    address_->setText(text(host.hostname));
    port_->setText(QString::number(host.port));
    user_->setText(text(host.username));
    password_->setText(text(host.password));

    const auto hosts = hostsByGroup(store_.visibleHosts());
    std::set<std::string> groups;
    for (const HostEntry& other : hosts)
        if (!other.group.empty()) groups.insert(other.group);
    for (const std::string& group : groups) group_->addItem(text(group));
    group_->setCurrentIndex(group_->findText(text(host.group))); // without one, Down leads to the first

    for (const auto& [method, name] : logins) login_->addItem(tr(name), static_cast<int>(method));
    choose(*login_, static_cast<int>(host.auth));

    key_->addItem(tr("Не выбран"), toData({}));
    for (const SSHKeyEntry& key : store_.visibleKeys()) key_->addItem(text(key.name), toData(key.id));
    choose(*key_, toData(host.keyId));

    jump_->addItem(tr("Напрямую"), toData({}));
    for (const HostEntry& other : hosts)
        if (other.id != host.id) jump_->addItem(text(nameOf(other)), toData(other.id));
    choose(*jump_, toData(host.jumpHostId));

    for (const auto& [tag, name] : namedColors) color_->addItem(colorIcon(tag), tr(name), QLatin1String(tag));
    if (color_->findData(text(host.color)) < 0)
        color_->addItem(colorIcon(host.color), tr("Другой"), text(host.color));
    choose(*color_, text(host.color));
}

/// What the login doesn't need stays where it is, so that nothing jumps.
void HostEditor::followLogin() {
    const auto login = static_cast<AuthMethod>(login_->currentData().toInt());
    key_->setEnabled(login == AuthMethod::key);
    passwordField_->setName(login == AuthMethod::password ? tr("Пароль") : tr("Пароль sudo"));
}

bool HostEditor::checkFields() {
    const int port = port_->text().trimmed().toInt();
    const std::string address = trimmedText(*address_);
    if (address.empty())
        addressField_->refuse(tr("Введите адрес"));
    else if (address != opened_.hostname && saysTooMuch(text(address)))
        addressField_->refuse(tr("Только имя или IP-адрес, без порта, пользователя и скобок"));
    else if (port < 1 || port > 65535)
        portField_->refuse(tr("От 1 до 65535"));
    else
        return true;
    return false;
}

HostEntry HostEditor::edited() const {
    HostEntry host = opened_;
    host.label = trimmedText(*label_);
    host.group = group_->currentText().trimmed().toStdString();
    host.hostname = trimmedText(*address_);
    host.port = port_->text().trimmed().toInt();
    host.username = trimmedText(*user_);
    host.auth = static_cast<AuthMethod>(login_->currentData().toInt());
    host.keyId = chosenId(*key_, opened_.keyId);
    host.password = password_->text().toStdString();
    host.jumpHostId = chosenId(*jump_, opened_.jumpHostId);
    host.notes = notes_->toPlainText().toStdString();
    host.color = color_->currentData().toString().toStdString();
    return host;
}

void HostEditor::accept() {
    if (!checkFields()) return;
    saveEdited(store_, opened_, edited());
    const auto saved = saved_;
    const platform::Uuid id = opened_.id;
    close();
    saved(id);
}

} // namespace tidewell
