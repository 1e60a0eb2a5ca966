#include "engine/model/Reflow.h"

#include <algorithm>
#include <limits>
#include <numeric>
#include <span>
#include <utility>

namespace cobaltine {

namespace {

using WrapCause = BufferLine::WrapCause;

constexpr std::int64_t gone = std::numeric_limits<std::int64_t>::max();

/// Works from the last line up, so that it can stop where the history is full, and collects the lines in that
/// order. A *place* is the number of a new line counted from the end.
class Layout {
  public:
    explicit Layout(ReflowRequest& request)
        : request_(request), old_(request.lines), followed_(request.positions.size()) {
        result_.lines.reserve(old_.size());
        result_.positions.assign(request.positions.size(), {.col = 0, .row = gone});
        std::iota(followed_.begin(), followed_.end(), 0);
        std::ranges::sort(followed_, {}, [&](std::size_t i) { return request.positions[i].row; });
    }

    ReflowResult run() {
        const std::int64_t cursorRow = request_.positions.front().row;
        std::int64_t end = std::ssize(old_);
        while (end > 0 && places() < mostPlaces_) {
            std::int64_t first = end - 1;
            while (first > 0 && line(first).isWrapped()) --first;
            const Run run{first, end};
            if (end - first == 1 && line(first).trimmedLength(request_.oldCols) <= request_.newCols)
                keepLines(run);
            else
                layOut(run);
            if (first <= cursorRow && cursorRow < end) mostPlaces_ = places() + request_.historyLimit;
            end = first;
        }
        if (end > 0) noteMove({0, end}, gone);
        countFromTheTop();
        return std::move(result_);
    }

  private:
    /// Lines with one text, without the last one.
    struct Run {
        std::int64_t first = 0;
        std::int64_t end = 0;
    };
    struct PlacedMark {
        std::int64_t offset = 0; ///< in the text of the run
        SemanticMark mark;
        bool isPromptStart = false;
    };

    BufferLine& line(std::int64_t row) { return *old_[static_cast<std::size_t>(row)]; }
    std::int64_t places() const { return std::ssize(result_.lines); }

    void keepLines(Run run) {
        const std::int64_t firstPlace = places() + run.end - run.first - 1;
        noteMove(run, firstPlace);
        follow(run, [&](Position at) { return Position{at.col, firstPlace - (at.row - run.first)}; });
        for (std::int64_t row = run.end - 1; row >= run.first; --row) {
            line(row).resize(request_.newCols, {});
            result_.lines.push_back(std::move(old_[static_cast<std::size_t>(row)]));
        }
    }

    void layOut(Run run) {
        gatherText(run);
        breakText();
        const std::int64_t count = std::ssize(newStarts_);
        const std::int64_t skipped = std::max<std::int64_t>(0, places() + count - mostPlaces_);
        const std::int64_t firstPlace = places() + count - 1;
        const auto newPosition = [&](Position at) {
            const std::int64_t offset = textOffset(at, run);
            const std::int64_t index = lineAt(offset);
            return index < skipped ? Position{0, gone}
                                   : Position{offset - newStart(index), firstPlace - index};
        };
        const auto newPlace = [&](std::int64_t row) { return newPosition({0, row}).row; };
        std::int64_t firstKept = run.first;
        while (firstKept < run.end && newPlace(firstKept) == gone) ++firstKept;
        if (firstKept < run.end) noteMove({firstKept, run.end}, newPlace(firstKept));
        if (firstKept > run.first) noteMove({run.first, firstKept}, gone);
        follow(run, newPosition);

        // A picture begins where the text before it ends, and goes on below that.
        BufferLine pictures(0, line(run.first).arena(), BufferLine::Blank{});
        for (std::int64_t row = run.first; row < run.end; ++row)
            if (row + 1 == run.end || row - run.first >= count) line(row).moveImagesTo(pictures);

        const BidiPresentationState bidi = line(run.first).bidiState();
        const std::shared_ptr<CellArena> arena = line(run.first).arena();
        for (std::int64_t index = count - 1; index >= skipped; --index) {
            const bool isOld = index < run.end - run.first;
            auto next = isOld ? std::move(old_[static_cast<std::size_t>(run.first + index)])
                              : std::make_unique<BufferLine>(0, arena, BufferLine::Blank{});
            next->setCells(newText(index), request_.newCols);
            next->setBidiState(bidi);
            if (index > 0) next->setWrapCause(wrapCause(index));
            if (index + 1 == count) pictures.moveImagesTo(*next);
            result_.lines.push_back(std::move(next));
        }
        placeMarks(firstPlace, skipped);
    }

    /// Takes the text off the lines, without what only filled them up.
    void gatherText(Run run) {
        text_.clear();
        oldStarts_.clear();
        softStarts_.clear();
        marks_.clear();
        for (std::int64_t row = run.first; row < run.end; ++row) {
            const std::int64_t start = std::ssize(text_);
            oldStarts_.push_back(start);
            if (row > run.first && line(row).wrapCause() != WrapCause::screenEdge)
                softStarts_.push_back(start);
            for (const SemanticMark& mark : line(row).semanticMarks())
                marks_.push_back({start + mark.column, mark, isPromptStart(line(row), mark)});
            if (!line(row).semanticMarks().empty()) line(row).clearSemanticMarks();

            const auto cells = line(row).cells();
            text_.insert(text_.end(), cells.begin(), cells.begin() + textLength(row, run.end));
        }
    }

