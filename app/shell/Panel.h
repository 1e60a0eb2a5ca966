#pragma once

#include "app/shell/Button.h"
#include "app/shell/Label.h"
#include "app/shell/Sheet.h"

#include <QVBoxLayout>

class QScrollArea;

namespace tidewell {

/// A sheet over the page: title, content, and buttons that always show. Only what is between them scrolls.
///
/// Return presses the main button, Escape cancels.
class Panel : public Sheet {
  public:
    explicit Panel(const QString& title, int width = 672);

    using Color = QColor ThemeColors::*;
    void setEdge(Color color);
    /// In the colour of a server.
    void setEdge(std::string_view serverColor);
    int preferredWidth() const override { return width_; }
    int preferredHeight(int width) const override;
    QWidget* firstInput() const override { return main_; }

    /// What the main button and Escape do, unless something better is known.
    virtual void accept() { close(); }
    virtual void cancel() { close(); }

  protected:
    QVBoxLayout& content() { return *content_; }
    Button& setMain(const QString& text, Button::Kind kind = Button::Kind::main);
    Button& addButton(const QString& text);
    Button& addCancel();
    void setTitle(const QString& title);
    /// For titles that must be read to their end.
    void wrapTitle();

    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

  private:
    int headerHeight(int width) const;

    const int width_;
    Color edge_ = &ThemeColors::accent;
    std::optional<std::string> serverEdge_;
    Label* title_;
    QScrollArea* scroll_;
    QVBoxLayout* content_;
    QHBoxLayout* buttons_;
    Button* main_ = nullptr;
};

} // namespace tidewell
