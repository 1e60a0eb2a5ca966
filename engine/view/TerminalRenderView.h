#pragma once

#include "engine/frames/ExternalRenderOwner.h"
#include "engine/frames/FrameDriver.h"
#include "engine/view/RenderViewProgress.h"
#include "engine/view/ViewCaret.h"
#include "engine/view/ViewGeometry.h"
#include "engine/view/ViewPicture.h"
#include "engine/view/ViewRenderer.h"

#include <QWidget>

#include <cstdint>
#include <expected>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace cobaltine {

class ViewWindow;

/// Shows the terminal of a host that runs one itself. It has no keyboard and no program, only pixels.
///
/// Its content comes from a frame source, at the screen's pace. All of it belongs to the main thread. Places
/// are told in points from the view's lower left corner.
class TerminalRenderView : public QWidget {
  public:
    explicit TerminalRenderView(const platform::Font& font = platform::Font::monospaced(13),
                                QWidget* parent = nullptr);
    ~TerminalRenderView() override;

    // ---- Content

    /// Isn't owned: without it the view is empty.
    std::shared_ptr<TerminalExternalFrameSource> frameSource() const { return source_.lock(); }
    void setFrameSource(const std::shared_ptr<TerminalExternalFrameSource>& source);
    /// The link under the pointer, if any. Another source begins without one.
    const std::optional<std::vector<TerminalExternalLinkRange>>& linkHighlightRanges() const {
        return linkRanges_;
    }
    void setLinkHighlightRanges(std::optional<std::vector<TerminalExternalLinkRange>> ranges);
    /// The source has something new.
    void requestRedraw();
    /// Asks the source right now.
    void frameTick();

    // ---- Cells

    /// Called whenever another number of cells fits into the view.
    std::function<void(std::int64_t columns, std::int64_t rows)> onGridSizeChange;
    platform::Size cellSize() const { return geometry_.cell; }
    FrameTerminalSize gridSize(platform::Size view) const { return geometry_.wholeCells(view); }
    FrameTerminalSize gridSize() const { return gridSize(viewSize()); }

    struct Cell {
        std::int64_t column = 0;
        std::int64_t row = 0;

        bool operator==(const Cell&) const = default;
    };
    /// The nearest one for points to the left of the view or above it.
    Cell cell(platform::Point at) const;
    platform::Rect rect(std::int64_t column, std::int64_t row, std::int64_t width) const;
    /// Where a row shows its stored columns: elsewhere only in right-to-left text.
    std::int64_t visualColumn(std::int64_t logicalColumn, std::int64_t row) const;
    std::int64_t logicalColumn(std::int64_t visualColumn, std::int64_t row) const;
    BidiDirection baseDirection(std::int64_t row) const;

    // ---- The caret

    /// Where it is shown; nothing while it isn't.
    platform::Rect caretFrame() const;
    /// After a key: it is solid for a while.
    void resetCaretBlink();
    /// Without the keyboard it is an outline.
    bool terminalHasFocus() const { return look_.cursorHasFocus; }
    void setTerminalHasFocus(bool hasFocus);

    // ---- Progress

    /// Along the upper edge, for a while. A report that removes it, or no time, takes it away at once.
    void showProgress(const ProgressReport& report, std::chrono::duration<double> duration) {
        progress_.show(report, duration);
    }
    /// What the bar shows.
    const std::optional<ProgressReport>& progressReport() const { return progress_.report(); }

    // ---- Font

    const platform::Font& terminalFont() const { return font_; }
    void setTerminalFont(const platform::Font& font);
    const std::vector<platform::Font>& fallbackFonts() const { return fallbackFonts_; }
    /// The cells stay as they are.
    void setFallbackFonts(std::vector<platform::Font> fonts);
    double lineSpacing() const { return lineSpacing_; }
    void setLineSpacing(double spacing);

    // ---- How text is drawn

    bool fontSmoothing() const { return look_.fontSmoothing; }
    void setFontSmoothing(bool on) { set(look_.fontSmoothing, on); }
    bool antiAliasCustomBlockGlyphs() const { return look_.antiAliasCustomBlockGlyphs; }
    void setAntiAliasCustomBlockGlyphs(bool on) { set(look_.antiAliasCustomBlockGlyphs, on); }
    bool customBlockGlyphs() const { return look_.customBlockGlyphs; }
    void setCustomBlockGlyphs(bool on) { set(look_.customBlockGlyphs, on); }
    bool useBrightColors() const { return look_.useBrightColors; }
    void setUseBrightColors(bool on) { set(look_.useBrightColors, on); }
    bool collapseBrightColorsToBase() const { return look_.collapseBrightColorsToBase; }
    void setCollapseBrightColorsToBase(bool on) { setNew(look_.collapseBrightColorsToBase, on); }
    bool translucentCellBackgrounds() const { return look_.translucentCellBackgrounds; }
    void setTranslucentCellBackgrounds(bool on) { setNew(look_.translucentCellBackgrounds, on); }
    double minimumContrastRatio() const { return look_.minimumContrastRatio; }
    void setMinimumContrastRatio(double ratio) { setNew(look_.minimumContrastRatio, ratio); }
    BidiHostPolicy bidiHostPolicy() const { return look_.bidiHostPolicy; }
    void setBidiHostPolicy(BidiHostPolicy policy) { set(look_.bidiHostPolicy, policy); }
    const std::shared_ptr<const TerminalGlyphFallbackProvider>& glyphFallbackProvider() const {
        return look_.glyphFallbackProvider;
    }
    void setGlyphFallbackProvider(std::shared_ptr<const TerminalGlyphFallbackProvider> provider) {
        set(look_.glyphFallbackProvider, std::move(provider));
    }

