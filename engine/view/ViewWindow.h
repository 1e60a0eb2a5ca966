#pragma once

#include "engine/frames/FrameWindow.h"

#include <QObject>
#include <QPointer>
#include <QWidget>
#include <QWindow>

namespace cobaltine {

/// The window around a view, as the frames know it.
class ViewWindow final : public QObject, public FrameWindow {
  public:
    explicit ViewWindow(QWidget& view);

    bool isVisible() const override;
    platform::Duration refreshPeriod() const override;
    void setChangeHandler(std::function<void()> handler) override { changed_ = std::move(handler); }

  private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void follow();

    QWidget& view_;
    QPointer<QWindow> window_;
    QPointer<QWidget> topLevel_;
    std::function<void()> changed_;
};

} // namespace cobaltine
