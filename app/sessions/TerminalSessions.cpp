#include "app/sessions/TerminalSessions.h"

#include "app/sessions/SSHTerminalView.h"
#include "app/sessions/TerminalColors.h"
#include "platform/sound/EventSound.h"

#include <algorithm>
#include <malloc.h>

namespace tidewell {

TerminalSessions::TerminalSessions(VaultStore& store, AgentManager& agent,
                                   std::shared_ptr<platform::Queue> mainQueue)
    : store_(store),
      helpers_({.mainQueue = std::move(mainQueue),
                .agent = agent,
                .settings = store.settings(),
                .guard = guard_,
                .completer = completer_,
                .playSound = platform::playEventSound}) {
    store_.lastSessionInput = [this] {
        platform::BootClock::time_point last{};
        for (const auto& session : sessions_) last = std::max(last, session->lastInput());
        return last;
    };
    vaultChange_ = store_.changed.subscribe([this] {
        for (const auto& session : sessions_) {
            // The master password may be copied next.
            if (store_.phase() == VaultStore::Phase::locked) session->view().takeBackClipboard();
            if (const auto* host = visibleEntry(store_.data().hosts, session->host().id))
                session->hostChanged(*host);
        }
    });
}

TerminalSessions::~TerminalSessions() {
    store_.lastSessionInput = nullptr;
}

void TerminalSessions::open(const HostEntry& host, Opening opening) {
    const auto session = std::make_shared<TerminalSession>(host, startFor(host, opening.command), helpers_);
    if (opening.title) session->setTitle(*opening.title);
    session->latestLogin = [this, id = host.id] { return loginTo(id); };
    session->onConnected = [this, session = session.get()](bool hasShell) {
        if (onConnected) onConnected(session->host(), hasShell);
    };
    session->onUpgrade = [this, session = session.get()] {
        if (onUpgrade) onUpgrade(session->host());
    };
    subscriptions_[session->id()] = session->changed.subscribe([this] { changed.notify(); });
    sessions_.push_back(session);
    selected_ = session->id();
    changed.notify(); // the page takes in the view
    session->start();
}

TerminalSession::Start TerminalSessions::startFor(const HostEntry& host,
                                                  const std::optional<std::string>& command) const {
    const VaultData& vault = store_.data();
    return {
        .launch = sshLaunch(host, vault, helpers_.agent, command),
        .reconnectLaunch = sshLaunch(host, vault, helpers_.agent),
        .command = command,
    };
}

std::optional<TerminalSession::Login> TerminalSessions::loginTo(const platform::Uuid& id) const {
    const HostEntry* const host = visibleEntry(store_.data().hosts, id);
    if (!host) return std::nullopt;
    return TerminalSession::Login{.host = *host, .start = startFor(*host, std::nullopt)};
}

void TerminalSessions::close(const platform::Uuid& id) {
    const auto found = std::ranges::find(sessions_, id, &TerminalSession::id);
    if (found == sessions_.end()) return;
    const auto index = static_cast<std::size_t>(found - sessions_.begin());
    std::shared_ptr<TerminalSession> session = *found;
    sessions_.erase(found);
    subscriptions_.erase(id);
    if (sessions_.empty())
        selected_.reset();
    else if (selected_ == id)
        selected_ = sessions_[std::min(index, sessions_.size() - 1)]->id();

    session->onConnected = nullptr;
    session->view().setClosed(true); // an ssh that waits for its turn stays away
    if (!session->state().isClosed()) session->view().terminate();
    changed.notify(); // the page lets go of the view
    // The view may have asked for this itself, and is still at work.
    helpers_.mainQueue->async([session = std::move(session)]() mutable {
        session.reset();
        malloc_trim(0); // else the C library keeps the memory of its lines
    });
}

void TerminalSessions::closeAll() {
    while (!sessions_.empty()) close(sessions_.back()->id());
    completer_ = {};
}

void TerminalSessions::closeForUser(const platform::Uuid& id) {
    const auto found = std::ranges::find(sessions_, id, &TerminalSession::id);
    if (askToClose && found != sessions_.end() && (*found)->isBusy()) return askToClose(**found);
    close(id);
}

void TerminalSessions::select(const platform::Uuid& id) {
    const bool isOpen = std::ranges::find(sessions_, id, &TerminalSession::id) != sessions_.end();
    if (selected_ == id || !isOpen) return;
    selected_ = id;
    changed.notify();
}

void TerminalSessions::selectAdjacent(int by) {
    if (sessions_.empty()) return;
    const auto found = std::ranges::find(sessions_, selected_, &TerminalSession::id);
    const auto count = static_cast<std::ptrdiff_t>(sessions_.size());
    const std::ptrdiff_t index = found == sessions_.end() ? 0 : found - sessions_.begin();
    select(sessions_[static_cast<std::size_t>((index + by + count) % count)]->id());
}

std::shared_ptr<TerminalSession> TerminalSessions::current() const {
    const auto found = std::ranges::find(sessions_, selected_, &TerminalSession::id);
    return found == sessions_.end() ? nullptr : *found;
}

void TerminalSessions::setFontSize(double points) {
    for (const auto& session : sessions_) session->view().setTerminalFont(platform::Font::monospaced(points));
}

void TerminalSessions::applyAppearance() {
    for (const auto& session : sessions_) TerminalColors::present().applyTo(session->view());
    changed.notify();
}

} // namespace tidewell
