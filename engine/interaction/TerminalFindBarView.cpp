#include "engine/interaction/TerminalFindBarView.h"

#include "engine/interaction/EngineText.h"

#include <QAbstractButton>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QPainter>
#include <algorithm>
#include <functional>

namespace cobaltine {

using Direction = SearchService::Direction;

namespace {

constexpr int widestBar = 520;
constexpr int usualField = 200; ///< narrower only where the view is

/// A sign of a few lines, which is sharp at every scale.
class SignButton final : public QAbstractButton {
  public:
    SignButton(std::vector<QLineF> sign, const char* label) : sign_(std::move(sign)) {
        setToolTip(engineText(label));
        setAccessibleName(toolTip());
        setFocusPolicy(Qt::NoFocus);
        setAttribute(Qt::WA_Hover);
        setFixedSize(24, 24);
    }

  private:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        QColor color = palette().color(QPalette::WindowText);
        if (underMouse() || isDown()) {
            QColor ground = color;
            ground.setAlphaF(isDown() ? 0.2F : 0.1F);
            painter.setPen(Qt::NoPen);
            painter.setBrush(ground);
            painter.drawRoundedRect(rect(), 5, 5);
        }
        painter.setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap));
        painter.drawLines(sign_.data(), static_cast<int>(sign_.size()));
    }

    const std::vector<QLineF> sign_;
};

} // namespace

TerminalFindBarView::TerminalFindBarView(QWidget* parent)
    : TerminalFindBar(parent), searchField_(new QLineEdit) {
    searchField_->setPlaceholderText(engineText("Find"));
    searchField_->setAccessibleName(engineText("Find"));
    connect(searchField_, &QLineEdit::textEdited, this, [this] {
        if (findBarDelegate) findBarDelegate->findBarSearchTextChanged(*this);
    });
    setFocusProxy(searchField_);
    setMaximumWidth(widestBar);

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(8, 6, 8, 6);
    row->setSpacing(6);
    row->addWidget(searchField_, 1);
    const auto addButton = [&](std::vector<QLineF> sign, const char* label, std::function<void()> action) {
        auto* button = new SignButton(std::move(sign), label);
        connect(button, &QAbstractButton::clicked, this, std::move(action));
        row->addWidget(button);
    };
    const auto find = [this](Direction direction) {
        return [this, direction] {
            if (findBarDelegate) findBarDelegate->findBar(*this, direction);
        };
    };
    addButton({{7, 14.5, 12, 9.5}, {12, 9.5, 17, 14.5}}, "Previous", find(Direction::previous));
    addButton({{7, 9.5, 12, 14.5}, {12, 14.5, 17, 9.5}}, "Next", find(Direction::next));
    caseSensitive_ = addOption("Aa", "Case Sensitive");
    regex_ = addOption(".*", "Regex");
    wholeWord_ = addOption("Word", "Whole Word");
    addButton({{8, 8, 16, 16}, {16, 8, 8, 16}}, "Close", [this] {
        if (findBarDelegate) findBarDelegate->findBarClose(*this);
    });
}

QCheckBox* TerminalFindBarView::addOption(const char* title, const char* toolTip) {
    auto* option = new QCheckBox(engineText(title));
    option->setToolTip(engineText(toolTip));
    option->setAccessibleName(engineText(toolTip));
    option->setFocusPolicy(Qt::NoFocus);
    connect(option, &QCheckBox::toggled, this, [this] {
        if (findBarDelegate) findBarDelegate->findBarOptionsChanged(*this);
    });
    layout()->addWidget(option);
    return option;
}

QSize TerminalFindBarView::sizeHint() const {
    const QSize whole = TerminalFindBar::sizeHint();
    return {whole.width() + std::max(usualField - searchField_->sizeHint().width(), 0), whole.height()};
}

SearchOptions TerminalFindBarView::searchOptions() const {
    return {.caseSensitive = caseSensitive_->isChecked(),
            .regex = regex_->isChecked(),
            .wholeWord = wholeWord_->isChecked()};
}

void TerminalFindBarView::focusSearchField() {
    searchField_->setFocus();
    searchField_->selectAll();
}

void TerminalFindBarView::keyPressEvent(QKeyEvent* event) {
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (findBarDelegate)
            findBarDelegate->findBar(*this, event->modifiers().testFlag(Qt::ShiftModifier)
                                                ? Direction::previous
                                                : Direction::next);
        return;
    case Qt::Key_Escape:
        if (findBarDelegate) findBarDelegate->findBarClose(*this);
        return;
    default: TerminalFindBar::keyPressEvent(event);
    }
}

void TerminalFindBarView::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    QColor edge = palette().color(QPalette::WindowText);
    edge.setAlphaF(0.25F);
    painter.setPen(edge);
    painter.setBrush(palette().color(QPalette::Window));
    painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 8, 8);
}

} // namespace cobaltine
