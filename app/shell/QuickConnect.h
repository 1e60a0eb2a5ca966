#pragma once

#include "app/shell/ScreenReader.h"
#include "app/shell/Sheet.h"
#include "app/tools/HostSearch.h"

#include <QLineEdit>
#include <QListView>

namespace tidewell {

/// Finds a server by some of its letters, and connects to it.
class QuickConnect final : public Sheet {
  public:
    QuickConnect(std::vector<HostEntry> hosts, std::function<void(const HostEntry&)> connect);

    int preferredWidth() const override { return 560; }
    int preferredHeight(int width) const override;
    std::optional<int> preferredTop() const override { return 72; }
    QWidget* firstInput() const override { return input_; }

  protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

  private:
    class Hits;

    /// Screen readers stay in the field, as the keyboard does: its description tells them what Return opens.
    void choose(const QModelIndex& hit);
    void open(const QModelIndex& hit);
    /// Stands in the place of hits. Empty when there are some.
    QString emptyText() const;

    const std::function<void(const HostEntry&)> connect_;
    Hits* hits_;
    QLineEdit* input_;
    QListView* list_;
    Voice voice_{*this};
};

} // namespace tidewell
