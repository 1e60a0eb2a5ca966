#pragma once

#include "app/shell/Button.h"
#include "app/shell/Label.h"

#include <QVBoxLayout>
#include <functional>

class QScrollArea;

namespace tidewell {

/// A sheet over the page: title, content, and buttons that always show. Only what is between them scrolls.
///
/// Return presses the main button, Escape cancels.
class Panel : public QWidget {
  public:
    explicit Panel(const QString& title, int width = 672);

    /// Once, after the panel is done with. Its owner removes it.
    std::function<void()> closed;

    void setEdge(const QColor& color);
    int preferredWidth() const { return width_; }
    /// What the panel would like to have, in this width.
    int preferredHeight(int width) const;
    /// From the top of what it covers. None puts it near the middle.
    virtual std::optional<int> preferredTop() const { return std::nullopt; }
    /// Where one starts typing.
    virtual QWidget* firstInput() const { return main_; }

    /// What the main button and Escape do, unless something better is known.
    virtual void accept() { close(); }
    virtual void cancel() { close(); }

  protected:
    QVBoxLayout& content() { return *content_; }
    Button& setMain(const QString& text, Button::Kind kind = Button::Kind::main);
    Button& addButton(const QString& text);
    void addCancel();
    void setTitle(const QString& title);
    void close();

    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

  private:
    const int width_;
    std::optional<QColor> edge_;
    Label* title_;
    QScrollArea* scroll_;
    QVBoxLayout* content_;
    QHBoxLayout* buttons_;
    Button* main_ = nullptr;
};

} // namespace tidewell
