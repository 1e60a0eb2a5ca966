#pragma once

#include "app/vault/LocalFile.h"
#include "platform/qt/HttpClient.h"

#include <QJsonObject>

namespace tidewell {

/// One account on one sync server, and what can be asked of it. The server sees sealed vaults only; it knows
/// the account's owner by the credential.
///
/// Nothing here is used any more once a request is on its way, so client and arguments may go.
struct SyncClient {
    using Credential = platform::SecretBytes<32>;
    template <typename Result>
    using Answer = QCoro::Task<std::expected<Result, VaultError>>;

    std::string baseURL; ///< every endpoint's path is appended to it
    std::string email;   ///< trimmed and lower-cased
    platform::HttpClient* http;
    std::chrono::milliseconds patience = platform::HttpRequest().patience; ///< with a server that is silent

    bool operator==(const SyncClient&) const = default;

    /// An e-mail as the account is known by, from what was typed.
    static std::string normalized(std::string_view email);

    /// What a vault's keys are derived with.
    struct Meta {
        platform::Bytes salt;
        std::int64_t iterations;
    };
    Answer<Meta> meta() const;

    /// Makes the account for this vault. Gives the revision of the server's first copy.
    Answer<std::int64_t> registerAccount(const LocalFile& vault, const Credential& credential) const;
    Answer<void> deleteAccount(const Credential& credential) const;

    /// The server's copy of the vault.
    struct Copy {
        std::int64_t rev;
        std::optional<platform::Bytes> vault;
    };
    Answer<Copy> pull(const Credential& credential) const;

    struct PushResult {
        enum { stored, conflict } outcome; ///< a conflict: the server's copy is no longer the one built upon
        std::int64_t rev;                  ///< of the copy the server has now
    };
    Answer<PushResult> push(std::int64_t baseRev, std::span<const std::uint8_t> vault,
                            const Credential& credential) const;

    /// Whether the server writes to the account's owner when a host comes or goes.
    Answer<void> setNotifyHosts(bool notify, const Credential& credential) const;

    struct HostEvent {
        bool isAdded; ///< else removed
        std::string name;
        std::string device;
    };
    QCoro::Task<> post(const HostEvent& event, const Credential& credential) const;

  private:
    struct Request;
    struct Reply;

    Answer<Reply> send(const Request& request, const Credential* credential = nullptr) const;
};

} // namespace tidewell
