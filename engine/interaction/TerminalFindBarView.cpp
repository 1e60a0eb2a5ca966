#include "engine/interaction/TerminalFindBarView.h"

#include "engine/interaction/EngineText.h"

#include <QAbstractButton>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QPainter>
#include <QVBoxLayout>
#include <algorithm>
#include <functional>
#include <iterator>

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

/// Says below the field why there is no match.
class Problem final : public QWidget {
  public:
    Problem() {
        platform::setRole(*this, QAccessible::Notification);
        hide();
    }

  private:
    QSize sizeHint() const override { return {0, fontMetrics().height()}; }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        const bool isDark = palette().color(QPalette::Window).lightness() < 128;
        painter.setPen(isDark ? QColor(0xF0, 0x8A, 0x7C) : QColor(0xA9, 0x32, 0x26));
        painter.drawText(rect(), Qt::AlignVCenter | Qt::TextSingleLine,
                         fontMetrics().elidedText(accessibleName(), Qt::ElideRight, width()));
    }
};

QString problemOf(const TerminalFindStatus& status) {
    if (std::holds_alternative<TerminalFindStatus::NotFound>(status.value))
        return engineText("Nothing found");
    const auto* message = std::get_if<TerminalFindStatus::Message>(&status.value);
    return message ? QString::fromStdString(*message) : QString();
}

} // namespace

TerminalFindBarView::TerminalFindBarView(QWidget* parent)
    : TerminalFindBar(parent), searchField_(new QLineEdit), problem_(new Problem) {
    searchField_->setPlaceholderText(engineText("Find"));
    searchField_->setAccessibleName(engineText("Find"));
    connect(searchField_, &QLineEdit::textEdited, this, [this] {
        if (findBarDelegate) findBarDelegate->findBarSearchTextChanged(*this);
    });
    setFocusProxy(searchField_);
    setMaximumWidth(widestBar);

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(8, 6, 8, 6);
    column->setSpacing(4);
    auto* row = new QHBoxLayout;
    row->setSpacing(6);
    column->addLayout(row);
    column->addWidget(problem_);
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
    caseSensitive_ = addOption(*row, "Aa", "Case Sensitive");
    regex_ = addOption(*row, ".*", "Regex");
    wholeWord_ = addOption(*row, "Word", "Whole Word");
    addButton({{8, 8, 16, 16}, {16, 8, 8, 16}}, "Close", [this] {
        if (findBarDelegate) findBarDelegate->findBarClose(*this);
    });
}

QCheckBox* TerminalFindBarView::addOption(QHBoxLayout& row, const char* title, const char* toolTip) {
    auto* option = new QCheckBox(engineText(title));
    option->setToolTip(engineText(toolTip));
    option->setAccessibleName(engineText(toolTip));
    option->setFocusPolicy(Qt::TabFocus); // a click leaves the keyboard in the field
    connect(option, &QCheckBox::toggled, this, [this] {
        if (findBarDelegate) findBarDelegate->findBarOptionsChanged(*this);
    });
    row.addSpacing(4); // for the ring around the one with the keyboard
    row.addWidget(option);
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

void TerminalFindBarView::setFindStatus(const TerminalFindStatus& status) {
    const QString problem = problemOf(status);
    problem_->setAccessibleName(problem);
    problem.isEmpty() ? problem_->hide() : platform::announce(*problem_);
    problem_->update();
    searchField_->setAccessibleDescription(problem);
    searchField_->setProperty(invalid, !problem.isEmpty());
    searchField_->update();
    const auto* found = std::get_if<TerminalFindStatus::Found>(&status.value);
    match_.say(found ? QString::fromStdString(found->line) : QString());
}

bool TerminalFindBarView::focusNextPrevChild(bool next) {
    QWidget* const stops[] = {searchField_, caseSensitive_, regex_, wholeWord_};
    const auto place = std::ranges::find(stops, focusWidget()) - stops;
    const auto count = std::ssize(stops);
    stops[(place + (next ? 1 : count - 1)) % count]->setFocus(next ? Qt::TabFocusReason
                                                                   : Qt::BacktabFocusReason);
    return true;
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
