#pragma once

#include "engine/frames/TerminalSnapshot.h"
#include "engine/model/Position.h"
#include "platform/PixelRect.h"

#include <QPoint>
#include <QString>
#include <cstdint>
#include <vector>

namespace cobaltine {

/// What a view shows as one text, for screen readers: rows that wrap are one line. Offsets count UTF-16
/// units, as everywhere in Qt.
class ScreenText {
  public:
    ScreenText() = default;
    explicit ScreenText(const TerminalSnapshot& snapshot);

    const QString& text() const { return text_; }
    int caret() const { return caret_; } ///< -1 while it is out of view

    struct Range {
        int start = 0;
        int end = 0;

        bool operator==(const Range&) const = default;
    };
    /// One for each row of a block.
    const std::vector<Range>& selection() const { return selection_; }

    Position position(int offset) const;         ///< in the terminal's buffer
    platform::PixelRect cells(int offset) const; ///< in the view's picture
    int offsetAt(QPoint pixel) const;            ///< -1 where no character is

    struct Change {
        int offset = 0;
        QString removed;
        QString inserted;

        bool operator==(const Change&) const = default;
    };
    /// What leads here from an earlier text, but for a line break at its start. Rows that have only moved
    /// aren't told anew.
    std::vector<Change> changesSince(const ScreenText& before) const;

  private:
    /// Of one unit of the text.
    struct Cell {
        std::int64_t column = 0;
        int left = 0; ///< in device pixels, like the width
        int width = 0;
    };
    struct Row {
        int start = 0;
        int end = 0;
    };

    void addRow(const TerminalSnapshot::Row& row, std::int64_t length, int cellWidth);
    std::size_t rowOf(int offset) const;
    int offsetIn(std::size_t row, std::int64_t column) const;
    QStringView rowText(std::size_t row) const;
    std::size_t rowsGoneSince(const ScreenText& before) const;

    QString text_;
    std::vector<Cell> cells_; ///< the last one belongs to the end of the text
    std::vector<Row> rows_;
    std::int64_t firstRow_ = 0; ///< of the buffer
    int rowHeight_ = 1;
    int caret_ = -1;
    std::vector<Range> selection_;
};

} // namespace cobaltine
