/*
 * Restyles Qt's stock widgets by answering the questions that Qt puts to a style, and hands on to
 * Fusion what it has no answer of its own for. The draw methods pick a paint helper by element,
 * and the helpers read AppTheme::colors() at each call, so a repaint is enough after a change of
 * theme. Measuring and painting have to agree: the same paddings go into sizeFromContents, the
 * rectangles for text and the helpers. Two marks reach the painting from outside, the property
 * that setInvalid writes and the attribute that looksDisabled reads.
 */
#include "app/shell/AppStyle.h"

#include "app/shell/AppTheme.h"
#include "app/shell/Icon.h"
#include "app/shell/Tile.h"
#include "engine/interaction/TerminalFindBarView.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGuiApplication>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPainterPath>
#include <QScrollArea>
#include <QScrollBar>
#include <QStyleFactory>
#include <QStyleOption>

namespace tidewell {

namespace {

constexpr const char* invalid = cobaltine::TerminalFindBarView::invalid; // the engine's field, too
constexpr int fieldPadding = 12;
// The 20 px arrow with 8 px on either side: it covers the pixels from 28 to 9 before the right
// edge, and the text ends 36 before it.
constexpr int arrowSpace = 36;
constexpr int choiceIndent = 7; // more than Qt's own
constexpr int scrollBarWidth = 12;

// A widget that is disabled merely because its parent is counts as enabled here, so it keeps its
// look. Without a widget the state alone decides.
bool looksEnabled(const QStyleOption& option, const QWidget* widget) {
    return option.state & QStyle::State_Enabled || (widget && !looksDisabled(*widget));
}

// An invalid field shows its red border even with the focus, and either state makes the border 2
// px wide. On a field that looks disabled the line colour replaces both.
void paintField(QPainter& painter, const QRect& place, const QStyleOption& option, const QWidget* widget) {
    const ThemeColors& colors = AppTheme::colors();
    const bool isEnabled = looksEnabled(option, widget);
    const bool isInvalid = widget && widget->property(invalid).toBool();
    const bool hasFocus = option.state & QStyle::State_HasFocus;
    const qreal width = isInvalid || hasFocus ? 2 : 1;
    const QColor border = isInvalid ? colors.danger : hasFocus ? colors.accent : colors.fieldBorder;

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(isEnabled ? border : colors.line, width));
    painter.setBrush(isEnabled ? colors.input : colors.panel);
    // The pen straddles the path, so the path moves in by half its width to keep the border inside
    // the place. A 2 px border gives an inset of 1 and a path radius of 7, and the outer edge
    // keeps the radius of 8.
    const qreal inset = width / 2;
    painter.drawRoundedRect(QRectF(place).adjusted(inset, inset, -inset, -inset), size::radius - inset,
                            size::radius - inset);
    painter.restore();
}

/// The field of an editable choice is a part of the choice.
bool isPartOfChoice(const QWidget* widget) {
    // Looks at the direct parent alone. A field without a parent is no part of a choice, since
    // qobject_cast turns null into null.
    return widget && qobject_cast<const QComboBox*>(widget->parentWidget());
}

/// The list that it opens.
bool isListOfChoice(const QWidget* widget) {
    // Asked by name, because the class is private to Qt.
    return widget && widget->inherits("QComboBoxListView");
}

// The tick is drawn over the box, so it comes last. A box that is on but disabled gets the pale
// ground of an unused field and a grey tick instead of the white one.
void paintCheckBox(QPainter& painter, const QStyleOption& option, const QWidget* widget) {
    const ThemeColors& colors = AppTheme::colors();
    const bool isEnabled = looksEnabled(option, widget);
    const bool isOn = option.state & QStyle::State_On;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(!isEnabled ? colors.line : isOn ? colors.fill : colors.fieldBorder, 1));
    painter.setBrush(isOn && isEnabled ? colors.fill : isEnabled ? colors.input : colors.panel);
    painter.drawRoundedRect(QRectF(option.rect).adjusted(0.5, 0.5, -0.5, -0.5), 4.5, 4.5);
    painter.restore();
    if (isOn) paintIcon(painter, Icon::check, option.rect, isEnabled ? QColor(Qt::white) : colors.text3);
}

