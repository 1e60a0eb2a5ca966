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

/// Of the find bar and of the questions about links.
constexpr EngineText engineTexts[] = {
    {"Find", "Найти"},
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
