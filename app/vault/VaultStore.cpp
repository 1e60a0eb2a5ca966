#include "app/vault/VaultStore.h"

#include "app/vault/VaultSettings.h"

#include <QUrl>
#include <algorithm>
#include <cstdlib>
#include <utility>

namespace tidewell {

using namespace std::chrono_literals;

namespace {

constexpr int lastPatiences = 5; ///< of a program that ends whatever comes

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

std::unexpected<VaultError> noAnswer() {
    return notSaved("его диск не отвечает");
}

bool isPlainHttpAllowed() {
    const char* allowed = std::getenv("TIDEWELL_ALLOW_HTTP");
    return allowed && std::string_view(allowed) == "1";
}

} // namespace

VaultStore::VaultStore(const Surroundings& surroundings, platform::Settings& settings, Helpers helpers)
    : mainQueue_(helpers.mainQueue),
      place_(VaultPlace(surroundings.applicationFolder / "vault.json"), helpers.disk, helpers.patience),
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
    end();
}

void VaultStore::end() {
    agent_.stop(); // a program that is killed while it waits leaves no keys behind
    saveAtEnd(lastPatiences);
    agent_.stop(); // it was given what others have written meanwhile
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

bool VaultStore::readLocalFile() {
    if (auto found = place_.ask(&VaultPlace::lookAtStart)) {
        beginWith(std::move(*found));
        return true;
    }
    lastError_ = "Диск, на котором лежит хранилище, не отвечает. Оно появится, как только он ответит.";
    onceItAnswers(&VaultPlace::lookAtStart, [this](VaultPlace::Finding found) {
        if (phase_ != Phase::setup) return;
        beginWith(std::move(found));
        changed.notify();
    });
    return false;
}

void VaultStore::beginWith(VaultPlace::Finding found) {
    using enum VaultPlace::Finding::Kind;
    lastError_.reset();
    if (found.kind == unreadable)
        lastError_ = (found.error ? "Файл " + found.text + " не читается: " + found.error.message()
                                  : VaultError{VaultError::Kind::corrupted}.description()) +
                     ". Он сохранится: новое хранилище не займёт его места.";
    if (found.kind == noDisk) lastError_ = "Хранилище должно быть в " + found.text + ", но там ничего нет.";
    if (found.kind != vault) return;
    phase_ = Phase::locked;
    follow(std::move(found));
}

void VaultStore::follow(VaultPlace::Finding found) {
    if (phase_ != Phase::locked || !isSaved_ || !found.vault) return;
    local_ = std::move(found.vault);
    place_.tell(&VaultPlace::remember, std::move(found.text));
}

VaultStore::Outcome VaultStore::place(const LocalFile& file) {
    if (phase_ == Phase::setup && !readLocalFile()) return noAnswer();
    if (local_) {
        changed.notify();
        return std::unexpected(VaultError{VaultError::Kind::other, "Хранилище уже есть"});
    }
    settings_.set(setting::syncEnabled, file.email.has_value());
    const Outcome written = write(file, platform::OldFile::kept);
    if (written == noAnswer()) {
        readLocalFile(); // it appears once it is there
        changed.notify();
    }
    return written;
}

void VaultStore::persist(Change change) {
    if (!keys_ || !local_) return;
    const Outcome saved = save(change);
    if (saved) return forgetFailure();
    lastError_ = saved.error().description();
    changed.notify();
}

void VaultStore::saveLate(platform::Instant began) {
    late_ = std::make_shared<const LocalFile>(*local_);
    const std::weak_ptr latest = late_;
    const auto replace = [latest](VaultPlace& place) {
        const auto vault = latest.lock();
        return vault && place.replaceLate(*vault);
    };
    onceItAnswers(replace, [this, latest, began](bool isThere) {
        const bool wasSlow = std::exchange(isDiskSlow_, platform::Clock::now() - began > 2s);
        if (latest.expired()) return;
        if (isThere) return noteSaved();
        if (!wasSlow) saveAgain(); // else the next tick joins what others have written there
    });
}

void VaultStore::noteSaved() {
    isSaved_ = true;
    late_.reset();
    forgetFailure();
}

VaultStore::Outcome VaultStore::save(Change change) {
    if (!local_) return {};
    const platform::Instant began = platform::Clock::now();
    isSaved_ = false;
    late_.reset();
    const auto found = takeOver(placeToSave().ask(&VaultPlace::lookInTurn));
    const bool hasNews = found == Found::news;

    const bool isUnsent = local_->dirty || change == Change::edit || hasNews;
    // Without an account what was deleted would stay in the file for ever.
    const bool keepsKnown = isUnsent && local_->email;
    const std::span<const VaultData> known(known_.begin(), keepsKnown ? known_.end() : known_.begin());
    if (const auto sealed = keys_ ? local_->seal(data_, *keys_, known) : Outcome(); !sealed) {
        place_.tell(&VaultPlace::endTurn);
        return notSaved(sealed.error().description());
    }
    local_->dirty = isUnsent;

    // Sealed by now, edits that can't be written wait, also while the vault is locked.
    const bool isOther = found == Found::anotherFile;
    const Outcome written =
        found ? write(*local_, isOther ? platform::OldFile::kept : platform::OldFile::replaced)
              : std::unexpected(found.error());
    hasSetAside_ |= isOther && written;
    place_.tell(&VaultPlace::endTurn);
    if (hasNews) {
        agent_.sync(visibleKeys());
        scheduleSync(1500ms);
    }
    if (hasNews || isOther) changed.notify();
    if (written == noAnswer()) saveLate(began);
    return written;
}

std::expected<VaultStore::Found, VaultError>
VaultStore::takeOver(std::optional<VaultPlace::Finding> finding) {
    using enum VaultPlace::Finding::Kind;
    if (!finding) return noAnswer();
    switch (finding->kind) {
    case asLeft:
    case nothing: return Found::nothingNew;
    case noDisk: return notSaved("оно должно быть в " + finding->text + ", но там ничего нет");
    case vault: {
        if (finding->vault->salt != local_->salt) break;
        if (!keys_)
            return notSaved("его изменили в другом месте, а соединить изменения можно, только открыв его");
        const auto there = finding->vault->open(*keys_);
        if (!there) break;
        const bool hasNews = bringTogether(*finding, *there);
        place_.tell(&VaultPlace::remember, std::move(finding->text));
        return hasNews ? Found::news : Found::nothingNew;
    }
    case unreadable: break;
    }
    if (hasSetAside_)
        return notSaved("на его месте снова другой файл. Возможно, его сохраняет ещё одна программа");
    return Found::anotherFile;
}

VaultStore::Outcome VaultStore::write(const LocalFile& file, platform::OldFile old) {
    const auto replaced = placeToSave().ask(&VaultPlace::replace, file, old);
    if (!replaced) return noAnswer();
    const auto& kept = *replaced;
    if (!kept) return notSaved(kept.error().message());
    if (!kept->empty())
        setAside_ = "На месте хранилища лежал другой файл. Он сохранён: " + kept->lexically_normal().string();
    isSaved_ = true;
    isDiskSlow_ = false;
    return {};
}

void VaultStore::forgetFailure() {
    if (!lastError_) return;
    lastError_.reset();
    changed.notify();
}

void VaultStore::dismissError() {
    if (!lastError()) return;
    (lastError_ ? lastError_ : setAside_).reset();
    changed.notify();
}

VaultStore::Outcome VaultStore::saveAgain(int patiences) {
    if (phase_ == Phase::setup || (isSaved_ && !isCopyBehind())) return {};
    place_.insist(patiences);
    // What is on its way to a slow disk is not written twice.
    const auto isThere = late_ ? place_.ask(&VaultPlace::replaceLate, *late_) : std::optional(false);
    const Outcome saved = !isThere ? noAnswer() : *isThere ? Outcome() : save(Change::sync);
    if (saved) noteSaved();
    return local_ && local_->dirty ? saved : Outcome(); // what was sent comes back from the server
}

VaultStore::Outcome VaultStore::saveAtEnd(int patiences) {
    hasSetAside_ = false;
    return saveAgain(patiences);
}

std::optional<SyncClient> VaultStore::makeSyncClient(std::string_view email) const {
    const std::string address = settings_[setting::serverURL];
    const QUrl url(QString::fromStdString(address), QUrl::StrictMode);
    if (!url.isValid() || url.host().isEmpty()) return std::nullopt;
    if (url.scheme() != "https" && !(url.scheme() == "http" && isPlainHttpAllowed())) return std::nullopt;
    return SyncClient{.baseURL = address, .email = SyncClient::normalized(email), .http = &http_};
}

} // namespace tidewell
