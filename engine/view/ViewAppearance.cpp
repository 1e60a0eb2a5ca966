#include "engine/view/PaletteColor.h"
#include "engine/view/TerminalViewParts.h"

// How a view's owner makes it look.

namespace cobaltine {

platform::Color TerminalView::nativeForegroundColor() const {
    return parts_->colors.foreground();
}
void TerminalView::setNativeForegroundColor(const platform::Color& color) {
    parts_->colors.setForeground(color);
}
platform::Color TerminalView::nativeBackgroundColor() const {
    return parts_->colors.background();
}
void TerminalView::setNativeBackgroundColor(const platform::Color& color) {
    parts_->colors.setBackground(color);
}
double TerminalView::backgroundOpacity() const {
    return parts_->colors.background().alpha;
}
void TerminalView::setBackgroundOpacity(double opacity) {
    parts_->colors.setOpacity(opacity);
}
void TerminalView::configureNativeColors() {
    setNativeForegroundColor(paletteColor(*this, QPalette::Text));
    setNativeBackgroundColor(paletteColor(*this, QPalette::Base));
}
platform::Color TerminalView::caretColor() const {
    return parts_->colors.caret();
}
void TerminalView::setCaretColor(const platform::Color& color) {
    parts_->colors.setCaret(color);
}
std::optional<platform::Color> TerminalView::caretTextColor() const {
    return parts_->colors.caretText();
}
void TerminalView::setCaretTextColor(const std::optional<platform::Color>& color) {
    parts_->colors.setCaretText(color);
}

} // namespace cobaltine
