#pragma once

#include <QByteArray>
#include <QClipboard>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

/// A place for one thing that was copied, in one or more forms. On the main thread.
class Pasteboard {
  public:
    struct Item {
        std::string type; ///< a MIME name
        QByteArray data;
    };

    virtual ~Pasteboard() = default;

    /// In the order of whoever copied it.
    virtual std::vector<std::string> types() const = 0;
    virtual std::optional<QByteArray> data(std::string_view type) const = 0;
    virtual std::optional<std::string> text() const = 0;
    /// Grows with everything that is copied, here or in another program.
    virtual std::int64_t changeCount() const = 0;

    /// Not every desktop has a primary selection.
    virtual bool exists() const { return true; }
    /// Takes the place of what was there. False where the desktop has no such place.
    virtual bool set(std::vector<Item> items) = 0;
    virtual void setText(std::string_view text) = 0;

    /// Those of the desktop. They live as long as the program.
    static Pasteboard& clipboard();
    static Pasteboard& primarySelection();
};

class MemoryPasteboard : public Pasteboard {
  public:
    std::vector<std::string> types() const override;
    std::optional<QByteArray> data(std::string_view type) const override;
    std::optional<std::string> text() const override;
    std::int64_t changeCount() const override { return changeCount_; }
    bool set(std::vector<Item> items) override;
    void setText(std::string_view text) override;

  private:
    std::vector<Item> items_;
    std::int64_t changeCount_ = 0;
};

} // namespace platform
