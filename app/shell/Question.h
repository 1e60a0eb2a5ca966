#pragma once

#include "app/shell/Panel.h"

namespace tidewell {

/// Asks once before something that can't be undone. The button says what it does.
class Question final : public Panel {
  public:
    Question(const QString& title, const QString& text, const QString& verb, std::function<void()> action);

    void accept() override;

  private:
    std::function<void()> action_;
};

} // namespace tidewell
