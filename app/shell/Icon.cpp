#include "app/shell/Icon.h"

#include <QIconEngine>
#include <QPainter>
#include <QSvgRenderer>
#include <functional>
#include <map>
#include <memory>
#include <utility>

namespace tidewell {

namespace {

constexpr const char* paths[] = {
    "M3 4h14v5H3zM3 11h14v5H3zM6 6.5h.01M6 13.5h.01",
    "M7 17a4 4 0 100-8 4 4 0 000 8zM10 10l7-7M13.5 6.5L16 9",
    "M3 5h14M3 10h9M3 15h12",
    "M2.5 4h15v12h-15zM6 8l2.5 2L6 12M10.5 12H14",
    "M9 15A6 6 0 109 3a6 6 0 000 12zM13.5 13.5L17 17",
    "M10 4v12M4 10h12",
    "M10 3v9M6.5 8.5L10 12l3.5-3.5M3 13v4h14v-4",
    "M4.5 10h.01M10 10h.01M15.5 10h.01",
    "M3 10h9M8.5 6.5L12 10l-3.5 3.5M12 3.5h5v13h-5",
    "M4 4v5a4 4 0 004 4h8M12.5 9.5L16 13l-3.5 3.5",
    "M10 16V5M5.5 9.5L10 5l4.5 4.5",
    "M16.5 8a7 7 0 00-12.5-1L3 8.5M3 4v4.5h4.5M3.5 12a7 7 0 0012.5 1l1-1.5M17 16v-4.5h-4.5",
    "M16 10a6 6 0 11-1.8-4.3L16 7.5M16 3v4.5h-4.5",
    "M4.5 9h11v8h-11zM7 9V6a3 3 0 016 0v3",
    "M3 6h7M14 6h3M3 14h3M10 14h7M12 8a2 2 0 100-4 2 2 0 000 4zM8 16a2 2 0 100-4 2 2 0 000 4z",
    "M5.5 5.5l9 9M14.5 5.5l-9 9",
    "M4 10.5l4 4L16 6",
    "M6 8l4 4 4-4",
    "M7 7h9v9H7zM13 7V4H4v9h3",
    "M16 4v5a3 3 0 01-3 3H4M7.5 8.5L4 12l3.5 3.5",
    "M10 3l8 14H2zM10 8v4M10 14.5h.01",
    "M7 2.5h6L17.5 7v6L13 17.5H7L2.5 13V7zM10 6v5M10 14h.01",
};

std::unique_ptr<QSvgRenderer> makeRenderer(Icon icon, const QColor& color) {
    const char* width = icon == Icon::more ? "2.2" : "1.5";
    const QString svg =
        QStringLiteral("<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 20 20'>"
                       "<path fill='none' stroke='%1' stroke-width='%2' stroke-linecap='round' "
                       "stroke-linejoin='round' d='%3'/></svg>")
            .arg(color.name(), QLatin1String(width), QLatin1String(paths[static_cast<std::size_t>(icon)]));
    return std::make_unique<QSvgRenderer>(svg.toUtf8());
}

/// Draws an icon anew at each size.
class IconEngine final : public QIconEngine {
  public:
    using Draw = std::function<void(QPainter&, const QRect&, QIcon::Mode)>;
    explicit IconEngine(Draw draw) : draw_(std::move(draw)) {}

    void paint(QPainter* painter, const QRect& place, QIcon::Mode mode, QIcon::State) override {
        draw_(*painter, place, mode);
    }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override {
        QPixmap picture(size);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        draw_(painter, QRect({}, size), mode);
        return picture;
    }
    QIconEngine* clone() const override { return new IconEngine(*this); }

  private:
    Draw draw_;
};

} // namespace

void paintIcon(QPainter& painter, Icon icon, const QRectF& place, const QColor& color) {
    static std::map<std::pair<Icon, QRgb>, std::unique_ptr<QSvgRenderer>> renderers;
    auto& renderer = renderers[{icon, color.rgb()}];
    if (!renderer) renderer = makeRenderer(icon, color);
    painter.save();
    painter.setOpacity(painter.opacity() * color.alphaF());
    renderer->render(&painter, place);
    painter.restore();
}

QIcon qIcon(Icon icon, const QColor& color) {
    return QIcon(new IconEngine([icon, color](QPainter& painter, const QRect& place, QIcon::Mode mode) {
        QColor shown = color;
        if (mode == QIcon::Disabled) shown.setAlphaF(0.5F);
        paintIcon(painter, icon, place, shown);
    }));
}

// Qt would read the file by itself, but only with a plugin that may not be installed.
QIcon applicationIcon() {
    return QIcon(new IconEngine([](QPainter& painter, const QRect& place, QIcon::Mode) {
        static QSvgRenderer renderer(QStringLiteral(":/tidewell.svg"));
        renderer.render(&painter, place);
    }));
}

} // namespace tidewell