// An item covers the bar's ground, so it has to paint both the ground and its piece of the line at
// the bottom. The fill leaves out the last row of pixels for that line, which paintMenuBarGround
// continues at the same height beside the items.
void paintMenuBarItem(QPainter& painter, const QStyleOptionMenuItem& item) {
    const ThemeColors& colors = AppTheme::colors();
    const bool isEnabled = item.state & QStyle::State_Enabled;
    const bool isOpen = isEnabled && item.state & (QStyle::State_Selected | QStyle::State_Sunken);
    painter.fillRect(item.rect.adjusted(0, 0, 0, -1), isOpen ? colors.water : colors.side);
    paintLine(painter, {item.rect.left(), item.rect.bottom(), item.rect.width(), 1});
    painter.setPen(isEnabled ? colors.text1 : colors.text3);
    painter.drawText(item.rect, Qt::AlignCenter | Qt::TextHideMnemonic, item.text);
}

void paintMenuBarGround(QPainter& painter, const QRect& place) {
    painter.fillRect(place, AppTheme::colors().side);
    paintLine(painter, {place.left(), place.bottom(), place.width(), 1});
}

// Paints from the back to the front: the ground of the chosen item, the sign at the left, the
// arrow of a submenu, the text and last the shortcut. A separator is a line alone and ends early.
void paintMenuItem(QPainter& painter, const QStyleOptionMenuItem& item) {
    const ThemeColors& colors = AppTheme::colors();
    if (item.menuItemType == QStyleOptionMenuItem::Separator) {
        paintLine(painter, {item.rect.left() + 8, item.rect.center().y(), item.rect.width() - 16, 1});
        return;
    }
    const bool isEnabled = item.state & QStyle::State_Enabled;
    if (isEnabled && item.state & QStyle::State_Selected)
        paintChosen(painter, item.rect.adjusted(4, 0, -4, 0), 6);

    const QColor& color = isEnabled ? colors.text1 : colors.text3;
    const QRect signPlace(item.rect.left() + 12, item.rect.center().y() - 9, size::icon, size::icon);
    int left = item.rect.left() + 16;
    // Both values speak for the whole menu, so its texts stay in one column even where an item has
    // no sign. The text then starts 40 px from the left (12 + 19 + 9) instead of 16.
    if (item.menuHasCheckableItems || item.maxIconWidth > 0) left = signPlace.right() + 9;
    // The tick and the icon share one place, and a checked item shows the tick.
    if (item.checked)
        paintIcon(painter, Icon::check, signPlace, color);
    else if (!item.icon.isNull())
        item.icon.paint(&painter, signPlace);
    // The quarter turn goes around the arrow's own centre, hence the rectangle centred on the
    // origin. The commas keep all five calls under the one condition, and restore() takes the turn
    // back before the text is drawn.
    if (item.menuItemType == QStyleOptionMenuItem::SubMenu)
        painter.save(), painter.translate(item.rect.right() - 16, item.rect.center().y() + 0.5),
            painter.rotate(-90), paintIcon(painter, Icon::down, {-10, -10, 20, 20}, color), painter.restore();

    // Qt puts the shortcut behind a tab in the text. Without a tab there is one part, and the
    // method ends after drawing it.
    const QStringList parts = item.text.split(QLatin1Char('\t'));
    painter.setPen(color);
    painter.setFont(item.font);
    const QRect text(left, item.rect.top(), item.rect.right() - 16 - left, item.rect.height());
    painter.drawText(text, Qt::AlignVCenter | Qt::TextSingleLine | Qt::TextHideMnemonic, parts.front());
    if (parts.size() < 2) return;
    painter.setPen(colors.text3);
    // The shortcut shares the rectangle of the text and is set against its right side; the gap
    // between them comes from the extra width in sizeFromContents.
    painter.drawText(text, Qt::AlignVCenter | Qt::AlignRight | Qt::TextSingleLine, parts.back());
}

// A region consists of whole pixels, so its corners are stepped. It serves as the mask of a menu,
// with the radius of buttons and fields.
QRegion roundedRegion(const QRect& place) {
    QPainterPath path;
    path.addRoundedRect(place, size::radius, size::radius);
    return QRegion(path.toFillPolygon().toPolygon());
}

