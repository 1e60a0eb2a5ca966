#pragma once

#include "app/shell/Button.h"
#include "app/shell/Label.h"

#include <QVBoxLayout>

namespace tidewell {

/// What one sees before the vault is open: a panel before the sea. The fields scroll when the window is low,
/// the buttons always show.
class FrontScreen : public QWidget {
  protected:
    struct Look {
        int panelWidth;
        int padding;     ///< at the sides of the panel's content
        int spaceInside; ///< above it
        double farSea;   ///< the levels of its two layers, as parts of the height
        double nearSea;
        int spaceAbove; ///< how the free height is shared
        int spaceBelow;
    };
    explicit FrontScreen(const Look& look);

    /// Above the panel, inside it, and below everything.
    QVBoxLayout& top() { return *top_; }
    QVBoxLayout& fields() { return *fields_; }
    QVBoxLayout& buttons() { return *buttons_; }
    QVBoxLayout& bottom() { return *bottom_; }

    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

  private:
    const Look look_;
    QWidget* panel_;
    QVBoxLayout* top_;
    QVBoxLayout* fields_;
    QVBoxLayout* buttons_;
    QVBoxLayout* bottom_;
};

/// The program's icon as a part of a page.
class AppIcon final : public QWidget {
  public:
    explicit AppIcon(int size);

  protected:
    void paintEvent(QPaintEvent* event) override;
};

} // namespace tidewell
