/*
 * Plays steps against a terminal view whose clock, window and queue move only when told, so that
 * the same steps give the same frames. `framesObject` reads the options, hands each step to a
 * `FrameStage`, ticks until the driver stops its clock, and returns everything as JSON. The driver
 * calls `prepareFrame` on a beat, which takes a request from the owner's mailbox and notes the
 * tick, the rows copied, the rows repainted and a change of size. The final snapshot then supplies
 * the cursor and the rows, which `RowObject` takes down cell by cell.
 */
#include "tools/vt/Frame.h"

#include "engine/frames/FrameDriver.h"
#include "engine/glyphs/CellAttributes.h"
#include "platform/ManualQueue.h"
#include "tools/vt/Options.h"
#include "tools/vt/ScreenObject.h"
#include "tools/vt/ViewStage.h"

#include <QJsonArray>
#include <QJsonObject>
#include <cmath>
#include <map>
#include <memory>
#include <string>
#include <utility>

namespace vt {

namespace {

using namespace cobaltine;

/// A clock that ticks when told. Its time stands still in between.
class ManualClock final : public FrameClock {
  public:
    platform::Instant now() const override { return now_; }
    void start(platform::Duration, std::function<void()> beat) override { beat_ = std::move(beat); }
    void stop() override { beat_ = nullptr; }

    // The handler itself tells whether the clock runs: `start` sets it and `stop` clears it.
    bool isOn() const { return beat_ != nullptr; }
    void passTime() { now_ += std::chrono::milliseconds(16); }
    void tick() {
        // The copy keeps the function alive while it runs, since a beat may call `stop`, which
        // clears `beat_`.
        if (const auto beat = beat_) beat();
    }

  private:
    platform::Instant now_{std::chrono::hours(1)};
    std::function<void()> beat_;
};

class ManualWindow final : public FrameWindow {
  public:
    explicit ManualWindow(std::shared_ptr<platform::Queue> queue) : queue_(std::move(queue)) {}

    bool isVisible() const override { return isVisible_; }
    platform::Duration refreshPeriod() const override { return std::chrono::milliseconds(16); }
    void setChangeHandler(std::function<void()> handler) override { changed_ = std::move(handler); }

    void show(bool isVisible) {
        isVisible_ = isVisible;
        // The handler is told through the queue, so a change of visibility reaches it at the next
        // turn of the queue and not inside `show`. It is looked up when the task runs, not when it
        // is queued.
        queue_->async([this] {
            if (changed_) changed_();
        });
    }

  private:
    const std::shared_ptr<platform::Queue> queue_;
    bool isVisible_ = true;
    std::function<void()> changed_;
};

QJsonArray pair(std::int64_t first, std::int64_t second) {
    return {static_cast<qint64>(first), static_cast<qint64>(second)};
}
QJsonArray pair(ColumnRange columns) {
    return pair(columns.start, columns.end);
}

/// A view whose frames come one by one.
class FrameStage {
  public:
    // The tick handler is in place before the window is attached and the first dirty event is
    // sent, so no frame can come due without `prepareFrame` to take it.
    FrameStage(const TerminalOptions& options, const FrameViewState& view) : stage_(options, view) {
        driver_.setOnTick([this] { prepareFrame(); });
        driver_.attach(window_);
        signal_->signal(FrameEvent::dirty);
    }

    // A step such as "tick:3" runs three ticks and returns without marking anything dirty, so idle
    // ticks can be observed. Every other step, a change of visibility included, ends with a dirty
    // event, which by itself runs no tick.
    void perform(std::string_view step) {
        constexpr std::string_view ticking = "tick:";
        constexpr std::string_view showing = "view:visible=";
        if (step.starts_with(ticking)) {
            for (auto left = parseNumber(step.substr(ticking.size()), 0, 1 << 30); left > 0; --left) tick();
            return;
        }
        if (step.starts_with(showing))
            window_->show(parseBool(step.substr(showing.size())));
        else
            stage_.perform(step);
        signal_->signal(FrameEvent::dirty);
    }
    /// Until the view rests.
    void finish() {
        // At least one tick is needed even when the clock is off, because work may still wait in
        // the queue that will start the clock. After that the loop relies on the driver calling
        // `stop` once it has nothing left to do.
        do tick();
        while (clock_->isOn());
    }

