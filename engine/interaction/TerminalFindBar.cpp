#include "engine/interaction/TerminalFindBar.h"

#include <QKeyEvent>

namespace cobaltine {

TerminalFindBar::TerminalFindBar(QWidget* parent) : QWidget(parent) {
    setAttribute(Qt::WA_NoMousePropagation);
    setCursor(Qt::ArrowCursor);
}

bool TerminalFindBar::event(QEvent* event) {
    const bool isHandled = QWidget::event(event);
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) return isHandled;
    event->accept();
    return true;
}

void TerminalFindBar::keyPressEvent(QKeyEvent* event) {
    const auto command = editCommand(*event);
    if (command && findBarDelegate) findBarDelegate->findBarCommand(*this, *command);
}

} // namespace cobaltine
