#pragma once

#include <string>
#include <string_view>

namespace tidewell {

/// What a self test prints: one line for each check, then a last one.
class CheckReport {
  public:
    explicit CheckReport(std::string name) : name_(std::move(name)) {}

    void check(std::string_view label, bool passed);
    /// For what ends the test early.
    void error(const std::string& description) { check("error: " + description, false); }

    /// Prints the last line. True when nothing failed.
    bool finish() const;

  private:
    std::string name_;
    int failed_ = 0;
};

} // namespace tidewell