/// Pages keep room for the bar at their side, so that nothing moves when it comes.
bool isOverPage(const QWidget* bar) {
    // Qt puts a scroll bar into a container inside the scroll area, so the area is the
    // grandparent. Lists and text fields scroll without a QScrollArea and give false.
    return bar && bar->parentWidget() &&
           qobject_cast<const QScrollArea*>(bar->parentWidget()->parentWidget());
}

// Draws the handle alone, with no groove, so what lies below the bar shows through. Of a bar 12 px
// wide the inset leaves 6, and the radius of 3 makes the ends half circles.
void paintScrollBar(QPainter& painter, const QStyleOptionSlider& bar, QRect handle) {
    QColor color = AppTheme::colors().text3;
    const bool isActive = bar.state & (QStyle::State_MouseOver | QStyle::State_Sunken);
    color.setAlphaF(isActive ? 1 : 0.8F);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    handle.adjust(3, 3, -3, -3);
    painter.drawRoundedRect(handle, 3, 3);
    painter.restore();
}

// Draws the frame and the arrow. The text follows from paintChoiceText, because Qt asks for the
// label of a choice separately.
void paintChoice(QPainter& painter, const QStyleOptionComboBox& choice, const QWidget* widget) {
    paintField(painter, choice.rect, choice, widget);
    // In a choice 36 px high center().y() is 17, so the arrow covers the rows 8 to 27 and has 8
    // free above and below.
    const QRect arrow(choice.rect.right() - 27, choice.rect.center().y() - 9, size::icon, size::icon);
    const bool isEnabled = looksEnabled(choice, widget);
    paintIcon(painter, Icon::down, arrow, isEnabled ? AppTheme::colors().text2 : AppTheme::colors().line);
}

void paintChoiceText(QPainter& painter, const QStyleOptionComboBox& choice) {
    // The field inside an editable choice draws the text itself; drawing it here would double it.
    if (choice.editable) return;
    QRect place = choice.rect.adjusted(fieldPadding + 1, 0, -arrowSpace, 0);
    if (!choice.currentIcon.isNull()) {
        const QSize icon = choice.iconSize;
        choice.currentIcon.paint(&painter,
                                 QRect({place.left(), place.center().y() - icon.height() / 2 + 1}, icon));
        // Moving the left edge also narrows the place, so the text is shortened to what the icon
        // leaves.
        place.setLeft(place.left() + icon.width() + 8);
    }
    painter.setPen(choice.state & QStyle::State_Enabled ? AppTheme::colors().text1
                                                        : AppTheme::colors().text3);
    // Shortening in the middle keeps the beginning and the end of a long text readable.
    painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine,
                     choice.fontMetrics.elidedText(choice.currentText, Qt::ElideMiddle, place.width()));
}

/// Those in the terminal's questions: the program's own pages have a class for them.
void paintButton(QPainter& painter, const QStyleOptionButton& button) {
    const ThemeColors& colors = AppTheme::colors();
    const bool isEnabled = button.state & QStyle::State_Enabled;
    // The text is centred in the rectangle that comes back, not in button.rect, so that it follows
    // the face that was drawn.
    const QRect face = paintPushTile(painter, button.rect,
                                     {.face = colors.panel,
                                      .border = colors.edge,
                                      .isEnabled = isEnabled,
                                      .isDown = bool(button.state & QStyle::State_Sunken),
                                      .isUnderMouse = bool(button.state & QStyle::State_MouseOver)});
    painter.setPen(isEnabled ? colors.text1 : colors.text3);
    painter.drawText(face, Qt::AlignCenter | Qt::TextHideMnemonic, button.text);
}

} // namespace

void setInvalid(QWidget& field, bool isInvalid) {
    // A property that was never set reads as false, so clearing an unmarked field does nothing and
    // causes no repaint.
    if (field.property(invalid).toBool() == isInvalid) return;
    field.setProperty(invalid, isInvalid);
    // Qt does not repaint a widget because a dynamic property of it changed.
    field.update();
}

// Qt sets this attribute on a widget that was disabled itself, not on the children that are
// disabled along with it. isEnabled() gives false for both and could not tell them apart.
bool looksDisabled(const QWidget& widget) {
    return widget.testAttribute(Qt::WA_ForceDisabled);
}

