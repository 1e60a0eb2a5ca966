#pragma once

#include "engine/view/TerminalView.h"

#include <QLabel>
#include <QPointer>

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace cobaltine {

/// For developers: shows how the lines of a terminal lie in their ring, anew with every frame.
///
/// Neither view owns the other, and either may go first.
class TerminalDebugView : public QWidget {
  public:
    explicit TerminalDebugView(TerminalView& view, QWidget* parent = nullptr);

    /// The terminal view calls it after each frame.
    void refresh();
    QString status() const { return status_.text(); }

    /// One position of the ring.
    struct Row {
        std::int64_t logicalIndex = 0; ///< from the oldest line on
        std::int64_t cyclicIndex = 0;  ///< where it is stored
        bool isDisplayRow = false;     ///< at the top of the view
        bool isBaseRow = false;        ///< at the top of the live screen
        QString physicalText;          ///< stored at the place with the number of the logical index
        QString logicalText;
    };
    const std::vector<Row>& rows() const { return rows_; }

  protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

  private:
    std::optional<QString> copyRing();

    const QPointer<TerminalView> view_;
    QLabel status_;
    std::vector<Row> rows_; ///< as many as fit
    bool hasCopy_ = false;
};

/// Prints a text, and the rectangles that a widget is being asked to draw.
void printPending(std::string_view text, const QPaintEvent& event);

} // namespace cobaltine
