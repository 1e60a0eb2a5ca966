#pragma once

#include <QProxyStyle>

namespace tidewell {

/// Marks a field whose content is wrong: its border turns red.
void setInvalid(QWidget& field, bool isInvalid);

/// Whether the widget is to look as if it could not be used. One that only lies below a panel looks as ever.
bool looksDisabled(const QWidget& widget);

/// Draws Qt's own widgets in the program's look: fields, choices, check boxes, menus and scroll bars.
class AppStyle final : public QProxyStyle {
  public:
    AppStyle();

    void polish(QWidget* widget) override;
    using QProxyStyle::polish;

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override;
    QRect subElementRect(SubElement element, const QStyleOption* option,
                         const QWidget* widget) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override;
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                           const QWidget* widget) const override;
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* answer) const override;
};

} // namespace tidewell