// The proxy takes ownership of the Fusion style.
AppStyle::AppStyle() : QProxyStyle(QStyleFactory::create(QStringLiteral("Fusion"))) {}

// Qt polishes a widget before it is first shown, in time for flags and attributes that its window
// depends on.
void AppStyle::polish(QWidget* widget) {
    QProxyStyle::polish(widget);
    // An opaque widget promises to paint every pixel of its own, but paintScrollBar paints the
    // handle only. With the attribute left on, old pixels would stay around it.
    if (qobject_cast<QScrollBar*>(widget)) widget->setAttribute(Qt::WA_OpaquePaintEvent, false);
    if (isListOfChoice(widget)) static_cast<QAbstractItemView*>(widget)->setTextElideMode(Qt::ElideMiddle);
    if (qobject_cast<QMenu*>(widget)) {
        // A menu draws its own border and round corners, so the window system is asked for neither
        // a frame nor a shadow.
        widget->setWindowFlag(Qt::FramelessWindowHint);
        widget->setWindowFlag(Qt::NoDropShadowWindowHint);
        // Wayland knows no masks, but mixes every window with what is below it.
        widget->setAttribute(Qt::WA_TranslucentBackground,
                             QGuiApplication::platformName().startsWith("wayland"));
    }
}

// A case that returns replaces Fusion's drawing, even where it draws nothing; one that breaks goes
// on to Fusion at the end.
void AppStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                             const QWidget* widget) const {
    switch (element) {
    case PE_PanelLineEdit:
        // The field inside a choice draws no frame, since paintChoice has already drawn one around
        // both.
        if (!isPartOfChoice(widget)) paintField(*painter, option->rect, *option, widget);
        return;
    case PE_Frame:
        if (widget && widget->inherits("QPlainTextEdit"))
            return paintField(*painter, option->rect, *option, widget);
        break;
    case PE_PanelItemViewItem:
        // Other item views keep Fusion's rows. In the list of a choice only the selected row gets
        // a ground.
        if (!isListOfChoice(widget)) break;
        if (option->state & State_Selected) paintChosen(*painter, option->rect, 0);
        return;
    case PE_IndicatorCheckBox: return paintCheckBox(*painter, *option, widget);
    case PE_FrameFocusRect: return; // the ring around the widget shows it
    case PE_PanelMenu:
        // Below the round corners, of which the menu's mask leaves whole pixels only.
        if (!widget || !widget->testAttribute(Qt::WA_TranslucentBackground))
            painter->fillRect(option->rect, AppTheme::colors().edge);
        return paintSheet(*painter, option->rect);
    case PE_FrameMenu: return;
    case PE_PanelTipLabel:
        // Two fills make the border: the whole place in the edge colour, then all but one pixel on
        // each side in the panel colour.
        painter->fillRect(option->rect, AppTheme::colors().edge);
        return painter->fillRect(option->rect.adjusted(1, 1, -1, -1), AppTheme::colors().panel);
    default: break;
    }
    QProxyStyle::drawPrimitive(element, option, painter, widget);
}

// The casts are unchecked and rest on Qt's rule that each element comes with its own type of
// option. Code that calls this by hand has to keep to it as well.
void AppStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                           const QWidget* widget) const {
    switch (element) {
    case CE_PushButton: return paintButton(*painter, *static_cast<const QStyleOptionButton*>(option));
    case CE_MenuBarItem: return paintMenuBarItem(*painter, *static_cast<const QStyleOptionMenuItem*>(option));
    case CE_MenuBarEmptyArea: return paintMenuBarGround(*painter, option->rect);
    case CE_MenuItem: return paintMenuItem(*painter, *static_cast<const QStyleOptionMenuItem*>(option));
    // Nothing to draw, as PE_PanelMenu has already painted the ground of the whole menu.
    case CE_MenuEmptyArea: return;
    case CE_ComboBoxLabel:
        return paintChoiceText(*painter, *static_cast<const QStyleOptionComboBox*>(option));
    case CE_FocusFrame: return paintFocusRing(*painter, option->rect, widget);
    default: QProxyStyle::drawControl(element, option, painter, widget);
    }
}

void AppStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                                  QPainter* painter, const QWidget* widget) const {
    switch (control) {
    case CC_ComboBox: return paintChoice(*painter, *static_cast<const QStyleOptionComboBox*>(option), widget);
    case CC_ScrollBar:
        // The handle comes from the same subControlRect that Qt asks when the mouse is pressed, so
        // what is seen is also what can be grabbed.
        return paintScrollBar(*painter, *static_cast<const QStyleOptionSlider*>(option),
                              subControlRect(control, option, SC_ScrollBarSlider, widget));
    default: QProxyStyle::drawComplexControl(control, option, painter, widget);
    }
}

QRect AppStyle::subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const {
    if (element == SE_LineEditContents && !isPartOfChoice(widget))
        return option->rect.adjusted(fieldPadding - 1, 1, 1 - fieldPadding, -1);
    const QRect place = QProxyStyle::subElementRect(element, option, widget);
    if (!isListOfChoice(widget)) return place;
    // What can be chosen stands below what is.
    if (element == SE_ItemViewItemText) return place.adjusted(choiceIndent, 0, 0, 0);
    // The icon moves as a whole to keep its size, while the text gives up 7 px at its left and
    // keeps its right edge.
    if (element == SE_ItemViewItemDecoration) return place.translated(choiceIndent, 0);
    return place;
}

QRect AppStyle::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                               const QWidget* widget) const {
    // Ends where the arrow's room begins, so that typing in an editable choice does not run under
    // the arrow.
    if (control == CC_ComboBox && part == SC_ComboBoxEditField)
        return option->rect.adjusted(fieldPadding - 1, 2, -arrowSpace, -2);
    if (control == CC_ComboBox && part == SC_ComboBoxListBoxPopup) return option->rect;
    // Divides the bar into the part before the handle, the handle and the part after it. Any other
    // part, such as the arrow buttons, gets an empty rectangle and so does not exist.
    if (control == CC_ScrollBar) {
        const auto& bar = *static_cast<const QStyleOptionSlider*>(option);
        const bool isHorizontal = bar.orientation == Qt::Horizontal;
        const int length = isHorizontal ? bar.rect.width() : bar.rect.height();
        const int range = bar.maximum - bar.minimum;
        // The handle takes the share of the bar that the visible page has of the whole. With a
        // length of 400, a page of 100 and a range of 900 that is 400 * 100 / 1000 = 40. The
        // product is taken in 64 bits because large documents could overflow an int, and max()
        // avoids dividing by zero when range and page are both 0.
        const qint64 wanted = static_cast<qint64>(length) * bar.pageStep / std::max(1, range + bar.pageStep);
        // A handle of less than 32 px would be hard to grab. The lower bound shrinks with the bar,
        // because std::clamp must not get a lower bound above the upper one: a bar of 20 gets a
        // handle of 20.
        const int handle = static_cast<int>(std::clamp<qint64>(wanted, std::min(32, length), length));
        // The handle's start can move over what the handle leaves free. With 400 and 40, position
        // 450 of 900 starts it at 180, and the parts before and after are 180 each.
        const int start = sliderPositionFromValue(bar.minimum, bar.maximum, bar.sliderPosition,
                                                  length - handle, bar.upsideDown);
        const auto piece = [&](int from, int size) {
            return isHorizontal ? QRect(from, 0, size, bar.rect.height())
                                : QRect(0, from, bar.rect.width(), size);
        };
        switch (part) {
        case SC_ScrollBarSlider: return piece(start, handle);
        case SC_ScrollBarGroove: return piece(0, length);
        case SC_ScrollBarSubPage: return piece(0, start);
        case SC_ScrollBarAddPage: return piece(start + handle, length - start - handle);
        default: return {};
        }
    }
    return QProxyStyle::subControlRect(control, option, part, widget);
}

