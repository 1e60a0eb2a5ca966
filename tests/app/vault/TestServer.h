#pragma once

#include <QCoreApplication>
#include <QProcess>
#include <csignal>
#include <gtest/gtest.h>
#include <string>
#include <sys/prctl.h>

namespace tidewell {

/// The real test server, for as long as this lives.
class TestServer {
  public:
    explicit TestServer(const QStringList& arguments = {}) {
        program_.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
        program_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        program_.start(QCoreApplication::applicationDirPath() + "/test-sync-server", arguments);
        while (!program_.canReadLine() && program_.waitForReadyRead()) {
        }
        url = program_.readLine().trimmed().toStdString();
        EXPECT_TRUE(url.starts_with("http://127.0.0.1:"));
    }
    ~TestServer() {
        program_.kill();
        program_.waitForFinished();
    }

    std::string url;

  private:
    QProcess program_;
};

} // namespace tidewell
