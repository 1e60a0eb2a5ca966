#pragma once

#include "app/sessions/KeyTools.h"
#include "app/sessions/TerminalSessions.h"
#include "app/shell/AppTheme.h"
#include "app/shell/UIState.h"
#include "app/tools/PingMonitor.h"
#include "app/tools/UpdateChecker.h"
#include "app/vault/VaultStore.h"

namespace tidewell {

class PanelLayer;

/// What pages and editors work with.
struct Services {
    VaultStore& store;
    TerminalSessions& sessions;
    UIState& ui;
    PingMonitor& pings;
    UpdateChecker& updates;
    KeyTools keyTools;
    PanelLayer& panels;
};

} // namespace tidewell
