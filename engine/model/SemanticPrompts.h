#pragma once

#include "engine/model/CircularBufferLineList.h"
#include "engine/model/Position.h"
#include "engine/reports/SemanticPrompt.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace cobaltine {

/// What one screen knows of the shell's prompts: the state of the one being written, and which rows belong to
/// which. Rows are those of the ring; rows outside it belong to nothing.
///
/// Every prompt gets a group number. Marks on its lines carry it, and so do lines that go on with the prompt
/// after a real line break.
class SemanticPrompts {
  public:
    explicit SemanticPrompts(Buffer& buffer) : buffer_(buffer) {}

    SemanticContent content = SemanticContent::none; ///< what newly printed cells are
    SemanticInputState input = SemanticInputState::idle;
    SemanticPromptClickMode clickMode;
    bool usesSpecialCursorKeys = false; ///< for clicks that move the cursor

    /// Forgets the prompt being written; the numbers go on.
    void interrupt();
    /// Forgets everything.
    void reset();

    void beginGroup(std::int64_t row);
    /// 0 when there is none.
    std::uint64_t activeGroup() const { return activeGroup_; }
    /// Marks the row for the active group, at the column or the nearest one on the line.
    void addMark(SemanticPromptKind kind, std::int64_t row, std::int64_t column);

    /// Where the active prompt began, wherever that line is now.
    std::optional<std::int64_t> startRow();
    std::optional<Position> activeOrigin();
    /// Whether the prompt that the user is typing at began on this row.
    bool isActiveStartRow(std::int64_t row);
    /// Whether the row carries the active group.
    bool belongsToActiveGroup(std::int64_t row) const;

    /// None for a place that doesn't exist.
    std::optional<SemanticContent> contentAt(Position position) const;
    std::vector<SemanticPromptAnchor> anchors(std::int64_t row) const;
    /// Where a line is now, unless it has begun a new life since it was in that generation.
    std::optional<std::int64_t> findRow(BufferLine::RenderIdentity line,
                                        std::uint64_t recycleGeneration) const;
    /// `initial` for the row of a prompt, `continuation` for one that goes on with it.
    std::optional<SemanticPromptKind> rowKind(std::int64_t row);
    /// The output of the command typed at the prompt on this row, or of the last command that gave any.
    std::optional<RowRange> commandOutputRows(std::optional<std::int64_t> promptRow = {});

    // For lines whose marks move.

    struct StartMark {
        BufferLine::RenderIdentity line = 0;
        SemanticMark mark;
    };
    std::optional<StartMark> startMark();
    void moveStart(const BufferLine& line) { startLine_ = line.renderIdentity(); }

  private:
    bool isInside(std::int64_t row) const;
    const BufferLine& line(std::int64_t row) const;
    std::optional<std::int64_t> findStartLine();
    std::optional<std::int64_t> scanForActiveGroup();
    std::optional<std::uint64_t> promptGroup(std::int64_t row, std::optional<std::int64_t> startRow) const;
    std::optional<std::uint64_t> continuationGroup(std::int64_t row) const;
    std::optional<RowRange> outputRows(std::int64_t after, std::int64_t before) const;

    Buffer& buffer_;
    BufferLine::RenderIdentity startLine_ = 0; ///< 0 for none
    std::int64_t startRowHint_ = 0;            ///< where that line was last seen
    std::uint64_t lastGroup_ = 0;
    std::uint64_t activeGroup_ = 0;
};

} // namespace cobaltine
