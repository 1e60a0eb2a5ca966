#pragma once

#include "engine/interaction/TerminalFindBar.h"
#include "platform/qt/WidgetRole.h"

#include <QCheckBox>
#include <QLineEdit>

class QHBoxLayout;

namespace cobaltine {

/// The find bar that every terminal view has unless its host brings another one.
class TerminalFindBarView final : public TerminalFindBar {
  public:
    explicit TerminalFindBarView(QWidget* parent = nullptr);

    /// A line that was copied whole brings its break along, and no match holds one.
    std::string searchText() const override {
        return searchField_->text().remove(u'\r').remove(u'\n').toStdString();
    }
    void setSearchText(const std::string& text) override {
        searchField_->setText(QString::fromStdString(text));
    }
    SearchOptions searchOptions() const override;
    void focusSearchField() override;
    void setFindStatus(const TerminalFindStatus& status) override;
    QSize sizeHint() const override;

    /// A property of the field, true while it holds what can't be found. The application's style may show it.
    static constexpr const char* invalid = "invalid";

  protected:
    /// Tab goes round between the field and the options. The buttons have keys of their own.
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

  private:
    QCheckBox* addOption(QHBoxLayout& row, const char* title, const char* toolTip);

    QLineEdit* searchField_;
    QWidget* problem_;
    platform::Voice match_{*this};
    QCheckBox* caseSensitive_;
    QCheckBox* regex_;
    QCheckBox* wholeWord_;
};

} // namespace cobaltine
