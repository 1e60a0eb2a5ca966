/*
 * Lays out a dialog as a header, a scrolling content area and a row of buttons, and paints the
 * tile behind them with a coloured edge at the bottom. The cross, Escape and the button from
 * addCancel() all end in cancel(), while the main button and Return end in accept(). The heights
 * above are shared by the layout, preferredHeight() and paintEvent(), so they have to change
 * together.
 */
#include "app/shell/Panel.h"

#include "app/shell/ScreenReader.h"
#include "app/shell/ScrollArea.h"
#include "app/shell/Tile.h"

#include <QKeyEvent>

namespace tidewell {

namespace {

constexpr int side = 24;
constexpr int smallestHeader = 60;
constexpr int titleMargin = 16;
constexpr int footerHeight = 64;
constexpr int edgeHeight = 4;

} // namespace

Panel::Panel(const QString& title, int width)
    : width_(width),
      title_(new Label(title, TextSize::title, Weight::bold, &ThemeColors::text1)),
      scroll_(new QScrollArea),
      content_(new QVBoxLayout),
      buttons_(new QHBoxLayout) {
    setRole(*this, QAccessible::Dialog);
    setAccessibleName(title);

    auto* header = new QHBoxLayout;
    header->setContentsMargins(side, 0, side - 8, 0);
    header->addWidget(title_, 1);
    auto* cross = new Button(Icon::close, tr("Закрыть"));
    cross->setFocusPolicy(Qt::NoFocus); // Escape does the same
    connect(cross, &Button::clicked, this, [this] { cancel(); });
    header->addWidget(cross);

    auto* sheet = new QWidget;
    content_->setContentsMargins(side, 4, side, 0);
    content_->setSpacing(0);
    sheet->setLayout(content_);
    makePlain(*scroll_, sheet);
    // The least height of an area is more than a question needs below a long title.
    scroll_->setMinimumHeight(1);

    buttons_->setContentsMargins(side, 0, side, 0);
    buttons_->setSpacing(8);
    // The stretch comes first, so buttons added later gather at the right.
    buttons_->addStretch();

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, edgeHeight);
    column->setSpacing(0);
    column->addLayout(header);
    column->addWidget(scroll_, 1);
    column->addLayout(buttons_);
    // A strut sets a least height, not a fixed one, so a wrapped title can still make the header
    // taller.
    header->addStrut(smallestHeader);
    buttons_->addStrut(footerHeight);
}

void Panel::setEdge(Color color) {
    edge_ = color;
    update();
}

void Panel::setEdge(std::string_view serverColor) {
    serverEdge_ = serverColor;
    update();
}

void Panel::setTitle(const QString& title) {
    title_->setText(title);
    setAccessibleName(title);
}

void Panel::wrapTitle() {
    title_->setWordWrap(true);
    title_->setContentsMargins(0, titleMargin, 0, titleMargin);
}

int Panel::headerHeight(int width) const {
    if (!title_->wordWrap()) return smallestHeader;
    // Subtracts the header's side margins and the cross. At a width of 480 that leaves 480 - 24 -
    // 16 = 440, less size::control.
    const int room = width - side - (side - 8) - size::control;
    return std::max(smallestHeader, title_->heightForWidth(room));
}

int Panel::preferredHeight(int width) const {
    const QLayout& layout = *content_;
    // Asks the content's layout, not the scroll area, whose least height of 1 says nothing about
    // what is inside. The total includes the layout's own margins, so the full width goes in.
    const int inner =
        layout.hasHeightForWidth() ? layout.totalHeightForWidth(width) : layout.totalSizeHint().height();
    // With a title that doesn't wrap and content 200 high, this is 60 + 200 + 64 + 4 = 328.
    return headerHeight(width) + inner + footerHeight + edgeHeight;
}

Button& Panel::setMain(const QString& text, Button::Kind kind) {
    // Return in keyPressEvent() follows this pointer, so it acts for the button set last.
    main_ = new Button(kind, text);
    connect(main_, &Button::clicked, this, [this] { accept(); });
    buttons_->addWidget(main_);
    return *main_;
}

Button& Panel::addButton(const QString& text) {
    auto* button = new Button(Button::Kind::plain, text);
    buttons_->addWidget(button);
    return *button;
}

Button& Panel::addCancel() {
    Button& button = addButton(tr("Отмена"));
    connect(&button, &Button::clicked, this, [this] { cancel(); });
    return button;
}

void Panel::paintEvent(QPaintEvent*) {
    const ThemeColors& colors = AppTheme::colors();
    QPainter painter(this);
    // A server colour, once set, takes precedence over the theme colour.
    const QColor& edge = serverEdge_ ? colors.server(*serverEdge_) : colors.*edge_;
    paintTile(painter, rect(), {colors.panel, colors.panel, edge, edgeHeight, size::panelRadius});
    // The line runs along the top of the footer: in a panel 300 high, at 300 - 4 - 64 = 232.
    paintLine(painter, {0, height() - edgeHeight - footerHeight, width(), 1});
}

void Panel::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape) return cancel();
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // While the main button is disabled, Return doesn't accept but goes on to the base class like
    // any other key.
    if (isReturn && main_ && main_->isEnabled()) return accept();
    QWidget::keyPressEvent(event);
}

} // namespace tidewell
