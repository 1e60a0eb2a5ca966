#include "engine/view/TerminalDebugView.h"

#include "engine/view/TerminalViewParts.h"
#include "platform/Log.h"
#include "platform/Text.h"

#include <QFontDatabase>
#include <QPaintEvent>
#include <QPainter>

#include <algorithm>
#include <ranges>
#include <string>

namespace cobaltine {

namespace {

constexpr int statusTop = 8;
constexpr int statusHeight = 14;

QFont smallFont() {
    QFont font = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    font.setPointSize(8);
    return font;
}

/// One character for each cell, so that nothing is measured while the terminal waits.
QString textOf(const BufferLine& line, std::int64_t cols) {
    const auto cells = line.cells().first(static_cast<std::size_t>(std::min(line.count(), cols)));
    QString text(std::ssize(cells), u' ');
    QChar* const characters = text.data();
    std::vector<std::size_t> longOnes; // that need more than one unit of the text
    for (std::size_t i = 0; i < cells.size(); ++i) {
        const PackedCell cell = cells[i];
        if (!cell.hasCharacter()) continue;
        if (cell.kind() == PackedCell::Kind::scalar && cell.value() < 0xD800)
            characters[i] = QChar(static_cast<char16_t>(cell.value()));
        else
            longOnes.push_back(i);
    }
    for (const std::size_t i : longOnes | std::views::reverse)
        text.replace(static_cast<qsizetype>(i), 1, QString::fromStdString(line.arena()->text(cells[i])));
    return text;
}

TerminalDebugView::Row rowOf(const Buffer& buffer, std::int64_t index) {
    const CircularBufferLineList& lines = buffer.lines();
    const std::int64_t capacity = std::max<std::int64_t>(lines.capacity(), 1);
    const std::int64_t start = lines.startIndex();
    TerminalDebugView::Row row{.logicalIndex = index,
                               .cyclicIndex = (index + start) % capacity,
                               .isDisplayRow = index == buffer.yDisp(),
                               .isBaseRow = index == buffer.yBase(),
                               .physicalText = QStringLiteral("<empty>"),
                               .logicalText = {}};
    const std::int64_t stored = (index - start + capacity) % capacity; // the line at that place
    if (index < capacity && stored < lines.count()) row.physicalText = textOf(lines[stored], buffer.cols());
    if (index < lines.count()) row.logicalText = textOf(lines[index], buffer.cols());
    return row;
}

QString statusOf(const Buffer& buffer) {
    return QString::fromStdString(
        platform::formatted("x: %lld y: %lld yDisp: %lld yBase: %lld clc: %lld startIndex: %lld",
                            static_cast<long long>(buffer.x()), static_cast<long long>(buffer.y()),
                            static_cast<long long>(buffer.yDisp()), static_cast<long long>(buffer.yBase()),
                            static_cast<long long>(buffer.lines().capacity()),
                            static_cast<long long>(buffer.lines().startIndex())));
}

} // namespace

TerminalDebugView::TerminalDebugView(TerminalView& view, QWidget* parent)
    : QWidget(parent), view_(&view), status_(QStringLiteral("WAITING"), this) {
    setFont(smallFont());
    status_.setFont(font());
    view.parts().debug = this;
}

void TerminalDebugView::refresh() {
    if (const std::optional<QString> status = copyRing()) status_.setText(*status);
    update();
}

/// No more than is seen: the terminal waits meanwhile.
std::optional<QString> TerminalDebugView::copyRing() {
    if (!view_) return std::nullopt;
    hasCopy_ = true;
    const int lineHeight = std::max(fontMetrics().height(), 1);
    const std::int64_t room = (height() - statusTop - statusHeight) / lineHeight;
    return view_->parts().locked([&](const Terminal& terminal) {
        const Buffer& buffer = terminal.buffer();
        rows_.clear();
        for (std::int64_t i = 0; i < std::min(room, buffer.lines().maxLength()); ++i)
            rows_.push_back(rowOf(buffer, i));
        return statusOf(buffer);
    });
}

void TerminalDebugView::paintEvent(QPaintEvent* event) {
    if (!hasCopy_) copyRing();
    QPainter painter(this);
    painter.fillRect(event->rect(), Qt::white);
    painter.setPen(Qt::black);
    int baseline = statusTop + statusHeight + fontMetrics().ascent();
    for (const Row& row : rows_) {
        const QString marks = QString(row.isDisplayRow ? u'D' : u' ') + QChar(row.isBaseRow ? u'B' : u' ');
        const QString index = QStringLiteral("%1").arg(row.logicalIndex, 3, 10, QLatin1Char('0'));
        const QString stored = QStringLiteral("%1").arg(row.cyclicIndex, 3, 10, QLatin1Char('0'));
        painter.drawText(0, baseline,
                         "[" + index + ":" + stored + "]" + marks + row.physicalText + "[" + index + "]" +
                             marks + row.logicalText);
        baseline += fontMetrics().height();
    }
}

void TerminalDebugView::resizeEvent(QResizeEvent*) {
    status_.setGeometry(0, statusTop, width(), statusHeight);
    if (hasCopy_) refresh();
}

void printPending(std::string_view text, const QPaintEvent& event) {
    platform::printLine(text);
    for (const QRect& rect : event.region())
        platform::printLine(platform::formatted("   -> (%.1f, %.1f, %.1f, %.1f)", double(rect.x()),
                                                double(rect.y()), double(rect.width()),
                                                double(rect.height())));
}

} // namespace cobaltine