    // ---- Who draws

    /// Lets the GPU draw the text. When it can't, the painter goes on.
    std::expected<void, GpuError> setUseGpu(bool on);
    bool isUsingGpuRenderer() const { return renderer_ != nullptr; }
    /// None while the painter draws.
    std::shared_ptr<FrameRenderer> gpuRenderer() const { return renderer_ ? renderer_->frames() : nullptr; }
    GpuBufferingMode gpuBufferingMode() const { return look_.gpuBufferingMode; }
    void setGpuBufferingMode(GpuBufferingMode mode) { set(look_.gpuBufferingMode, mode); }
    GpuTextBlending gpuTextBlending() const { return look_.gpuTextBlending; }
    void setGpuTextBlending(GpuTextBlending blending) { set(look_.gpuTextBlending, blending); }

    // ---- Colours

    using Color = platform::Color;
    /// Until they are set, text and ground have the desktop's colours.
    Color nativeForegroundColor() const;
    void setNativeForegroundColor(const Color& color) { set(foreground_, std::optional(color)); }
    /// Its opacity is seen only in windows with `Qt::WA_TranslucentBackground`.
    Color nativeBackgroundColor() const;
    void setNativeBackgroundColor(const Color& color) { set(background_, std::optional(color)); }
    const Color& selectedTextBackgroundColor() const { return look_.appearance.selectedTextBackgroundColor; }
    void setSelectedTextBackgroundColor(const Color& color) {
        set(look_.appearance.selectedTextBackgroundColor, color);
    }
    const Color& selectedTextForegroundColor() const { return look_.appearance.selectedTextForegroundColor; }
    void setSelectedTextForegroundColor(const Color& color) {
        set(look_.appearance.selectedTextForegroundColor, color);
    }
    /// None: the colour of text.
    const std::optional<Color>& caretColor() const { return caretColor_; }
    void setCaretColor(const std::optional<Color>& color) { set(caretColor_, color); }
    /// None: the colour of the ground.
    const std::optional<Color>& caretTextColor() const { return caretTextColor_; }
    void setCaretTextColor(const std::optional<Color>& color) { set(caretTextColor_, color); }
    const std::optional<Color>& linkColor() const { return look_.appearance.linkColor; }
    void setLinkColor(const std::optional<Color>& color) { set(look_.appearance.linkColor, color); }
    const std::optional<Color>& linkUnderlineColor() const { return look_.appearance.linkUnderlineColor; }
    void setLinkUnderlineColor(const std::optional<Color>& color) {
        set(look_.appearance.linkUnderlineColor, color);
    }

  protected:
    bool event(QEvent* event) override;
    void changeEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

  private:
    template <typename Value>
    void set(Value& setting, std::type_identity_t<Value> value) {
        setting = std::move(value);
        repaintAll();
    }
    template <typename Value>
    void setNew(Value& setting, Value value) {
        if (setting != value) set(setting, value);
    }
    void repaintAll();

    platform::Size viewSize() const;
    void measure();
    void updateMetrics();
    void checkScale();
    void tellGridSize();

    FrameViewState capture() const;
    std::optional<ExternalRenderOwner::Damage> prepare();
    QRegion paint(const ExternalRenderOwner::Damage& damage);
    void paintWhole();
    void showEmpty();
    void drawWithGpu();
    platform::PixelRect takeDrawn();
    void frameFinished();
    void deviceLost();
    const BidiRowLayout* layout(std::int64_t row) const;

    std::weak_ptr<TerminalExternalFrameSource> source_;
    ExternalRenderOwner owner_;
    std::optional<std::vector<TerminalExternalLinkRange>> linkRanges_;

    platform::Font font_;
    std::vector<platform::Font> fallbackFonts_;
    double lineSpacing_ = 1;
    ViewGeometry geometry_;
    FrameTerminalSize toldGrid_;

    /// What frames are drawn with. Sizes and the colours below are filled in for each frame.
    FrameViewState look_;
    std::optional<Color> foreground_;
    std::optional<Color> background_;
    std::optional<Color> caretColor_;
    std::optional<Color> caretTextColor_;

    ViewPicture picture_;
    ViewCaret caret_;
    std::unique_ptr<ViewRenderer> renderer_; ///< while the GPU draws
    RenderViewProgress progress_{*this, picture_};
    const std::shared_ptr<FrameDriverSignal> signal_;
    FrameDriver driver_;
    const std::shared_ptr<ViewWindow> window_;
};

} // namespace cobaltine
