#pragma once

#include "app/shell/Sheet.h"
#include "platform/Notifier.h"

#include <QPointer>
#include <memory>
#include <vector>

namespace tidewell {

/// Lays panels over the page, the latest on top. What is below can neither be reached nor pressed, and gets
/// the keyboard back afterwards.
class PanelLayer final : public QWidget {
  public:
    /// Covers the parent. The page is what gets disabled.
    PanelLayer(QWidget& page, QWidget* parent);

    /// Calls back once the sheet is gone, however that comes.
    void open(std::unique_ptr<Sheet> sheet, std::function<void()> afterwards = nullptr);
    void closeAll();
    /// Whether closing them would lose what somebody typed.
    bool hasEdits() const;
    bool isEmpty() const { return open_.empty(); }
    /// After a sheet has come or gone.
    platform::Notifier<> changed;

  protected:
    void mousePressEvent(QMouseEvent*) override {}
    bool eventFilter(QObject* watched, QEvent* event) override;

  private:
    struct Open {
        QWidget* scrim; ///< over all that lies below the sheet
        Sheet* sheet;
        QPointer<QWidget> focusBefore;
        std::function<void()> afterwards;
    };

    void remove(Sheet* sheet);
    QWidget& below() { return open_.empty() ? page_ : *open_.back().sheet; }
    void place();

    QWidget& page_;
    std::vector<Open> open_;
};

} // namespace tidewell
