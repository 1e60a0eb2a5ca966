#include "platform/qt/Pasteboard.h"

#include <QGuiApplication>
#include <QMimeData>
#include <algorithm>

namespace platform {

namespace {

constexpr std::string_view plainText = "text/plain";

class DesktopPasteboard final : public Pasteboard {
  public:
    explicit DesktopPasteboard(QClipboard::Mode mode) : mode_(mode) {
        QObject::connect(&clipboard(), &QClipboard::changed, [this](QClipboard::Mode changed) {
            if (changed == mode_) ++changeCount_;
        });
    }

    std::vector<std::string> types() const override {
        std::vector<std::string> result;
        if (const QMimeData* content = clipboard().mimeData(mode_))
            for (const QString& type : content->formats()) result.push_back(type.toStdString());
        return result;
    }
    std::optional<QByteArray> data(std::string_view type) const override {
        const QString name = QString::fromUtf8(type.data(), static_cast<qsizetype>(type.size()));
        const QMimeData* content = clipboard().mimeData(mode_);
        if (!content || !content->hasFormat(name)) return std::nullopt;
        return content->data(name);
    }
    std::optional<std::string> text() const override {
        const QMimeData* content = clipboard().mimeData(mode_);
        if (!content || !content->hasText()) return std::nullopt;
        return content->text().toStdString();
    }
    std::int64_t changeCount() const override { return changeCount_; }

    bool exists() const override { return mode_ != QClipboard::Selection || clipboard().supportsSelection(); }
    bool set(std::vector<Item> items) override {
        if (!exists()) return false;
        auto* content = new QMimeData; // the clipboard takes it over
        for (const Item& item : items) content->setData(QString::fromStdString(item.type), item.data);
        clipboard().setMimeData(content, mode_);
        return true;
    }
    void setText(std::string_view text) override {
        if (exists())
            clipboard().setText(QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())), mode_);
    }

  private:
    static QClipboard& clipboard() { return *QGuiApplication::clipboard(); }

    const QClipboard::Mode mode_;
    std::int64_t changeCount_ = 0;
};

} // namespace

Pasteboard& Pasteboard::clipboard() {
    static Pasteboard& board = *new DesktopPasteboard(QClipboard::Clipboard);
    return board;
}

Pasteboard& Pasteboard::primarySelection() {
    static Pasteboard& board = *new DesktopPasteboard(QClipboard::Selection);
    return board;
}

std::vector<std::string> MemoryPasteboard::types() const {
    std::vector<std::string> result;
    for (const Item& item : items_) result.push_back(item.type);
    return result;
}

std::optional<QByteArray> MemoryPasteboard::data(std::string_view type) const {
    const auto found = std::ranges::find(items_, type, &Item::type);
    if (found == items_.end()) return std::nullopt;
    return found->data;
}

std::optional<std::string> MemoryPasteboard::text() const {
    const auto bytes = data(plainText);
    return bytes ? std::optional(bytes->toStdString()) : std::nullopt;
}

bool MemoryPasteboard::set(std::vector<Item> items) {
    items_ = std::move(items);
    ++changeCount_;
    return true;
}

void MemoryPasteboard::setText(std::string_view text) {
    set({{std::string(plainText), QByteArray(text.data(), static_cast<qsizetype>(text.size()))}});
}

} // namespace platform
