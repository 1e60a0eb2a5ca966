#include "engine/view/PaletteColor.h"
#include "engine/view/TerminalViewParts.h"

// How a view's owner makes it look.

namespace cobaltine {

void AppearanceSettings::fill(FrameViewState& view) const {
    view.translucentCellBackgrounds = translucentCellBackgrounds;
    view.useBrightColors = useBrightColors;
    view.collapseBrightColorsToBase = collapseBrightColorsToBase;
    view.minimumContrastRatio = minimumContrastRatio;
    view.bidiHostPolicy = bidiHostPolicy;
    view.customBlockGlyphs = customBlockGlyphs;
    view.antiAliasCustomBlockGlyphs = antiAliasCustomBlockGlyphs;
    view.glyphFallbackProvider = glyphFallbackProvider;
    view.highlightsAllSearchMatches = highlightsAllSearchMatches;
    FrameAppearance& colors = view.appearance;
    colors.selectedTextBackgroundColor = selectedTextBackgroundColor;
    colors.selectedTextForegroundColor = selectedTextForegroundColor;
    colors.searchMatchBackgroundColor = searchMatchBackgroundColor;
    colors.searchMatchForegroundColor = searchMatchForegroundColor;
    colors.linkColor = linkColor;
    colors.linkUnderlineColor = linkUnderlineColor;
}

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

const AppearanceSettings& TerminalView::appearanceSettings() const {
    return parts_->appearance;
}
void TerminalView::setAppearanceSettings(const AppearanceSettings& settings) {
    if (settings == parts_->appearance) return;
    parts_->appearance = settings;
    settings.fill(parts_->frames.look);
    parts_->frames.request();
}

// ---- Progress and bell

const std::optional<ProgressReport>& TerminalView::currentProgressReport() const {
    return parts_->progress.current();
}
void TerminalView::endProgressReport() {
    parts_->progress.end();
}
bool TerminalView::acceptsProgressReports() const {
    return parts_->progress.isAccepted;
}
void TerminalView::setAcceptsProgressReports(bool on) {
    parts_->progress.isAccepted = on;
}
std::optional<std::chrono::duration<double>> TerminalView::progressReportTimeout() const {
    return parts_->progress.timeout();
}
void TerminalView::setProgressReportTimeout(std::optional<std::chrono::duration<double>> timeout) {
    parts_->progress.setTimeout(timeout);
}
std::optional<platform::Color> TerminalView::progressBarColor() const {
    return parts_->progress.tint();
}
void TerminalView::setProgressBarColor(const std::optional<platform::Color>& color) {
    parts_->progress.setTint(color);
}

BellStyle TerminalView::bellStyle() const {
    return parts_->bell.policy.style();
}
void TerminalView::setBellStyle(BellStyle style) {
    parts_->bell.policy.setStyle(style);
}
void TerminalView::playDefaultBell() {
    parts_->desktop.beep();
}
void TerminalView::flashVisualBell() {
    parts_->bell.flash();
}

} // namespace cobaltine
