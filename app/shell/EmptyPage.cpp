#include "app/shell/EmptyPage.h"

#include "app/shell/Label.h"

#include <QPainter>
#include <QVBoxLayout>

namespace tidewell {

namespace {

class Sign final : public QWidget {
  public:
    explicit Sign(Icon icon) : icon_(icon) { setFixedSize(48, 48); }

  private:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        paintIcon(painter, icon_, rect(), AppTheme::colors().accent);
    }

    Icon icon_;
};

} // namespace

EmptyPage::EmptyPage(Icon icon, const QString& title, const QString& text) : buttons_(new QHBoxLayout) {
    auto* column = new QVBoxLayout(this);
    column->setSpacing(0);
    column->addStretch(2);
    column->addWidget(new Sign(icon), 0, Qt::AlignHCenter);
    column->addSpacing(16);
    column->addWidget(new Label(title, TextSize::title, Weight::bold, &ThemeColors::text1), 0,
                      Qt::AlignHCenter);
    column->addSpacing(4);
    column->addWidget(new Label(text, TextSize::body, &ThemeColors::text2), 0, Qt::AlignHCenter);
    column->addSpacing(24);
    buttons_->setSpacing(8);
    buttons_->addStretch();
    buttons_->addStretch();
    column->addLayout(buttons_);
    column->addStretch(3);
}

Button& EmptyPage::addButton(Button::Kind kind, const QString& text, Icon icon) {
    auto* button = new Button(kind, text, icon);
    buttons_->insertWidget(buttons_->count() - 1, button);
    return *button;
}

} // namespace tidewell