    std::int64_t textLength(std::int64_t row, std::int64_t end) {
        const BufferLine& here = line(row);
        if (row + 1 == end) return here.trimmedLength(request_.oldCols);
        const std::int64_t length = std::min(here.count(), request_.oldCols);
        // A wide character that did not fit left its last column empty.
        const PackedCell last = here[length - 1];
        const bool isPad =
            !last.hasCharacter() && last.widthState() == WidthState::narrow && line(row + 1)[0].isWide();
        return isPad ? length - 1 : length;
    }

    void breakText() {
        newStarts_.assign(1, 0);
        const std::int64_t cols = request_.newCols;
        for (std::int64_t start = 0; std::ssize(text_) - start > cols; newStarts_.push_back(start)) {
            const bool splitsWide = cols > 1 && text_[static_cast<std::size_t>(start + cols - 1)].isWide();
            start += splitsWide ? cols - 1 : cols;
        }
    }

    /// Behind the end of the text a position keeps its distance.
    std::int64_t textOffset(Position at, Run run) const {
        const auto start = oldStarts_.begin() + (at.row - run.first);
        return at.row + 1 == run.end ? *start + at.col : std::min(*start + at.col, start[1]);
    }
    std::int64_t newStart(std::int64_t index) const {
        return index < std::ssize(newStarts_) ? newStarts_[static_cast<std::size_t>(index)]
                                              : std::ssize(text_);
    }
    std::span<const PackedCell> newText(std::int64_t index) const {
        return std::span(text_).subspan(static_cast<std::size_t>(newStart(index)),
                                        static_cast<std::size_t>(newStart(index + 1) - newStart(index)));
    }
    std::int64_t lineAt(std::int64_t offset) const {
        return std::ranges::upper_bound(newStarts_, offset) - newStarts_.begin() - 1;
    }

    /// A line follows a full one when it did so before and the one above reaches the edge again.
    WrapCause wrapCause(std::int64_t index) const {
        const auto soft = std::ranges::lower_bound(softStarts_, newStart(index));
        if (soft != softStarts_.end() && *soft < newStart(index + 1)) return WrapCause::soft;

        const auto above = newText(index - 1);
        std::int64_t reached = std::ssize(above);
        while (reached > 0 && !above[static_cast<std::size_t>(reached - 1)].hasCharacter() &&
               !above[static_cast<std::size_t>(reached - 1)].isSpacerTail())
            --reached;
        const bool leftPad = newText(index).front().isWide();
        return reached + (leftPad ? 1 : 0) >= request_.newCols ? WrapCause::screenEdge : WrapCause::soft;
    }

    bool isPromptStart(const BufferLine& on, const SemanticMark& mark) const {
        const auto& start = request_.promptStart;
        return start && start->line == on.renderIdentity() && start->mark == mark;
    }

    /// Of several marks of a kind on one line the first one stays, but the prompt's beginning always does.
    void placeMarks(std::int64_t firstPlace, std::int64_t skipped) {
        for (const PlacedMark& placed : marks_) {
            const std::int64_t index = lineAt(placed.offset);
            if (index < skipped) continue;
            BufferLine& on = *result_.lines[static_cast<std::size_t>(firstPlace - index)];
            const auto marks = on.semanticMarks();
            const bool isTaken =
                std::ranges::find(marks, placed.mark.kind, &SemanticMark::kind) != marks.end();
            if (isTaken && (!placed.isPromptStart || result_.promptStart == &on)) continue;
            const std::int64_t column = std::min(placed.offset - newStart(index), request_.newCols - 1);
            on.addSemanticMark({placed.mark.kind, column, placed.mark.group});
            if (placed.isPromptStart) result_.promptStart = &on;
        }
    }

    /// `firstPlace` is that of the first line, or `gone`.
    void noteMove(Run run, std::int64_t firstPlace) {
        result_.moves.push_back({run.first, run.end - 1, firstPlace});
    }

    template <typename NewPosition>
    void follow(Run run, NewPosition newPosition) {
        for (; !followed_.empty(); followed_.pop_back()) {
            const Position at = request_.positions[followed_.back()];
            if (at.row < run.first) return;
            result_.positions[followed_.back()] = newPosition(at);
        }
    }

    void countFromTheTop() {
        std::ranges::reverse(result_.lines);
        std::ranges::reverse(result_.moves);
        const auto row = [&](std::int64_t place) { return std::max<std::int64_t>(0, places() - 1 - place); };
        for (Position& position : result_.positions) position.row = row(position.row);
        for (RowMove& move : result_.moves) {
            if (move.movedBy == gone)
                move.movedBy.reset();
            else
                move.movedBy = row(*move.movedBy) - move.first;
        }
        std::erase_if(result_.moves, [](const RowMove& move) { return move.movedBy == 0; });
    }

    ReflowRequest& request_;
    std::vector<std::unique_ptr<BufferLine>>& old_;
    ReflowResult result_;
    std::int64_t mostPlaces_ = gone;
    std::vector<std::size_t> followed_; ///< positions still to come, the last one in the text at the end

    // The run that is being laid out
    std::vector<PackedCell> text_;
    std::vector<std::int64_t> oldStarts_;  ///< where in the text each line began
    std::vector<std::int64_t> softStarts_; ///< those of lines that did not follow a full one
    std::vector<std::int64_t> newStarts_;
    std::vector<PlacedMark> marks_;
};

} // namespace

ReflowResult reflow(ReflowRequest request) {
    return Layout(request).run();
}

} // namespace cobaltine