    QJsonObject object(bool withCells) {
        QJsonObject object{{"frames", frames_}, {"pacing", pacing()}, {"cursor", {}}, {"rows", QJsonArray()}};
        stage_.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
            object["cursor"] = cursorValue(snapshot);
            object["rows"] = rowObjects(snapshot, withCells);
        });
        return object;
    }

  private:
    // Time moves first, so that the queued work and the beat both see the new instant. The queue
    // turns before the beat, so an event signalled since the last tick can start the clock and be
    // served in the same tick. `ticks_` also counts ticks while the clock is off.
    void tick() {
        ++ticks_;
        clock_->passTime();
        queue_->turn();
        clock_->tick();
    }
    void prepareFrame();
    QJsonArray copiedRows();
    QJsonValue repaintedRows(const std::optional<platform::Rect>& region) const;
    QJsonObject pacing() const;

    static QJsonValue cursorValue(const TerminalSnapshot& snapshot);
    static QJsonArray rowObjects(const TerminalSnapshot& snapshot, bool withCells);

    // The order of these members matters: the window and the signal are built from the queue, and
    // the driver from the signal and the clock. The driver is declared after them all and is thus
    // destroyed before them.
    const std::shared_ptr<platform::ManualQueue> queue_ = std::make_shared<platform::ManualQueue>();
    const std::shared_ptr<ManualClock> clock_ = std::make_shared<ManualClock>();
    const std::shared_ptr<ManualWindow> window_ = std::make_shared<ManualWindow>(queue_);
    const std::shared_ptr<FrameDriverSignal> signal_ = std::make_shared<FrameDriverSignal>(queue_);
    ViewStage stage_;
    FrameDriver driver_{signal_, clock_};
    std::int64_t ticks_ = 0;
    QJsonArray frames_;
    /// How often the cells of each row of the snapshot had changed at the last frame.
    std::map<const TerminalSnapshot::Row*, std::uint64_t> seenRows_;
};

void FrameStage::prepareFrame() {
    const auto request = stage_.owner.mailbox.takeRequest(stage_.capture());
    const std::optional<PreparedFrame> frame = stage_.owner.prepare(*request);
    // Without a frame nothing is noted, and `copiedRows` is not called either. Rows that changed
    // meanwhile therefore show up in the next frame that is noted.
    if (!frame) return;
    const std::optional<FrameTerminalSize>& size = frame->mainEffects.resizedTo;
    frames_.append(QJsonObject{{"tick", static_cast<qint64>(ticks_)},
                               {"copied", copiedRows()},
                               {"repaint", repaintedRows(frame->region)},
                               {"resized", size ? pair(size->cols, size->rows) : QJsonValue()}});
}

// Finds the rows whose generation differs from the one stored at the last noted frame, and stores
// the new one. Rows are told apart by their address, not their place, so a row object that merely
// moves to another index is not listed.
QJsonArray FrameStage::copiedRows() {
    QJsonArray copied;
    stage_.owner.withSnapshot([&](const TerminalSnapshot& snapshot) {
        for (qsizetype i = 0; i < std::ssize(snapshot.rows); ++i) {
            const TerminalSnapshot::Row* row = snapshot.rows[static_cast<std::size_t>(i)].get();
            const std::uint64_t generation = row->line.generation();
            // With 4 stored and 7 found, the row is listed and 7 is kept; at the next frame 7
            // meets 7 and the row is left out. A row not met before starts from 0.
            if (std::exchange(seenRows_[row], generation) != generation) copied.append(i);
        }
    });
    return copied;
}

// Turns a region into its first and last row, both included, or null without a region. The
// region's y grows upwards while rows count downwards, so `maxY` gives the first row. With a frame
// 480 high, cells 20 high and a region from 400 to 440, the edges are 2 and 4, which gives rows 2
// to 3.
QJsonValue FrameStage::repaintedRows(const std::optional<platform::Rect>& region) const {
    if (!region) return {};
    const auto edge = [&](double y) {
        return (stage_.view.viewFrameHeight - y) / stage_.view.cellDimension.height;
    };
    // Keeps an edge that misses a whole number by a rounding error from taking in a neighbouring
    // row: 1.9999999999 must still give row 2 as the first, and 4.0000000001 row 3 as the last.
    constexpr double hair = 1e-6;
    return pair(static_cast<std::int64_t>(std::floor(edge(region->maxY()) + hair)),
                static_cast<std::int64_t>(std::ceil(edge(region->y) - hair)) - 1);
}

