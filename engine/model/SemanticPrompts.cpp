#include "engine/model/SemanticPrompts.h"

#include "engine/model/Buffer.h"

#include <algorithm>
#include <limits>

namespace cobaltine {

namespace {

const SemanticMark* find(const BufferLine& line, SemanticPromptKind kind) {
    const auto marks = line.semanticMarks();
    const auto mark = std::ranges::find(marks, kind, &SemanticMark::kind);
    return mark == marks.end() ? nullptr : &*mark;
}

const SemanticMark* findStartMark(const BufferLine& line) {
    const SemanticMark* initial = find(line, SemanticPromptKind::initial);
    return initial ? initial : find(line, SemanticPromptKind::secondary);
}

bool startsGroup(const BufferLine& line, std::uint64_t group) {
    return std::ranges::any_of(line.semanticMarks(), [&](const SemanticMark& mark) {
        return mark.isStart() && mark.group == group;
    });
}

bool holdsOutput(const BufferLine& line) {
    return std::ranges::any_of(line.cells(),
                               [](PackedCell cell) { return cell.content() == SemanticContent::output; });
}

std::int64_t clampedColumn(const BufferLine& line, std::int64_t column) {
    return std::clamp<std::int64_t>(column, 0, line.count() - 1);
}

} // namespace

void SemanticPrompts::interrupt() {
    content = SemanticContent::none;
    input = SemanticInputState::idle;
    clickMode = {};
    usesSpecialCursorKeys = false;
    startLine_ = 0;
}

void SemanticPrompts::reset() {
    interrupt();
    lastGroup_ = 0;
    activeGroup_ = 0;
}

bool SemanticPrompts::isInside(std::int64_t row) const {
    return row >= 0 && row < buffer_.lines().count();
}

const BufferLine& SemanticPrompts::line(std::int64_t row) const {
    return buffer_.lines()[row];
}

void SemanticPrompts::beginGroup(std::int64_t row) {
    if (!isInside(row)) return;
    lastGroup_ = lastGroup_ == std::numeric_limits<std::uint64_t>::max() ? 1 : lastGroup_ + 1;
    activeGroup_ = lastGroup_;
    startLine_ = line(row).renderIdentity();
    startRowHint_ = row;
}

void SemanticPrompts::addMark(SemanticPromptKind kind, std::int64_t row, std::int64_t column) {
    if (!isInside(row)) return;
    BufferLine& line = buffer_.lines()[row];
    line.addSemanticMark({kind, clampedColumn(line, column), activeGroup_});
}

std::optional<std::int64_t> SemanticPrompts::findStartLine() {
    if (startLine_ == 0) return std::nullopt;
    const auto row = buffer_.findRow(startLine_, startRowHint_);
    if (row) startRowHint_ = *row;
    return row;
}

std::optional<std::int64_t> SemanticPrompts::startRow() {
    if (startLine_ == 0) return std::nullopt;
    const auto row = findStartLine();
    return row && findStartMark(line(*row)) ? row : scanForActiveGroup();
}

std::optional<std::int64_t> SemanticPrompts::scanForActiveGroup() {
    const std::int64_t count = buffer_.lines().count();
    const std::int64_t cursorRow = std::clamp<std::int64_t>(buffer_.yBase() + buffer_.y(), 0, count - 1);
    startLine_ = 0;
    const auto isFound = [&](std::int64_t row) {
        if (!startsGroup(line(row), activeGroup_)) return false;
        startLine_ = line(row).renderIdentity();
        startRowHint_ = row;
        return true;
    };
    for (std::int64_t row = cursorRow; row >= 0; --row)
        if (isFound(row)) return row;
    for (std::int64_t row = cursorRow + 1; row < count; ++row)
        if (isFound(row)) return row;
    return std::nullopt;
}

std::optional<SemanticPrompts::StartMark> SemanticPrompts::startMark() {
    const auto row = findStartLine();
    const SemanticMark* mark = row ? findStartMark(line(*row)) : nullptr;
    if (!mark) return std::nullopt;
    return StartMark{startLine_, *mark};
}

std::optional<Position> SemanticPrompts::activeOrigin() {
    const auto row = startRow();
    const SemanticMark* mark = row ? findStartMark(line(*row)) : nullptr;
    if (!mark) return std::nullopt;
    return Position{clampedColumn(line(*row), mark->column), *row};
}

bool SemanticPrompts::isActiveStartRow(std::int64_t row) {
    if (input != SemanticInputState::prompt && input != SemanticInputState::armed) return false;
    return isInside(row) && startRow() == row && startsGroup(line(row), activeGroup_);
}

bool SemanticPrompts::belongsToActiveGroup(std::int64_t row) const {
    if (activeGroup_ == 0 || !isInside(row)) return false;
    return line(row).semanticHardContinuationGroup() == activeGroup_ ||
           continuationGroup(row) == activeGroup_;
}

std::optional<SemanticContent> SemanticPrompts::contentAt(Position position) const {
    if (!isInside(position.row) || position.col < 0 || position.col >= buffer_.cols()) return std::nullopt;
    return line(position.row)[position.col].content();
}

std::optional<std::int64_t> SemanticPrompts::findRow(BufferLine::RenderIdentity identity,
                                                     std::uint64_t recycleGeneration) const {
    const auto row = buffer_.findRow(identity, startRowHint_);
    return row && line(*row).recycleGeneration() == recycleGeneration ? row : std::nullopt;
}

std::vector<SemanticPromptAnchor> SemanticPrompts::anchors(std::int64_t row) const {
    std::vector<SemanticPromptAnchor> anchors;
    if (!isInside(row)) return anchors;
    for (const SemanticMark& mark : line(row).semanticMarks())
        anchors.push_back({{clampedColumn(line(row), mark.column), row}, mark.kind});
    return anchors;
}

/// A secondary prompt counts only where the active prompt began.
std::optional<std::uint64_t> SemanticPrompts::promptGroup(std::int64_t row,
                                                          std::optional<std::int64_t> startRow) const {
    const SemanticMark* mark =
        row == startRow ? findStartMark(line(row)) : find(line(row), SemanticPromptKind::initial);
    return mark ? std::optional(mark->group) : std::nullopt;
}

std::optional<std::uint64_t> SemanticPrompts::continuationGroup(std::int64_t row) const {
    for (const SemanticMark& mark : line(row).semanticMarks())
        if (mark.kind != SemanticPromptKind::initial && mark.group != 0) return mark.group;
    return std::nullopt;
}

std::optional<SemanticPromptKind> SemanticPrompts::rowKind(std::int64_t row) {
    if (!isInside(row)) return std::nullopt;
    const auto start = startRow();
    if (promptGroup(row, start)) return SemanticPromptKind::initial;
    if (continuationGroup(row)) return SemanticPromptKind::continuation;

    // Upwards to the next marked row: either the text only wrapped since then, or every real line start on
    // the way was stamped with that row's group.
    std::optional<std::uint64_t> stamped;
    for (; row > 0; --row) {
        if (!line(row).isWrapped()) {
            const auto group = line(row).semanticHardContinuationGroup();
            if (!group || (stamped && stamped != group)) return std::nullopt;
            stamped = group;
        }
        const auto prompt = promptGroup(row - 1, start);
        const auto marked = prompt ? prompt : continuationGroup(row - 1);
        if (!marked) continue;
        if (stamped && stamped != marked) return std::nullopt;
        return SemanticPromptKind::continuation;
    }
    return std::nullopt;
}

std::optional<RowRange> SemanticPrompts::outputRows(std::int64_t after, std::int64_t before) const {
    std::int64_t first = after + 1;
    while (first < before && !holdsOutput(line(first))) ++first;
    if (first >= before) return std::nullopt;
    std::int64_t last = before - 1;
    while (!holdsOutput(line(last))) --last;
    return RowRange{first, last};
}

std::optional<RowRange> SemanticPrompts::commandOutputRows(std::optional<std::int64_t> promptRow) {
    const auto start = startRow();
    std::int64_t end = buffer_.lines().count();
    if (promptRow) {
        if (!isInside(*promptRow) || !promptGroup(*promptRow, start)) return std::nullopt;
        std::int64_t next = *promptRow + 1;
        while (next < end && !promptGroup(next, start)) ++next;
        return outputRows(*promptRow, next);
    }
    for (std::int64_t row = end - 1; row >= 0; --row) {
        if (!promptGroup(row, start)) continue;
        if (const auto rows = outputRows(row, end)) return rows;
        end = row;
    }
    return std::nullopt;
}

} // namespace cobaltine
