#include "app/shell/FrontScreen.h"

#include "app/shell/ScrollArea.h"
#include "app/shell/Tile.h"

#include <QEvent>
#include <QPainterPath>
#include <QScrollArea>
#include <QTimer>
#include <cmath>
#include <numbers>

namespace tidewell {

namespace {

constexpr int edgeHeight = 4;
constexpr int pageMargin = 16;

class FrontPanel final : public QWidget {
    void paintEvent(QPaintEvent*) override {
        const ThemeColors& colors = AppTheme::colors();
        QPainter painter(this);
        paintTile(painter, rect(),
                  {colors.panel, colors.panel, colors.accent, edgeHeight, size::panelRadius});
    }
};

/// As high as its fields, unless the window is lower. Then it still shows the one that has the keyboard.
class Fields final : public QScrollArea {
    QSize sizeHint() const override { return widget()->sizeHint(); }
    QSize minimumSizeHint() const override { return {0, std::min(120, sizeHint().height())}; }
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (watched == widget() && event->type() == QEvent::LayoutRequest) updateGeometry();
        return QScrollArea::eventFilter(watched, event);
    }
    void resizeEvent(QResizeEvent* event) override {
        QScrollArea::resizeEvent(event);
        // Later, when all fields have found their places.
        QTimer::singleShot(0, this, [this] {
            const QWidget* focus = window()->focusWidget();
            if (focus && isAncestorOf(focus)) bringIntoView(*focus);
        });
    }
};

struct Wave {
    double level;
    double length;
    double phase;
};

QPainterPath sea(const QSize& size, const Wave& wave) {
    constexpr double height = 8;
    constexpr int step = 16;
    QPainterPath path;
    path.moveTo(0, size.height());
    for (int x = 0; x <= size.width() + step; x += step) {
        const double angle = 2 * std::numbers::pi * (x - wave.phase) / wave.length;
        path.lineTo(x, wave.level - height * std::cos(angle));
    }
    path.lineTo(size.width() + step, size.height());
    return path;
}

} // namespace

FrontScreen::FrontScreen(const Look& look)
    : look_(look),
      panel_(new FrontPanel),
      top_(new QVBoxLayout),
      fields_(new QVBoxLayout),
      buttons_(new QVBoxLayout),
      bottom_(new QVBoxLayout) {
    auto* sheet = new QWidget;
    sheet->setLayout(fields_);
    fields_->setContentsMargins(look.padding, look.spaceInside, look.padding, 0);
    fields_->setSpacing(0);
    auto* scroll = new Fields;
    scroll->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    makePlain(*scroll, sheet);

    panel_->setFixedWidth(look.panelWidth);
    auto* column = new QVBoxLayout(panel_);
    column->setContentsMargins(0, 0, 0, 24 + edgeHeight);
    column->setSpacing(0);
    column->addWidget(scroll);
    column->addLayout(buttons_);
    buttons_->setContentsMargins(look.padding, 0, look.padding, 0);
    buttons_->setSpacing(0);
    top_->setSpacing(0);

    auto* page = new QVBoxLayout(this);
    page->setContentsMargins(pageMargin, pageMargin, pageMargin, pageMargin);
    page->setSpacing(0);
    page->addStretch(look.spaceAbove);
    page->addLayout(top_);
    page->addWidget(panel_, 0, Qt::AlignHCenter);
    page->addStretch(look.spaceBelow);
    page->addLayout(bottom_);
}

void FrontScreen::resizeEvent(QResizeEvent*) {
    panel_->setFixedWidth(std::min(look_.panelWidth, width() - 2 * pageMargin));
}

void FrontScreen::paintEvent(QPaintEvent*) {
    const ThemeColors& colors = AppTheme::colors();
    QPainter painter(this);
    painter.fillRect(rect(), colors.ground);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(sea(size(), {height() * look_.farSea, 1250, 60}), colors.seaFar);
    painter.fillPath(sea(size(), {height() * look_.nearSea, 900, 830}), colors.seaNear);
}

AppIcon::AppIcon(int size) {
    setFixedSize(size, size);
}

void AppIcon::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    applicationIcon().paint(&painter, rect());
}

} // namespace tidewell
