#pragma once

#include "app/shell/AppTheme.h"

#include <QLabel>

namespace tidewell {

/// Plain text in a colour of the theme. A line that is too long is cut, and told by the tool tip.
class Label final : public QLabel {
  public:
    using Color = QColor ThemeColors::*;

    Label(const QString& text, TextSize size, Weight weight, Color color, QWidget* parent = nullptr);
    Label(const QString& text, TextSize size, Color color, QWidget* parent = nullptr)
        : Label(text, size, Weight::regular, color, parent) {}

    void setColor(Color color);
    /// For names and commands, which may differ only at their ends.
    void cutInMiddle() { cut_ = Qt::ElideMiddle; }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    int heightForWidth(int width) const override;

    /// Of a line of text of this size.
    static int lineHeight(TextSize size);

  protected:
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;

  private:
    /// The text with places to break in words that have no room in one line, such as addresses. Qt breaks
    /// only between words, and cuts the rest off.
    QString brokenFor(int width) const;

    TextSize size_;
    Color color_;
    Qt::TextElideMode cut_ = Qt::ElideRight;
};

/// For tool tips, which take what looks like HTML for HTML.
QString asToolTip(const QString& plainText);

} // namespace tidewell
