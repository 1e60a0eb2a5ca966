#include "app/shell/Icon.h"

#include <gtest/gtest.h>

namespace tidewell {
namespace {

TEST(Icon, showsTheProgramsOwnWithoutAPluginOfQt) {
    for (const int size : {16, 256}) {
        const QImage picture = applicationIcon().pixmap(size).toImage();
        ASSERT_EQ(picture.size(), QSize(size, size));
        EXPECT_EQ(picture.pixelColor(size / 2, size / 8), QColor("#0C4750"));
    }
}

} // namespace
} // namespace tidewell
