#pragma once

#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <string>
#include <vector>

/// `vt window` with a shell script, and what it prints.
class ShownWindow {
  public:
    ShownWindow(const std::vector<std::string>& variables, const QStringList& options,
                const QString& script) {
        QStringList environment;
        for (const std::string& entry : variables) environment << QString::fromStdString(entry);
        program_.setEnvironment(environment);
        program_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        program_.start(VT_PROGRAM,
                       QStringList{"window", "--events"} + options + QStringList{"--", "sh", "-c", script});
    }
    ~ShownWindow() {
        if (program_.state() == QProcess::NotRunning) return;
        program_.kill();
        program_.waitForFinished();
    }

    /// Skips the events before it; empty when it doesn't come.
    QJsonObject next(const QString& event) {
        while (true) {
            while (!program_.canReadLine())
                if (!program_.waitForReadyRead(20'000)) return {};
            const QJsonObject read = QJsonDocument::fromJson(program_.readLine()).object();
            if (read["event"] == event) return read;
        }
    }
    /// The next title is the script's way to say something.
    std::string said() { return next("title")["title"].toString().toStdString(); }
    std::string typed() { return next("input")["text"].toString().toLatin1().toStdString(); }

    int exitStatus() {
        program_.waitForFinished();
        return program_.exitStatus() == QProcess::NormalExit ? program_.exitCode() : -1;
    }

  private:
    QProcess program_;
};

/// For scripts: the next title says something.
inline const QString say = "say() { printf '\\033]2;%s\\007' \"$1\"; }; ";
