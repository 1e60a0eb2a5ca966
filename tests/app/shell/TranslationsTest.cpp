#include "app/shell/Translations.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

TEST(Translations, makeQtAndTheEngineSpeakRussian) {
    tidewell::installTranslations();
    EXPECT_EQ(QCoreApplication::translate("QPlatformTheme", "Cancel"), "Отмена");
    EXPECT_EQ(QCoreApplication::translate("cobaltine", "Find"), "Найти");
    EXPECT_EQ(QCoreApplication::translate("cobaltine", "Unknown"), "Unknown");
}
