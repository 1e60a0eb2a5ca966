#pragma once

#include "engine/glyphs/TerminalPicture.h"

#include <QPaintEvent>
#include <QRegion>
#include <QTimer>
#include <QWidget>
#include <optional>

namespace cobaltine {

/// A view's pixels on their way into its window: the picture, and a second bitmap where text and layers lie
/// together.
class ViewPicture {
  public:
    explicit ViewPicture(QWidget& widget);

    /// Its layers may be changed; `show` brings what they return into the window.
    TerminalPicture picture;

    /// Whether the widget already shows these pixels of the picture when the call returns.
    enum class When : std::uint8_t { now, soon };
    void show(const QRegion& area, When when);
    void show(const platform::PixelRect& area, When when = When::now) { show(inWidget(area), when); }
    QRegion inWidget(const platform::PixelRect& area) const;
    /// Uses the pause that may follow a frame, so that the next one is shown sooner.
    void frameShown() { calm_.start(calmMs); }

    void paintEvent(const QPaintEvent& event);
    bool isEmpty() const { return picture.width() == 0; }
    void discard();

  private:
    /// Long enough for the server to have drawn the frame, and short for somebody who types.
    static constexpr int calmMs = 3;
    void waitForServer();

    QWidget& widget_;
    QTimer calm_;
    QPoint lastShown_;
    std::optional<platform::Bitmap> composed_;
};

} // namespace cobaltine