// Heights are fixed rather than taken from the font, so that fields, buttons and choices in one
// row line up. Widths add the room that the painting leaves at the sides: a text of 100 makes a
// field of 124 and a choice of 148.
QSize AppStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                                 const QWidget* widget) const {
    switch (type) {
    case CT_LineEdit:
        if (isPartOfChoice(widget)) break;
        return {contents.width() + 2 * fieldPadding, size::control};
    case CT_PushButton: return {contents.width() + 2 * size::buttonPadding, size::control};
    case CT_ComboBox: return {contents.width() + fieldPadding + arrowSpace, size::control};
    case CT_MenuBar: return {contents.width(), size::menuBar};
    case CT_MenuBarItem: return {contents.width() + 20, size::menuBar};
    case CT_MenuItem: {
        const auto& item = *static_cast<const QStyleOptionMenuItem*>(option);
        // The width hardly matters, since the line is drawn across whatever width the menu gets.
        if (item.menuItemType == QStyleOptionMenuItem::Separator) return {1, 9};
        const int sign = item.menuHasCheckableItems || item.maxIconWidth > 0 ? 28 : 0;
        const int keys = item.text.contains(QLatin1Char('\t')) ? 24 : 0;
        // An item of 120 in a menu with signs and with a shortcut of its own asks for 120 + 32 +
        // 28 + 24 = 204.
        return {contents.width() + 32 + sign + keys, 32};
    }
    case CT_ItemViewItem: {
        const QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        return {size.width(), std::max(size.height(), 32)};
    }
    default: break;
    }
    return QProxyStyle::sizeFromContents(type, option, contents, widget);
}

int AppStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
    switch (metric) {
    case PM_IndicatorWidth:
    case PM_IndicatorHeight: return 18;
    case PM_ScrollBarExtent: return scrollBarWidth;
    // With its whole width as overlap the bar lies over the page and takes no room from it; with 0
    // the view gives up that width.
    case PM_ScrollView_ScrollBarOverlap: return isOverPage(widget) ? scrollBarWidth : 0;
    case PM_MenuBarHMargin: return 8;
    // Without margins and spacing the items of the menu bar touch one another and the bar's edges
    // above and below, so the pieces of the line at the bottom join.
    case PM_MenuBarVMargin:
    case PM_MenuBarPanelWidth:
    case PM_MenuBarItemSpacing:
    case PM_MenuHMargin:
    case PM_MenuPanelWidth:
    case PM_ScrollView_ScrollBarSpacing: return 0;
    case PM_MenuVMargin: return 6;
    // The ring is painted in the rectangle that these margins widen around the widget.
    case PM_FocusFrameHMargin:
    case PM_FocusFrameVMargin: return focusRingMargin;
    case PM_TextCursorWidth: return 2;
    case PM_ToolTipLabelFrameWidth: return 6;
    case PM_DefaultFrameWidth: // the text must not cover the round corners
        if (widget && widget->inherits("QPlainTextEdit")) return 4;
        break;
    default: break;
    }
    return QProxyStyle::pixelMetric(metric, option, widget);
}

int AppStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                        QStyleHintReturn* answer) const {
    switch (hint) {
    case SH_Menu_Mask: // works without a compositor, too
        // The cast gives null when there is no answer to fill or it is of another type; the region
        // is then left alone.
        if (auto* mask = qstyleoption_cast<QStyleHintReturnMask*>(answer))
            mask->region = roundedRegion(option->rect);
        return true;
    // The list opens as a drop-down at the choice instead of as a menu over it.
    case SH_ComboBox_Popup: return false;
    case SH_DialogButtonBox_ButtonsHaveIcons: return false; // they would keep room for them
    case SH_FocusFrame_Mask: return false;                  // it would cut the round corners off
    case SH_FocusFrame_AboveWidget: // such a box ends where its buttons do, and would cut the ring off
        return widget && qobject_cast<const QDialogButtonBox*>(widget->parentWidget());
    case SH_LineEdit_PasswordCharacter: return 0x2022;
    case SH_UnderlineShortcut: return false;
    // A click beside the handle brings it to the mouse instead of moving by one page.
    case SH_ScrollBar_LeftClickAbsolutePosition: return true;
    case SH_MenuBar_AltKeyNavigation: return true;
    case SH_Menu_MouseTracking:
    case SH_MenuBar_MouseTracking: return true;
    // One click only selects; a double click or the keyboard activates.
    case SH_ItemView_ActivateItemOnSingleClick: return false;
    default: return QProxyStyle::styleHint(hint, option, widget, answer);
    }
}

} // namespace tidewell
