#pragma once

#include "engine/interaction/TerminalFindBar.h"

#include <QCheckBox>
#include <QLineEdit>

namespace cobaltine {

/// The find bar that every terminal view has unless its host brings another one.
class TerminalFindBarView final : public TerminalFindBar {
  public:
    explicit TerminalFindBarView(QWidget* parent = nullptr);

    std::string searchText() const override { return searchField_->text().toStdString(); }
    void setSearchText(const std::string& text) override {
        searchField_->setText(QString::fromStdString(text));
    }
    SearchOptions searchOptions() const override;
    void focusSearchField() override;
    QSize sizeHint() const override;

  protected:
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

  private:
    QCheckBox* addOption(const char* title, const char* toolTip);

    QLineEdit* searchField_;
    QCheckBox* caseSensitive_;
    QCheckBox* regex_;
    QCheckBox* wholeWord_;
};

} // namespace cobaltine
