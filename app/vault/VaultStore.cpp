#include "app/vault/VaultStore.h"

#include "app/vault/VaultSettings.h"
#include "platform/File.h"

#include <QUrl>
#include <algorithm>
#include <cstdlib>

namespace tidewell {

namespace {

constexpr std::string_view earlierServers[] = {"https://vault.tidewell.invalid/",
                                               "https://tidewell.invalid/sync/"};

void moveToTheCurrentServer(platform::Settings& settings) {
    const std::string stored = settings[setting::serverURL];
    const auto isNamed = [&](std::string_view server) { return stored.contains(server); };
    if (std::ranges::any_of(earlierServers, isNamed))
        settings.set(setting::serverURL, setting::serverURL.fallback);
}

template <typename Entry>
std::vector<Entry> visible(const std::vector<Entry>& entries) {
    std::vector<Entry> result;
    std::ranges::copy_if(entries, std::back_inserter(result), std::not_fn(&Entry::deleted));
    return result;
}

std::unexpected<VaultError> notSaved(const std::string& why) {
    return std::unexpected(VaultError{VaultError::Kind::other, "Не удалось сохранить хранилище: " + why});
}

bool isPlainHttpAllowed() {
    const char* allowed = std::getenv("TIDEWELL_ALLOW_HTTP");
    return allowed && std::string_view(allowed) == "1";
}

} // namespace

VaultStore::VaultStore(const Surroundings& surroundings, platform::Settings& settings, Helpers helpers)
    : file_(surroundings.applicationFolder / "vault.json"),
      settings_(settings),
      http_(helpers.http),
      agent_(helpers.agent),
      keychain_(surroundings, helpers.fingerprints),
      // A Qt task runs at once up to its first wait, so what is scheduled always goes through the queue.
      pendingSync_(helpers.mainQueue, [this] { syncNow(); }),
      periodic_(helpers.mainQueue, [this] { tick(); }) {
    readLocalFile();
    moveToTheCurrentServer(settings_);
}

VaultStore::~VaultStore() {
    saveAgain();
}

std::vector<HostEntry> VaultStore::visibleHosts() const {
    return visible(data_.hosts);
}

std::vector<SSHKeyEntry> VaultStore::visibleKeys() const {
    return visible(data_.keys);
}

std::vector<SnippetEntry> VaultStore::visibleSnippets() const {
    return visible(data_.snippets);
}

void VaultStore::readLocalFile() {
    lastError_.reset();
    const auto text = platform::readFile(file_);
    if (text) local_ = LocalFile::fromJson(*text);
    std::error_code isNoLink;
    const auto target = std::filesystem::read_symlink(file_, isNoLink);
    if (local_) {
        phase_ = Phase::locked;
    } else if (text || text.error() != std::errc::no_such_file_or_directory) {
        lastError_ = VaultError{VaultError::Kind::corrupted}.description() +
                     ". Он сохранится: новое хранилище не займёт его места.";
    } else if (!isNoLink) {
        lastError_ = "Хранилище должно быть в " + (file_.parent_path() / target).lexically_normal().string() +
                     ", но там ничего нет.";
    }
}

VaultStore::Outcome VaultStore::place(const LocalFile& file) {
    if (phase_ == Phase::setup) readLocalFile();
    if (local_) {
        changed.notify();
        return std::unexpected(VaultError{VaultError::Kind::other, "Хранилище уже есть"});
    }
    if (const auto aside = platform::setDamagedFileAside(file_); !aside)
        return notSaved(aside.error().message());
    if (const auto written = platform::replaceFile(file_, file.json()); !written)
        return notSaved(written.error().message());
    settings_.set(setting::syncEnabled, file.email.has_value());
    return {};
}

void VaultStore::persist(Change change) {
    if (!keys_ || !local_) return;
    const Outcome saved = save(change);
    if (saved) return dismissError();
    lastError_ = saved.error().description();
    changed.notify();
}

VaultStore::Outcome VaultStore::save(Change change) {
    const bool isUnsent = local_->dirty || change == Change::edit;
    const std::span<const VaultData> known(known_.begin(), isUnsent ? known_.end() : known_.begin());
    if (const auto sealed = local_->seal(data_, *keys_, known); !sealed)
        return notSaved(sealed.error().description());
    local_->dirty = isUnsent;
    return writeLocalFile();
}

void VaultStore::dismissError() {
    if (!lastError_) return;
    lastError_.reset();
    changed.notify();
}

VaultStore::Outcome VaultStore::saveAgain() {
    if (phase_ == Phase::setup || isSaved_) return {};
    const Outcome saved = writeLocalFile();
    if (saved) dismissError();
    return local_ && local_->dirty ? saved : Outcome(); // what was sent comes back from the server
}

VaultStore::Outcome VaultStore::writeLocalFile() {
    if (!local_) return {};
    const auto written = platform::replaceFile(file_, local_->json());
    isSaved_ = written.has_value();
    if (!written) return notSaved(written.error().message());
    return {};
}

std::optional<SyncClient> VaultStore::makeSyncClient(std::string_view email) const {
    const std::string address = settings_[setting::serverURL];
    const QUrl url(QString::fromStdString(address), QUrl::StrictMode);
    if (!url.isValid() || url.host().isEmpty()) return std::nullopt;
    if (url.scheme() != "https" && !(url.scheme() == "http" && isPlainHttpAllowed())) return std::nullopt;
    return SyncClient{.baseURL = address, .email = SyncClient::normalized(email), .http = &http_};
}

} // namespace tidewell
