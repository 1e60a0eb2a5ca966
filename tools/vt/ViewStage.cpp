/*
 * Drives a terminal by textual steps and yields the state to paint it with. Program output goes
 * through owner, which the constructor attaches to the terminal, its selection and its search;
 * settings change the public view instead. Code here that reaches into the terminal directly holds
 * terminalLock. capture() finally joins the two sides, the settings of the view and the colours
 * that the terminal has by then.
 */
#include "tools/vt/ViewStage.h"

#include "tools/vt/Screen.h"
#include "tools/vt/Selecting.h"

#include <charconv>
#include <thread>
#include <utility>

namespace vt {

using namespace cobaltine;

namespace {

// Splits at the first separator and leaves later ones in the second part: the step
// "view:highlight=a=b" becomes "view" and "highlight=a=b", then "highlight" and "a=b". Both parts
// point into the given text and live no longer than it does.
std::pair<std::string_view, std::string_view> divided(std::string_view text, char separator) {
    const std::size_t at = text.find(separator);
    if (at == std::string_view::npos)
        throw BadArguments("'" + std::string(text) + "' has no '" + separator + "'");
    return {text.substr(0, at), text.substr(at + 1)};
}

// Both bounds are allowed, unlike the lower one for sizes of fonts, so an opacity of 0 or 1 is
// fine. NaN fails the negated comparison and is refused.
double parseDecimal(std::string_view text, double lowest, double highest) {
    double number = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    if (error != std::errc() || end != text.end() || !(number >= lowest && number <= highest))
        throw BadArguments("'" + std::string(text) + "' is no number from " + std::to_string(int(lowest)) +
                           " to " + std::to_string(int(highest)));
    return number;
}

BidiHostPolicy parsePolicy(std::string_view text) {
    if (text == "respectTerminal") return BidiHostPolicy::respectTerminal;
    if (text == "legacyLeftToRight") return BidiHostPolicy::legacyLeftToRight;
    throw BadArguments("no policy '" + std::string(text) + "'");
}

} // namespace

bool parseBool(std::string_view text) {
    if (text != "true" && text != "false")
        throw BadArguments("'" + std::string(text) + "' is neither true nor false");
    return text == "true";
}

// Members are built in the order of the header, not of this list. owner and program_ have to stay
// declared before terminal_, which takes the watchdog updates from the one and the address of the
// other.
ViewStage::ViewStage(const TerminalOptions& options, FrameViewState viewState)
    : view(std::move(viewState)),
      terminal_(std::make_shared<ViewTerminal>(
          [](Terminal&) {},
          [updates = owner.watchdogUpdates()](bool active, std::uint64_t generation) {
              // The callback keeps its own handle to the updates and doesn't refer to the stage.
              updates->store(active, generation);
          },
          &program_, options)),
      selection_(std::make_shared<SelectionService>(*terminal_)),
      search_(std::make_shared<SearchService>(*terminal_)) {
    const TerminalDelegate::CellSize cell{.width = view.cellPixelWidth, .height = view.cellPixelHeight};
    program_.screen = ImageScreen{.cell = cell, .scale = view.imageScale};
    owner.attach(terminal_, selection_, search_);
}

// A step is a name, a colon and a value; without a colon it is refused before anything happens.
void ViewStage::perform(std::string_view step) {
    const auto [name, value] = divided(step, ':');
    if (name == "feed") {
        feed(unescaped(value));
    } else if (name == "file") {
        feed(readFile(value));
    } else if (name == "split") {
        // Counts for later feeds, not for earlier ones. The lowest piece is 1, since with 0 the
        // loop in feed() would never advance.
        piece_ = static_cast<std::size_t>(parseNumber(value, 1, 1 << 30));
    } else if (name == "resize") {
        const GridSize size = parseSize(value);
        view.fitGrid(size.cols, size.rows, view.imageScale);
        // The view is fitted to the new grid at once, but the terminal is not resized here: its
        // new size only waits in the owner's mailbox.
        owner.mailbox.state.withLock([&](auto& state) {
            state.pendingSize = FrameTerminalSize{.cols = size.cols, .rows = size.rows};
        });
    } else if (name == "wait") {
        std::this_thread::sleep_for(std::chrono::milliseconds(parseNumber(value, 0, 1 << 30)));
    } else if (name == "view") {
        setView(value);
    } else {
        // The remaining steps work on the terminal directly and rely on this lock; scrollBack()
        // doesn't take it by itself. Steps of "view" are kept out of it because highlight() takes
        // the same lock.
        const std::lock_guard lock(terminal_->terminalLock);
        // Cutting off four letters leaves an empty text for "find" and "-x" for a step named
        // "find-x".
        if (name == "select")
            select(*selection_, value);
        else if (name == "find" || name.starts_with("find-"))
            find(*search_, *selection_, name.substr(4), value);
        else if (name == "scroll")
            scrollBack(parseNumber(value, 0, 1 << 30));
        else
            throw BadArguments("no step '" + std::string(name) + "'");
    }
}

void ViewStage::feed(std::string_view text) {
    // With pieces of 4, ten bytes arrive as 4, 4 and 2. The initial piece_ is npos, which sends
    // everything at once. Cuts are made between bytes, so they may fall inside a UTF-8 character
    // or an escape sequence.
    for (std::size_t at = 0; at < text.size(); at += std::min(piece_, text.size() - at)) {
        const std::string_view piece = text.substr(at, piece_);
        owner.feed({reinterpret_cast<const std::uint8_t*>(piece.data()), piece.size()});
    }
}

void ViewStage::changeLetter() {
    const std::lock_guard lock(terminal_->terminalLock);
    Buffer& buffer = terminal_->buffer();
    // The middle is counted from yBase, so it lies on the live screen even when the view is
    // scrolled back. In 80 columns and 24 rows it is row 12, column 40, both counted from 0.
    const std::int64_t row = terminal_->rows() / 2;
    const std::int64_t column = terminal_->cols() / 2;
    BufferLine& line = buffer.lines()[buffer.yBase() + row];
    line.clearWidePair(column);
    line.clearWidePair(column + 1);
    // An "a" becomes "b" and anything else becomes "a", so repeated calls change the cell each
    // time.
    const char32_t letter = line.charData(column).code == U'a' ? U'b' : U'a';
    line.setCharData(column, CharData::character(letter, 1));
    // The line was written without the parser, so its row has to be reported as changed by hand.
    // Rows count from the top of the screen here, without yBase.
    terminal_->refresh(row, row);
}

/// So many rows above the live screen.
void ViewStage::scrollBack(std::int64_t rows) {
    Buffer& buffer = terminal_->buffer();
    buffer.setYDisp(std::max<std::int64_t>(buffer.yBase() - rows, 0));
    terminal_->userScrolling = buffer.yDisp() != buffer.yBase();
}

/// All matches of a term, however long the search takes.
void ViewStage::highlight(std::string_view term) {
    const std::lock_guard lock(terminal_->terminalLock);
    search_->engine().visibleMatchTimeLimit = std::chrono::hours(1);
    // There is one pattern for the host, so a new term replaces the last one. An empty term
    // switches the highlighting of all matches off again.
    search_->highlightPatterns[SearchHighlightOwner::host] = {.term = std::string(term), .options = {}};
    view.highlightsAllSearchMatches = !term.empty();
}

// Works on a copy, so colours chosen by the program don't stick to view and a later capture starts
// from its own colours again. The order matters: overrides come first, then the swap for reversed
// colours, then the caret, which is derived from the result. White on black in reverse gives black
// on white, with a black caret unless the program set a cursor colour, and white text in it.
FrameViewState ViewStage::capture() {
    FrameViewState captured = view;
    FrameAppearance& appearance = captured.appearance;
    const std::lock_guard lock(terminal_->terminalLock);
    const TerminalColors& colors = terminal_->colors;
    if (colors.foregroundOverride)
        appearance.effectiveForegroundColor = colors.foregroundOverride->program.platformColor();
    if (colors.backgroundOverride)
        appearance.effectiveBackgroundColor = colors.backgroundOverride->program.platformColor();
    if (terminal_->modes.reverseColors)
        std::swap(appearance.effectiveForegroundColor, appearance.effectiveBackgroundColor);
    appearance.caretColor =
        colors.cursor ? colors.cursor->platformColor() : appearance.effectiveForegroundColor;
    appearance.caretTextColor = appearance.effectiveBackgroundColor;
    return captured;
}

// Changes only view and shows up in the next capture(), except for "highlight", which also gives
// the search its pattern.
void ViewStage::setView(std::string_view setting) {
    const auto [name, value] = divided(setting, '=');
    if (name == "useBrightColors")
        view.useBrightColors = parseBool(value);
    else if (name == "collapseBrightColorsToBase")
        view.collapseBrightColorsToBase = parseBool(value);
    else if (name == "customBlockGlyphs")
        view.customBlockGlyphs = parseBool(value);
    else if (name == "translucentCellBackgrounds")
        view.translucentCellBackgrounds = parseBool(value);
    else if (name == "backgroundOpacity")
        view.appearance.effectiveBackgroundColor.alpha = parseDecimal(value, 0, 1);
    else if (name == "minimumContrastRatio")
        view.minimumContrastRatio = parseDecimal(value, 0, 21);
    else if (name == "bidiHostPolicy")
        view.bidiHostPolicy = parsePolicy(value);
    else if (name == "highlight")
        highlight(value);
    else
        throw BadArguments("a view has no '" + std::string(name) + "'");
}

} // namespace vt
