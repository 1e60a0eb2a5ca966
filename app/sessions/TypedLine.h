#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace tidewell {

/// The command line as far as the user's own keys tell it. Once a key did something that only the shell
/// knows, like Tab or an arrow, the line is untracked until the next one begins.
class TypedLine {
  public:
    /// None while the line is untracked.
    const std::optional<std::string>& text() const { return text_; }
    void replace(std::string text) { text_ = std::move(text); }
    /// The next line is empty.
    void begin() { *this = {}; }
    /// What stands behind the cursor may belong to it: a key cut it at a place that only the shell knew, or
    /// may have filled it up.
    bool mayHaveRest() const { return mayHaveRest_; }
    /// A key may have led the cursor into the line. Else only what the shell proposes stands behind it.
    bool mayStandInside() const { return mayStandInside_; }
    /// What was typed before Tab, while later keys took nothing away. The screen may still have to show it.
    const std::string& knownBegin() const { return knownBegin_; }
    /// A key may have listed below the line how it could go on.
    bool mayList() const { return mayList_; }

    /// Follows one batch of input. `submit` hears of each line that a key may run, with the line still
    /// there. What is pasted between marks is typed text, line breaks included.
    void type(std::string_view bytes, const std::function<void()>& submit);

  private:
    void append(std::string_view bytes);
    void removeLastCharacter();

    std::optional<std::string> text_ = "";
    bool mayHaveRest_ = false;
    bool mayStandInside_ = false;
    bool mayList_ = false;
    std::string knownBegin_;
};

} // namespace tidewell
