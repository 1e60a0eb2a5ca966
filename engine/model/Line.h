#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace cobaltine {

/// A piece of selected text, and where it came from.
struct LineFragment {
    std::optional<std::string> text;
    std::int64_t line = 0;
    std::int64_t location = 0;
    std::int64_t length = 0;

    bool operator==(const LineFragment&) const = default;
};

/// One line of selected text as it is handed out.
class Line {
  public:
    void append(LineFragment fragment) {
        length_ += fragment.length;
        fragments_.push_back(std::move(fragment));
    }

    const std::vector<LineFragment>& fragments() const { return fragments_; }
    std::int64_t length() const { return length_; }

    std::string debugDescription() const {
        if (fragments_.empty()) return "[]";
        std::string text = std::to_string(fragments_.size()) + "/" + std::to_string(length_) + ": [";
        for (const LineFragment& fragment : fragments_)
            text += (fragment.text == "\n" ? "\\n" : fragment.text.value_or("")) + "][";
        return text;
    }

  private:
    std::vector<LineFragment> fragments_;
    std::int64_t length_ = 0;
};

} // namespace cobaltine
