#include "tests/engine/view/ShownView.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QMouseEvent>

namespace cobaltine {
namespace {

/// A view with the pointer over its first letter.
struct Pointed : ShownView {
    Pointed() {
        view.resize(800, 200);
        view.show();
        view.activateWindow();
        QApplication::setActiveWindow(&view);
        view.setAttribute(Qt::WA_UnderMouse);
    }

    void move(Qt::KeyboardModifiers modifiers) {
        const QPointF at(4, 4);
        QMouseEvent event(QEvent::MouseMove, at, at, view.mapToGlobal(at), Qt::NoButton, {}, modifiers);
        QCoreApplication::sendEvent(&view, &event);
    }
    bool standsOut() { return view.parts().frames.look.linkHighlightRange.has_value(); }
};

TEST(ViewLinks, standOutOnlyUnderThePointerAndWithTheKeyWhoeverHasTheKeyboard) {
    Pointed pointed;
    pointed.view.feed("https://a.example");
    pointed.view.perform(EditCommand::find);
    ASSERT_TRUE(pointed.view.findBar());
    pointed.move(Qt::ControlModifier);
    EXPECT_TRUE(pointed.standsOut());
    QEnterEvent enter({1, 1}, {1, 1}, {1, 1});
    QCoreApplication::sendEvent(pointed.view.findBar(), &enter);
    EXPECT_FALSE(pointed.standsOut()) << "the pointer is over the bar";

    pointed.move(Qt::ControlModifier);
    const auto key = [](QEvent::Type type, Qt::KeyboardModifiers before) {
        QKeyEvent event(type, Qt::Key_Control, before);
        QCoreApplication::sendEvent(QApplication::focusWidget(), &event);
    };
    key(QEvent::KeyRelease, Qt::ControlModifier);
    EXPECT_FALSE(pointed.standsOut());
    key(QEvent::KeyPress, {});
    EXPECT_TRUE(pointed.standsOut());
}

TEST(ViewLinks, sayThatNoProgramOpensThem) {
    Pointed pointed;
    std::string asked;
    pointed.view.desktop().open = [&](const std::string& address) {
        asked = address;
        return false;
    };
    pointed.view.feed("https://a.example");
    const QPointF at(4, 4);
    for (const auto& [type, held] :
         {std::pair(QEvent::MouseButtonPress, Qt::LeftButton), {QEvent::MouseButtonRelease, Qt::NoButton}}) {
        QMouseEvent click(type, at, at, pointed.view.mapToGlobal(at), Qt::LeftButton, held,
                          Qt::ControlModifier);
        QCoreApplication::sendEvent(&pointed.view, &click);
    }
    const auto message = [&] { return pointed.view.findChild<QDialog*>(); };
    ASSERT_TRUE(runUntil([&] { return message() != nullptr; }));
    EXPECT_EQ(asked, "https://a.example");
    EXPECT_EQ(message()->windowTitle(), "No program opens this link");
}

} // namespace
} // namespace cobaltine