QJsonObject FrameStage::pacing() const {
    const FrameDriverCounters& counters = driver_.counters();
    return {{"ticks", static_cast<qint64>(counters.ticks)},
            {"frames", static_cast<qint64>(counters.frames)},
            {"idleTicks", static_cast<qint64>(counters.idleTicks)},
            {"pauses", static_cast<qint64>(counters.pauses)},
            {"immediateTicks", static_cast<qint64>(counters.immediateTicks)},
            {"deliveries", static_cast<qint64>(counters.deliveries)},
            {"running", driver_.isRunning()}};
}

QJsonValue FrameStage::cursorValue(const TerminalSnapshot& snapshot) {
    const std::optional<SnapshotCursor>& cursor = snapshot.cursor;
    const TerminalSnapshot::Row* row = cursor ? snapshot.row(cursor->absoluteRow) : nullptr;
    // `row` is null when there is no cursor as well as when its row is outside the snapshot, so
    // this test must come before `cursor` is read.
    if (!row || cursor->hidden) return {};
    return QJsonObject{{"row", static_cast<qint64>(cursor->screenRow)},
                       {"x", static_cast<qint64>(cursor->visualCol)},
                       {"col", static_cast<qint64>(cursor->logicalCol)},
                       {"width", static_cast<qint64>(cursor->columnWidth)},
                       {"text", utf8Text(cellText(row->text(cursor->logicalCol)))}};
}

// ---- Rows as they are shown

QJsonValue colorValue(const platform::Color& color) {
    // Expects components from 0 to 1 and rounds to the nearest byte: 0.5 becomes 127.5, then 128,
    // printed as 80.
    const auto byte = [](double component) { return static_cast<int>(std::lround(component * 255)); };
    return QString::asprintf("#%02x%02x%02x", byte(color.red), byte(color.green), byte(color.blue));
}

const char* faceName(const Attribute& attribute, const SnapshotTextAttributes& drawn,
                     const SnapshotRenderContext& context) {
    // The slant is settled first because the font is compared with the face of the same slant that
    // is not bold. Otherwise an italic cell would count as bold just for having another font.
    const bool isItalic = attribute.style.contains(CharacterStyle::italic);
    // Where the family has no bold face, only the style tells it.
    const bool isBold =
        attribute.style.contains(CharacterStyle::bold) || drawn.font != context.fonts.face(false, isItalic);
    if (isBold) return isItalic ? "boldItalic" : "bold";
    return isItalic ? "italic" : "normal";
}

QJsonValue underlineValue(UnderlineStyle style) {
    // Indexed by the value of the enum, so the names must stay in the order of its enumerators.
    // The null entry makes the style without a line a JSON null.
    constexpr const char* names[] = {nullptr, "single", "double", "curly", "dotted", "dashed"};
    const char* name = names[static_cast<std::size_t>(style)];
    return name ? QJsonValue(name) : QJsonValue();
}

/// Takes down one row, cell by cell from the left edge on.
class RowObject {
  public:
    RowObject(const TerminalSnapshot::Row& row, const SnapshotRenderContext& context)
        : row_(row), context_(context) {
        // With a bidi layout the cells come in the order they are seen, and each names the logical
        // column that its attributes are read from. Its own display text, where there is one,
        // takes precedence over the text of the row.
        if (row.bidiLayout) {
            for (const BidiCell& cell : row.bidiLayout->visualCells)
                add(cell.logicalCol, cell.width,
                    cellText(cell.display.empty() ? row.text(cell.logicalCol) : cell.display));
            return;
        }
        // `add` moves `x_` on by the width, so after a wide cell at column 3 the next one read is
        // column 5. Here the place on screen and the column in the line are the same.
        while (x_ < std::min(context.cols, row.line.count()))
            add(x_, row.line[x_].isWide() ? 2 : 1, cellText(row.text(x_)));
    }

