#pragma once

#include <QDBusMessage>
#include <QObject>

namespace tidewell {

/// Qt brings signals of a bus only to slots. Qt's compiler for those reads no more of C++ than this.
class SignalReceiver : public QObject {
    Q_OBJECT

  public Q_SLOTS:
    virtual void hear(const QDBusMessage& signal) = 0;
};

} // namespace tidewell
