#pragma once

#include <QWidget>
#include <functional>
#include <optional>
#include <utility>

namespace tidewell {

/// Something that lies over the page until it is done with.
class Sheet : public QWidget {
  public:
    /// Called once. Whoever shows the sheet takes it away then.
    std::function<void()> closed;
    /// Called when it would like another height.
    std::function<void()> grown;
    /// Whether something was typed that nobody has saved.
    std::function<bool()> hasEdits = [] { return false; };

    virtual int preferredWidth() const = 0;
    virtual int preferredHeight(int width) const = 0;
    /// From the top of what it covers. None puts it near the middle.
    virtual std::optional<int> preferredTop() const { return std::nullopt; }
    /// Where one starts typing.
    virtual QWidget* firstInput() const = 0;

    void close() {
        if (const auto tell = std::exchange(closed, nullptr)) tell();
    }
};

} // namespace tidewell
