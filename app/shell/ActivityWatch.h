#pragma once

#include "app/vault/VaultStore.h"

#include <QObject>

namespace tidewell {

/// Notes whatever the person does in any window, so that the vault stays open meanwhile. What comes after the
/// time is over, as after a night's sleep, finds it locked and goes nowhere.
class ActivityWatch final : public QObject {
  public:
    explicit ActivityWatch(VaultStore& store);

  private:
    bool eventFilter(QObject* watched, QEvent* event) override;

    VaultStore& store_;
    bool keyCameTooLate_ = false;
};

} // namespace tidewell
