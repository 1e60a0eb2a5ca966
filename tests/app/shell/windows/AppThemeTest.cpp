#include "app/shell/AppTheme.h"
#include "app/vault/Surroundings.h"

#include <gtest/gtest.h>

namespace tidewell {
namespace {

TEST(AppTheme, looksAsAtTheStartWhenTheDesktopHasNoWishAnyMore) {
    const FreshSurroundings machine;
    platform::Settings settings(machine->settingsFile);
    AppTheme theme(settings);
    const bool beganDark = theme.isEffectivelyDark();
    theme.setSystemIsDark(!beganDark);
    EXPECT_EQ(AppTheme::isDark(), !beganDark);
    theme.setSystemIsDark(std::nullopt); // what desktops say when their dark style is switched off
    EXPECT_EQ(AppTheme::isDark(), beganDark);
}

} // namespace
} // namespace tidewell