    QString text() const {
        // For a row of nothing but spaces the search yields `npos`, and adding 1 wraps it to 0,
        // which leaves an empty text.
        return utf8Text(std::string_view(text_).substr(0, text_.find_last_not_of(' ') + 1));
    }
    const QJsonArray& cells() const { return cells_; }

  private:
    void add(std::int64_t column, std::int64_t width, const std::string& text) {
        text_ += text;
        const Attribute attribute = row_.line.arena()->attribute(row_.line[column]);
        const SnapshotTextAttributes drawn = cellAttributes(attribute, false, context_);
        const bool isUnderlined = drawn.underlineStyle != UnderlineStyle::none;
        // A plain space that shows no background, underline or strikethrough gets no cell object.
        // It still counts in the text and in `x_`, so the later cells keep their true places.
        if (text != " " || drawn.hasExplicitBackground || isUnderlined || drawn.strikethroughColor)
            cells_.append(QJsonObject{
                {"x", static_cast<qint64>(x_)},
                {"col", static_cast<qint64>(column)},
                {"width", static_cast<qint64>(width)},
                {"text", utf8Text(text)},
                {"color", colorValue(drawn.foregroundColor)},
                {"background",
                 drawn.hasExplicitBackground ? colorValue(drawn.backgroundColor) : QJsonValue()},
                {"face", faceName(attribute, drawn, context_)},
                {"underline", underlineValue(drawn.underlineStyle)},
                {"underlineColor", isUnderlined ? colorValue(drawn.underlineColor) : QJsonValue()}});
        x_ += width;
    }

    // Both are only referred to, so the row and the context must outlive this object.
    const TerminalSnapshot::Row& row_;
    const SnapshotRenderContext& context_;
    std::int64_t x_ = 0;
    std::string text_;
    QJsonArray cells_;
};

QJsonValue directionValue(const TerminalSnapshot::Row& row) {
    if (!row.bidiLayout) return {};
    return row.bidiLayout->baseDirection == BidiDirection::rightToLeft ? "rightToLeft" : "leftToRight";
}

QJsonArray FrameStage::rowObjects(const TerminalSnapshot& snapshot, bool withCells) {
    const SnapshotRenderContext& context = *snapshot.renderContext;
    QJsonArray rows;
    for (std::size_t i = 0; i < snapshot.rows.size(); ++i) {
        const TerminalSnapshot::Row& row = *snapshot.rows[i];
        const RowObject shown(row, context);
        // The selection goes by absolute rows: with `firstRow` 100, the row at index 2 asks for
        // row 102. The matches below go by the index in the snapshot instead, and their list may
        // be shorter than the rows.
        const auto selected = context.selection.columns(snapshot.firstRow + static_cast<std::int64_t>(i));
        QJsonArray found;
        if (i < context.searchMatchRows.size())
            for (const ColumnRange& match : context.searchMatchRows[i]) found.append(pair(match));
        QJsonObject object{{"text", shown.text()},
                           {"direction", directionValue(row)},
                           {"selected", selected ? pair(*selected) : QJsonValue()},
                           {"found", found}};
        if (withCells) object["cells"] = shown.cells();
        rows.append(object);
    }
    return rows;
}

int run(Arguments arguments) {
    printObject(framesObject(arguments));
    return 0;
}

} // namespace

const Command frame{"frame", "[--size COLSxROWS] [--scrollback N] [--cells] STEP...", run};

QJsonObject framesObject(Arguments arguments) {
    ScreenOptions options;
    OptionReader reader(arguments);
    // `--as` is turned down before `ScreenOptions` gets to see it, as the result here is always
    // this one JSON object.
    while (const auto name = reader.next())
        if (*name == "--as" || !options.take(*name, reader)) reader.refuse();

    FrameViewState view;
    // The grid has to be fitted before the stage is built, since the stage receives the view in
    // its constructor.
    view.fitGrid(options.size.cols, options.size.rows, 1);
    FrameStage stage(options.terminal(), view);
    for (const std::string_view step : reader.rest()) stage.perform(step);
    // The last step may have left a dirty event behind; its frame must be prepared before the
    // snapshot is read.
    stage.finish();
    return stage.object(options.cells);
}

} // namespace vt
