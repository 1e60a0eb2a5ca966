#include "app/shell/ScreenReader.h"

#include <QLineEdit>
#include <gmock/gmock.h>

using namespace tidewell;

namespace {

std::vector<std::string> heard;

void listen(QAccessibleEvent* event) {
    QString text;
    if (event->type() == QAccessible::TextInserted)
        text = static_cast<QAccessibleTextInsertEvent*>(event)->textInserted();
    if (event->type() == QAccessible::TextRemoved)
        text = static_cast<QAccessibleTextRemoveEvent*>(event)->textRemoved();
    if (event->type() == QAccessible::TextUpdated) {
        auto* update = static_cast<QAccessibleTextUpdateEvent*>(event);
        text = update->textRemoved() + '>' + update->textInserted();
    }
    heard.push_back(text.toStdString());
}

} // namespace

TEST(ScreenReader, hearsNoLetterOfAPasswordAndOfTheKeyboardOnlyWhereItIs) {
    const auto before = QAccessible::installUpdateHandler(listen);
    std::optional<FieldEvents> events(std::in_place);
    const auto tell = QAccessible::installUpdateHandler(nullptr); // Qt calls it only for a real screen reader
    QLineEdit field;
    const auto all = [&] {
        heard.clear();
        QAccessibleTextInsertEvent typed(&field, 2, "de");
        QAccessibleTextRemoveEvent erased(&field, 0, "t");
        QAccessibleTextUpdateEvent pasted(&field, 0, "tide", "ebb");
        QAccessibleTextCursorEvent moved(&field, 1);
        QAccessibleEvent handedOn(&field, QAccessible::Focus);
        for (QAccessibleEvent* event :
             std::initializer_list<QAccessibleEvent*>{&typed, &erased, &pasted, &moved, &handedOn})
            tell(event);
        return heard;
    };
    EXPECT_THAT(all(), testing::ElementsAre("de", "t", "tide>ebb"));
    field.setEchoMode(QLineEdit::Password);
    EXPECT_THAT(all(), testing::ElementsAre("••", "•", "••••>•••"));
    events.reset();
    QAccessible::installUpdateHandler(before);
}
