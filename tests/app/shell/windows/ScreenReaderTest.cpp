#include "app/shell/ScreenReader.h"

#include <QComboBox>
#include <QLineEdit>
#include <gmock/gmock.h>

using namespace tidewell;

namespace {

std::vector<std::string> heard;

void listen(QAccessibleEvent* event) {
    QString text;
    if (event->type() == QAccessible::Focus)
        text = event->child() < 0 ? "focus" : event->accessibleInterface()->text(QAccessible::Name);
    if (event->type() == QAccessible::TextCaretMoved) text = "cursor";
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

/// Passes on what Qt would tell a screen reader. Without one it tells nothing.
struct ScreenReader : testing::Test {
    ScreenReader() {
        heard.clear();
        events.emplace();
        tell = QAccessible::installUpdateHandler(nullptr);
    }
    ~ScreenReader() override {
        events.reset();
        QAccessible::installUpdateHandler(before);
    }

    const QAccessible::UpdateHandler before = QAccessible::installUpdateHandler(listen);
    std::optional<FieldEvents> events;
    QAccessible::UpdateHandler tell;
    QLineEdit field{"tide"};
};

} // namespace

TEST_F(ScreenReader, hearsNoLetterOfAPasswordAndOfTheKeyboardOnlyWhereItIs) {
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
}

TEST_F(ScreenReader, hearsOfACursorOnceItIsAtItsField) {
    /// A field selects its text while it is getting the keyboard.
    struct Hasty final : QObject {
        std::function<void()> tellOfCursor;
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::FocusIn) tellOfCursor();
            return false;
        }
    } hasty;
    hasty.tellOfCursor = [&] {
        QAccessibleTextCursorEvent moved(&field, 1);
        tell(&moved);
    };
    field.installEventFilter(&hasty);
    field.show();
    field.activateWindow();
    QCoreApplication::processEvents();
    ASSERT_TRUE(field.hasFocus());
    EXPECT_THAT(heard, testing::IsEmpty());
    hasty.tellOfCursor();
    EXPECT_THAT(heard, testing::ElementsAre("cursor"));

    heard.clear();
    QAccessible::State activity;
    activity.active = true;
    QAccessibleStateChangeEvent listClosed(&field, activity);
    tell(&listClosed);
    EXPECT_THAT(heard, testing::ElementsAre("", "focus")) << "it would stay at the window";
}

TEST_F(ScreenReader, readsAllOfAFieldUnlessItIsSecret) {
    QAccessibleInterface* reader = QAccessible::queryAccessibleInterface(&field);
    QAccessibleTextInterface& text = *reader->textInterface();
    int start = -1;
    int end = -1;
    text.attributes(3, &start, &end);
    EXPECT_EQ(std::pair(start, end), std::pair(0, 4)) << "it puts the text together from these pieces";
    EXPECT_EQ(text.text(0, 4), "tide");
    reader->editableTextInterface()->replaceText(1, 4, "oad");
    EXPECT_EQ(field.text(), "toad");
    EXPECT_EQ(text.textAtOffset(4, QAccessible::WordBoundary, &start, &end), "toad");
    EXPECT_EQ(text.offsetAtPoint(text.characterRect(2).center() - QPoint(1, 0)), 2);

    field.setEchoMode(QLineEdit::Password);
    EXPECT_TRUE(reader->state().passwordEdit);
    EXPECT_EQ(text.text(0, 4) + reader->text(QAccessible::Value), "");
    EXPECT_EQ(text.textAtOffset(1, QAccessible::LineBoundary, &start, &end), "");
}

TEST_F(ScreenReader, readsAnEditableChoiceLikeItsField) {
    QComboBox choice;
    choice.setEditable(true);
    choice.addItem("Дом");
    QAccessibleTextInterface* text = QAccessible::queryAccessibleInterface(&choice)->textInterface();
    ASSERT_TRUE(text);
    EXPECT_EQ(text->text(0, 3), "Дом");
    EXPECT_EQ(text->selectionCount(), 0) << "it would call letters selected that aren't";
    choice.lineEdit()->selectAll();
    EXPECT_EQ(text->selectionCount(), 1);
}

TEST_F(ScreenReader, hearsWhatIsChosen) {
    QComboBox choice;
    choice.addItems({"Пароль", "Ключ"});
    QAccessibleInterface* reader = QAccessible::queryAccessibleInterface(&choice);
    EXPECT_EQ(reader->role(), QAccessible::ComboBox);
    ASSERT_TRUE(reader->textInterface());
    EXPECT_EQ(reader->textInterface()->text(0, 6), "Пароль");
    QAccessibleInterface* list = reader->child(0);
    ASSERT_TRUE(list);
    EXPECT_EQ(reader->indexOfChild(list), 0);
    EXPECT_EQ(list->parent(), reader) << "it would look for the list elsewhere";
    EXPECT_TRUE(list->child(0)->state().selected) << "it asks the list for what is chosen";

    const auto chooseKey = [&] {
        heard.clear();
        choice.setCurrentIndex(1);
        QAccessibleValueChangeEvent changed(&choice, "Ключ");
        tell(&changed);
        EXPECT_TRUE(list->child(1)->state().selected);
        return heard;
    };
    EXPECT_THAT(chooseKey(), testing::IsEmpty()) << "a form is being filled";
    choice.show();
    choice.activateWindow();
    QCoreApplication::processEvents();
    ASSERT_TRUE(choice.hasFocus());
    EXPECT_THAT(chooseKey(), testing::ElementsAre("Ключ"));
}

TEST_F(ScreenReader, forgetsThatSomethingWasHidden) {
    QWidget page;
    const auto id = [&] { return QAccessible::uniqueId(QAccessible::queryAccessibleInterface(&page)); };
    const QAccessible::Id before = id();
    QAccessible::State availability;
    availability.disabled = true;
    QAccessibleStateChangeEvent disabled(&page, availability);
    tell(&disabled);
    EXPECT_THAT(heard, testing::IsEmpty());
    page.show();
    QAccessibleEvent shown(&page, QAccessible::ObjectShow);
    tell(&shown);
    EXPECT_NE(id(), before);
}
