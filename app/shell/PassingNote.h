#pragma once

#include "app/shell/ScreenReader.h"

#include <QTimer>
#include <chrono>
#include <functional>

namespace tidewell {

/// Says at an entry what was just done with it, in the place of something that stands there always.
class PassingNote final {
  public:
    /// `changed` is called whenever the words come or go.
    PassingNote(QWidget& entry, std::function<void()> changed) : changed_(std::move(changed)), voice_(entry) {
        end_.setSingleShot(true);
        end_.callOnTimeout([this] { set({}); });
    }

    /// Until then, or until something else is said.
    void say(const QString& text, std::chrono::milliseconds duration = std::chrono::seconds(4)) {
        end_.start(duration);
        set(text);
    }
    /// Empty most of the time.
    const QString& text() const { return text_; }

  private:
    void set(const QString& text) {
        text_ = text;
        changed_();
        voice_.say(text);
    }

    const std::function<void()> changed_;
    Voice voice_;
    QString text_;
    QTimer end_;
};

} // namespace tidewell
