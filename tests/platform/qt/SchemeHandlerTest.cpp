#include "platform/qt/SchemeHandler.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

using namespace platform;

namespace {

/// A scheme that no program on any machine is registered for.
std::string opener() {
    SchemeHandler found;
    while (!found) { // a busy machine may take too long to tell
        bool isAnswered = false;
        findSchemeHandler("x-known-to-nobody", [&](const SchemeHandler& program) {
            found = program;
            isAnswered = true;
        });
        while (!isAnswered) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    return *found;
}

} // namespace

TEST(SchemeHandler, namesTheBrowserThatTheDesktopsHelperWouldTry) {
    const QTemporaryDir programs;
    for (const char* name : {"chromium", "firefox", "links"}) {
        const std::filesystem::path file = std::filesystem::path(programs.path().toStdString()) / name;
        std::ofstream(file) << "#!/bin/sh\n";
        std::filesystem::permissions(file, std::filesystem::perms::owner_all);
    }
    struct Case {
        const char* desktop;
        const char* browser;
        const char* opener;
    };
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", programs.path().toUtf8());
    for (const auto& [desktop, browser, expected] : {
             Case{"", "", "firefox"},
             Case{"sway", "missing:links -g %s:chromium", "links"},
             Case{"XFCE", "missing", ""},
             Case{"ubuntu:GNOME", "firefox", ""},
         }) {
        qputenv("XDG_CURRENT_DESKTOP", desktop);
        qputenv("BROWSER", browser);
        EXPECT_EQ(opener(), expected) << desktop << ": " << browser;
    }
    qunsetenv("XDG_CURRENT_DESKTOP");
    qunsetenv("BROWSER");
    qputenv("PATH", path);
}
