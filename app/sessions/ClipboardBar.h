#pragma once

#include "app/shell/TimeToSee.h"

#include <QWidget>
#include <functional>

namespace tidewell {

class Label;

/// Asks whether the programs of a tab may read the clipboard. It lies over the upper edge of the terminal and
/// takes no keys, so that nothing typed at that moment is an answer. Two commands of the page answer it, too.
class ClipboardBar final : public QWidget {
  public:
    explicit ClipboardBar(QWidget* parent);

    /// Whose programs ask.
    void setServer(const QString& name);
    std::function<void(bool isAllowed)> answered;
    /// Counts once the question has been seen.
    void answer(bool isAllowed);

  protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;

  private:
    Label* question_;
    TimeToSee timeToSee_;
};

} // namespace tidewell
