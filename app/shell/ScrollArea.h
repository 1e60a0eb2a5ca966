#pragma once

#include <QLayout>
#include <QScrollArea>

namespace tidewell {

/// A scroll area that is seen only by what it scrolls: up and down, without a frame or a ground.
inline void makePlain(QScrollArea& area, QWidget* content) {
    area.setWidget(content);
    area.setWidgetResizable(true);
    area.setFrameShape(QFrame::NoFrame);
    area.setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area.setFocusPolicy(Qt::NoFocus);
    area.viewport()->setAutoFillBackground(false);
    content->setAutoFillBackground(false); // setWidget has switched it on
}

/// Scrolls to a part of the content that may only just have come into its layout.
inline void scrollTo(QScrollArea& area, QWidget& part, int margin = 0) {
    QWidget& content = *area.widget();
    if (QLayout* layout = content.layout()) layout->activate();
    content.resize(content.size().expandedTo(content.sizeHint())); // as the area itself would do, but later
    area.ensureWidgetVisible(&part, margin, margin);
}

/// Gives the keyboard to a widget, and brings it into view with its name or its error. Qt does so for Tab
/// only.
inline void leadTo(QWidget& widget) {
    widget.setFocus(Qt::OtherFocusReason);
    for (QWidget* around = widget.parentWidget(); around; around = around->parentWidget())
        if (auto* area = qobject_cast<QScrollArea*>(around)) return scrollTo(*area, widget, 40);
}

} // namespace tidewell
