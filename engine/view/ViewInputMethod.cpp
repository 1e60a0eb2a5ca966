#include "engine/view/ViewInputMethod.h"

#include "engine/glyphs/CaretPainter.h"
#include "engine/selection/SelectionService.h"
#include "engine/view/TerminalViewParts.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QTextCharFormat>
#include <algorithm>
#include <utility>

namespace cobaltine {

namespace {

using Piece = ComposedText::Piece;

UnderlineStyle underlineOf(QTextCharFormat::UnderlineStyle style) {
    switch (style) {
    case QTextCharFormat::NoUnderline: return UnderlineStyle::none;
    case QTextCharFormat::DotLine: return UnderlineStyle::dotted;
    case QTextCharFormat::DashUnderline:
    case QTextCharFormat::DashDotLine:
    case QTextCharFormat::DashDotDotLine: return UnderlineStyle::dashed;
    case QTextCharFormat::WaveUnderline:
    case QTextCharFormat::SpellCheckUnderline: return UnderlineStyle::curly;
    case QTextCharFormat::SingleUnderline: break;
    }
    return UnderlineStyle::single;
}

Attribute::Color cellColor(const QColor& color) {
    return Attribute::Color::trueColor(std::uint8_t(color.red()), std::uint8_t(color.green()),
                                       std::uint8_t(color.blue()));
}

/// Takes over the properties that the format has.
void apply(const QTextCharFormat& format, Piece& piece) {
    if (format.hasProperty(QTextFormat::TextUnderlineStyle))
        piece.underline = underlineOf(format.underlineStyle());
    if (format.hasProperty(QTextFormat::TextUnderlineColor))
        piece.underlineColor = cellColor(format.underlineColor());
    if (format.hasProperty(QTextFormat::BackgroundBrush))
        piece.background = cellColor(format.background().color());
    if (format.hasProperty(QTextFormat::ForegroundBrush))
        piece.foreground = cellColor(format.foreground().color());
}

/// Formats count UTF-16 units and may overlap.
std::vector<Piece> piecesOf(const QInputMethodEvent& event) {
    const QString& text = event.preeditString();
    std::vector<Piece> looks(std::size_t(text.size()));
    for (const QInputMethodEvent::Attribute& attribute : event.attributes()) {
        if (attribute.type != QInputMethodEvent::TextFormat) continue;
        const QTextCharFormat format = qvariant_cast<QTextFormat>(attribute.value).toCharFormat();
        const qsizetype start = std::clamp<qsizetype>(attribute.start, 0, text.size());
        const qsizetype end = std::clamp<qsizetype>(start + std::max(attribute.length, 0), 0, text.size());
        for (qsizetype at = start; at < end; ++at) apply(format, looks[std::size_t(at)]);
    }
    std::vector<Piece> pieces;
    const Piece* last = nullptr;
    qsizetype at = 0;
    for (const char32_t scalar : text.toStdU32String()) {
        const Piece& look = looks[std::size_t(at)];
        if (!last || *last != look) pieces.push_back(look);
        last = &look;
        pieces.back().text += scalar;
        at += scalar > 0xFFFF ? 2 : 1;
    }
    return pieces;
}

} // namespace

/// Events without any text come whenever the window gains the keyboard, too.
void ViewInputMethod::event(const QInputMethodEvent& event) {
    ComposedText text{.pieces = piecesOf(event)};
    if (!event.commitString().isEmpty() || !text.isEmpty())
        parts_.locked([&](const Terminal& terminal) {
            parts_.selection->setActive(false); // typing hides the selection
            text.regionalIndicatorWidth = terminal.options().regionalIndicatorWidth;
        });
    if (!event.commitString().isEmpty()) commit(event.commitString());
    if (!text.isEmpty()) parts_.view.ensureCaretIsVisible();
    compose(std::move(text));
}

/// The text is settled: what was composed so far ends before the program hears of it.
void ViewInputMethod::commit(const QString& text) {
    compose({});
    parts_.keyboard.router.insertText(text.toStdString());
}

void ViewInputMethod::cancel() {
    if (composed_.isEmpty()) return;
    compose({});
    QGuiApplication::inputMethod()->reset(); // or the next letter brings all of it back
}

void ViewInputMethod::compose(ComposedText text) {
    if (composed_ == text) return;
    composed_ = std::move(text);
    if (parts_.frames.picture.isEmpty()) return;
    QRegion changed;
    parts_.renderOwner->withSnapshot([&](const TerminalSnapshot& snapshot) { changed = paint(snapshot); });
    parts_.frames.picture.show(changed, ViewPicture::When::now);
    framePainted();
}

QRegion ViewInputMethod::paint(const TerminalSnapshot& snapshot) {
    ViewPicture& picture = parts_.frames.picture;
    const platform::PixelRect changed = picture.picture.paintComposedText(snapshot, composed_);
    platform::PixelRect place = picture.picture.composedTextStart();
    if (place.isEmpty()) place = caretCells(snapshot);
    place_ = picture.inWidget(place).boundingRect();
    return picture.inWidget(changed);
}

void ViewInputMethod::framePainted() {
    if (std::exchange(toldPlace_, place_) != place_ && QGuiApplication::focusObject() == &parts_.view)
        QGuiApplication::inputMethod()->update(Qt::ImCursorRectangle);
}

} // namespace cobaltine
