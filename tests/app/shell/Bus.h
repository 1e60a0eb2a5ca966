/*
 * Starts a private dbus-daemon on a socket in a fresh folder and hands out connections to it, so
 * that tests can claim bus names apart from the desktop's own bus.
 */
#pragma once

#include "app/vault/Surroundings.h"
#include "platform/HelperProgram.h"

#include <QDBusConnection>
#include <unistd.h>

namespace tidewell {

/// A bus of the test's own.
struct Bus {
    static constexpr char program[] = "/usr/bin/dbus-daemon";
    static bool isPossible() { return access(program, X_OK) == 0; }

    Bus() {
        // The daemon member has started by now; its socket gets up to 500 times 10 ms, which is 5
        // seconds, to appear.
        for (int i = 0; i < 500 && access(socket.c_str(), F_OK) != 0; ++i) usleep(10'000);
    }
    std::string address() const { return "unix:path=" + socket; }
    QDBusConnection connection(const char* name) const {
        return QDBusConnection::connectToBus(QString::fromStdString(address()), name);
    }

    FreshSurroundings folder;
    const std::string socket = folder->agentFolder / "bus";
    platform::HelperProgram daemon{{program,
                                    {"--session", "--nofork", "--nopidfile", "--address=" + address()},
                                    {"PATH=/usr/bin:/bin"}}};
};

} // namespace tidewell
