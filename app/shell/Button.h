#pragma once

#include "app/shell/Icon.h"

#include <QAbstractButton>
#include <optional>

namespace tidewell {

/// A button of the program: a tile that sinks when it is pressed, or something flat.
///
/// Its text is shown as it stands, and is its name for screen readers.
class Button : public QAbstractButton {
  public:
    enum class Kind {
        main, ///< what Return does
        plain,
        danger,  ///< does what can't be undone
        warning, ///< leads to a question about such a thing
        flat,    ///< without a tile until the pointer is over it
        link,
    };

    Button(Kind kind, const QString& text, QWidget* parent = nullptr);
    Button(Kind kind, const QString& text, Icon icon, QWidget* parent = nullptr);
    /// A sign alone. The name says what it does, and shows as a tool tip.
    Button(Icon icon, const QString& name, QWidget* parent = nullptr);

    void setText(const QString& text);
    /// Keeps only the sign.
    void setCompact(bool isCompact);
    /// Something runs: the button can't be pressed, keeps its size and the keyboard, and says what. Without a
    /// text it is over.
    void setBusy(const QString& text);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

  protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool event(QEvent* event) override;
    bool focusNextPrevChild(bool next) override;

  private:
    bool isTile() const { return kind_ != Kind::flat && kind_ != Kind::link; }
    QFont textFont() const;
    /// Returns the place of the text.
    QRect paintGround(QPainter& painter) const;
    QColor textColor() const;

    Kind kind_;
    QString text_;
    std::optional<Icon> icon_;
    bool isCompact_ = false;
    QString textBefore_;
};

} // namespace tidewell
