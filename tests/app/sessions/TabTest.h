#pragma once

#include "app/sessions/TerminalSession.h"

#include "app/sessions/SSHTerminalView.h"
#include "tests/app/sessions/StandInModel.h"
#include "tests/app/vault/TestMachine.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <vector>

namespace tidewell {

/// Tabs on this machine, and what they were heard to do.
struct TabTest : testing::Test {
    FreshSurroundings surroundings;
    platform::Settings settings{surroundings->settingsFile};
    std::shared_ptr<platform::Queue> mainQueue = std::make_shared<platform::MainQueue>();
    AgentManager agent{*surroundings};
    StandInModel model;
    CommandGuard guard{model};
    CommandCompleter completer;
    std::vector<std::string> sounds;

    std::shared_ptr<TerminalSession> open(const HostEntry& host, TerminalSession::Start start);
    /// A shell script in the place of ssh.
    std::shared_ptr<TerminalSession> openScript(const std::string& script, const HostEntry& host = {});

    static std::string textOf(const TerminalSession& session);
    static void waitForText(const TerminalSession& session, const std::string& text);
    static void waitFor(const TerminalSession& session, SessionState::Kind kind);
};

/// Logs in like ssh, then goes on with the script.
std::string afterLogin(const std::string& script);

} // namespace tidewell
