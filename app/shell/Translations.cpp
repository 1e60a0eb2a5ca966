#include "app/shell/Translations.h"

#include <QCoreApplication>
#include <QLibraryInfo>
#include <QTranslator>
#include <algorithm>
#include <string_view>

namespace tidewell {

namespace {

struct EngineText {
    std::string_view english;
    const char* russian;
};

constexpr EngineText engineTexts[] = {
    // The find bar.
    {"Find", "Найти"},
    {"Previous", "Предыдущее совпадение"},
    {"Next", "Следующее совпадение"},
    {"Close", "Закрыть"},
    {"Aa", "Аа"},
    {"Case Sensitive", "Учитывать регистр"},
    {"Word", "Слово"},
    {"Whole Word", "Слово целиком"},
    {"Regex", "Рег. выр."},
    {"Nothing found", "Ничего не найдено"},
    {"Invalid regular expression", "Ошибка в регулярном выражении"},
    // Links.
    {" (blocked)", " (заблокировано)"},
    {"Open link from terminal output?", "Открыть ссылку из вывода терминала?"},
    {"This link will open in %1. Open it only if you trust the destination.",
     "Ссылку откроет %1. Соглашайтесь, только если доверяете адресу."},
    {"the default application", "программа по умолчанию"},
    {"Cancel", "Отмена"},
    {"Open Link", "Открыть ссылку"},
    {"Link blocked", "Ссылка заблокирована"},
    {"OK", "ОК"},
    {"The target is not an absolute URL with a scheme.", "Это не полный адрес: в нём нет схемы."},
    {"The target contains invisible characters or line breaks.",
     "В адресе есть невидимые символы или переводы строки."},
    {"The web target does not have a valid host.", "В адресе нет правильного имени сервера."},
    {"The local target does not exist or is not a regular file or directory.", "Такого файла или папки нет."},
    {"This local target can run code.", "Этот файл может запустить программу."},
    {"No program opens this link", "Эту ссылку нечем открыть"},
    {"This computer has none for such addresses.", "На этом компьютере нет программы для таких адресов."},
    {"The application does not open this target.", "Tidewell не открывает такие адреса."},
};

class EngineTranslator final : public QTranslator {
  public:
    using QTranslator::QTranslator;

    bool isEmpty() const override { return false; }
    QString translate(const char* context, const char* text, const char*, int) const override {
        if (std::string_view(context) != "cobaltine") return {};
        const auto* found = std::ranges::find(engineTexts, std::string_view(text), &EngineText::english);
        return found == std::end(engineTexts) ? QString() : QString::fromUtf8(found->russian);
    }
};

} // namespace

void installTranslations() {
    auto* const application = QCoreApplication::instance();
    QCoreApplication::installTranslator(new EngineTranslator(application));
    auto* const qt = new QTranslator(application);
    if (qt->load("qtbase_ru", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(qt);
}

} // namespace tidewell
