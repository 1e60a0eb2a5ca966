#pragma once

#include <QCoroTask>
#include <string>

namespace tidewell {

/// Checks vault and sync from end to end: two machines share one account on a real server. The account stays
/// there, so the server must not know it yet.
class SyncSelfTest {
  public:
    /// True when every check passed.
    static QCoro::Task<bool> run(std::string serverURL);
};

} // namespace tidewell
