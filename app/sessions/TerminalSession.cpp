#include "app/sessions/TerminalSession.h"

#include "app/sessions/SSHTerminalView.h"
#include "app/sessions/SessionSettings.h"
#include "app/sessions/TerminalColors.h"
#include "app/vault/VaultSettings.h"
#include "engine/process/EscapeSequences.h"
#include "platform/Text.h"
#include "platform/qt/Desktop.h"

#include <QApplication>
#include <algorithm>
#include <tuple>
#include <utility>

namespace tidewell {

using namespace std::chrono_literals;
using cobaltine::EscapeSequences::bracketedPasteEnd;
using cobaltine::EscapeSequences::bracketedPasteStart;
using platform::Clock;

namespace {

constexpr auto quietTime = 400ms;           ///< without output, before a command may have ended
constexpr auto settledTime = 4s;            ///< connected for so long, before others may use the host
constexpr qsizetype longestTitle = 200;     ///< letters
constexpr std::int64_t scrollback = 10'000; ///< lines, or the start of an upgrade is gone before its end

cobaltine::TerminalView::Options viewOptions(double fontSize) {
    cobaltine::TerminalView::Options options{.font = platform::Font::monospaced(fontSize),
                                             .terminal = cobaltine::TerminalView::defaultOptions()};
    options.terminal.scrollback = scrollback;
    return options;
}

/// Whether a part of the text, when it is typed in one go, would be taken for the answer to what comes before
/// it: sudo asks for a password, and the shell takes a tab for the key and offers how to go on.
bool answersItself(std::string_view commands) {
    const std::size_t lastLine = commands.rfind('\n');
    return commands.contains('\t') ||
           (lastLine != commands.npos && commands.substr(0, lastLine).contains("sudo"));
}

bool isSameLogin(const HostEntry& one, const HostEntry& other) {
    const auto login = [](const HostEntry& host) {
        return std::tie(host.hostname, host.port, host.username, host.jumpHostId);
    };
    return login(one) == login(other);
}

/// Whether ssh reads it before the login, like a "yes" for a new server, or a jump host's password or code.
bool isForSsh(const SentInput& sent, const SessionScreen& screen, const SshTerminalUse& ssh) {
    if (ssh.isRaw) return false;
    if (ssh.isAsking || !ssh.echoes || screen.asksForSecret()) return true;
    // "(me@jump) Verification code: 123456". Another line in the same go may be for the shell.
    const std::string_view row = std::string_view(screen.line).substr(screen.row);
    return sent.lines.size() < 2 && row.starts_with('(') && row.substr(0, row.find(' ')).contains('@');
}

/// Like "dnf up", or "apt upg" while a distant shell still has to show the rest. What else has such a word
/// does no harm.
bool mayUpgrade(const SentInput& sent, const SessionScreen& screen) {
    constexpr std::string_view words[] = {" apt", " dnf", "upgrade", "update"};
    return std::ranges::any_of(sent.lines, [&](const std::optional<std::string>& typed) {
        const std::string line = " " + (typed ? *typed : screen.line);
        return std::ranges::any_of(words, [&](std::string_view word) { return line.contains(word); });
    });
}

} // namespace

/// Passes on what the view tells its owner.
class TerminalSession::Delegate final : public cobaltine::LocalProcessTerminalViewDelegate {
  public:
    explicit Delegate(TerminalSession& session) : session_(session) {}

    void sizeChanged(cobaltine::LocalProcessTerminalView&, std::int64_t, std::int64_t) override {}
    void hostCurrentDirectoryUpdate(cobaltine::LocalProcessTerminalView&,
                                    const std::optional<std::string>&) override {}
    void setTerminalTitle(cobaltine::LocalProcessTerminalView&, std::string_view title) override {
        session_.setTitle(std::string(title));
    }
    void clipboardReadRequested(cobaltine::LocalProcessTerminalView&,
                                const std::function<void(bool isAllowed)>& answer) override {
        session_.askForClipboard(answer);
    }
    void processTerminated(cobaltine::LocalProcessTerminalView&, std::optional<int> exitCode) override {
        session_.end(exitCode);
    }
    void processFailedToStart(cobaltine::LocalProcessTerminalView&,
                              const cobaltine::LocalProcessError&) override {
        session_.end(std::nullopt);
    }

  private:
    TerminalSession& session_;
};

TerminalSession::TerminalSession(HostEntry host, Start start, const Helpers& helpers)
    : host_(std::move(host)),
      helpers_(helpers),
      start_(std::move(start)),
      promptCheck_(helpers_.mainQueue, [this] { checkPromptReturned(); }),
      connectionCheck_(helpers_.mainQueue, [this] { checkStillConnected(); }),
      answerCheck_(helpers_.mainQueue, [this] { handleOutput(); }),
      input_({
          .mainQueue = helpers_.mainQueue,
          .guard = helpers_.guard,
          .completer = helpers_.completer,
          .screen = [this] { return commandScreen(); },
          .showsPickList = [this](CursorPlace cursor) { return view_->showsPickList(cursor); },
          .guardEnabled = [this] { return helpers_.settings[setting::commandGuard]; },
          .suggestionsEnabled = [] { return true; },
          .soundAlarm = [this] { helpers_.playSound("dialog-warning"); },
          .sent = [this](const SentInput& sent, const SessionScreen& screen) { noteSent(sent, screen); },
          .hintsChanged = [this] { hintsChanged.notify(); },
      }),
      delegate_(std::make_unique<Delegate>(*this)),
      view_(std::make_unique<SSHTerminalView>(viewOptions(helpers_.settings[setting::fontSize]))) {
    TerminalColors::present().applyTo(*view_);
    view_->setProcessDelegate(delegate_.get());
    view_->onInput = [this] { lastInput_ = platform::BootClock::now(); };
    view_->onClosedEnter = [this] { reconnect(); };
    view_->keyFilter = [this](const TypedInput& input) {
        commandTimer_.typed(input.bytes, Clock::now());
        return input_.filterInput(input);
    };
}

TerminalSession::~TerminalSession() {
    view_->setProcessDelegate(nullptr);
}

void TerminalSession::setTitle(std::string title) {
    // A program may change it all the time, and each one is measured and painted.
    title = QString::fromStdString(title).left(longestTitle).toStdString();
    if (title.empty()) title = name();
    if (title == title_) return;
    title_ = std::move(title);
    changed.notify();
}

void TerminalSession::askForClipboard(std::function<void(bool)> answer) {
    clipboardAnswer_ = std::move(answer);
    changed.notify();
}

void TerminalSession::answerClipboard(bool isAllowed) {
    const auto answer = std::exchange(clipboardAnswer_, nullptr);
    if (answer) answer(isAllowed);
    changed.notify();
}

bool TerminalSession::isBusy() const {
    if (state_.kind != SessionState::Kind::connected) return false;
    if (start_.command) return true; // in a shell's place
    const SessionScreen screen = view_->screen();
    const bool mayWait = view_->knowsPastes() || screen.waitsAtPrompt();
    if (screen.isAlternate) { // a shell may wait in a tmux, which lives on without the tab
        const std::string_view row = screen.beforeCursor().substr(screen.row);
        const bool isBehindPrompt = row.ends_with(' ') && !platform::trimmed(row).empty();
        return !mayWait || !isBehindPrompt || !view_->isCursorBelowText();
    }
    const bool hasBegun = marksPastes_ || commandTimer_.isRunning();
    return hasBegun && !mayWait && !input_.recalledLine().beginsWithPrompt(screen.line);
}

void TerminalSession::start() {
    const auto self = weak_from_this();
    view_->setProcessOutputHandler([reaction = OutputReaction(helpers_.mainQueue, [self] {
                                        if (const auto session = self.lock()) session->handleOutput();
                                    })] { reaction.outputArrived(); });
    view_->setClosed(false);
    passwords_.start(Clock::now(), start_.command);
    setState({.kind = SessionState::Kind::connecting});
    const auto launchNow = [self] {
        if (const auto session = self.lock()) session->launch();
    };
    if (start_.launch.keys.empty())
        helpers_.mainQueue->async(launchNow);
    else
        helpers_.agent.whenReady(start_.launch.keys, helpers_.mainQueue, launchNow);
}

void TerminalSession::reconnect() {
    if (auto login = latestLogin ? latestLogin() : std::nullopt) {
        const auto home = isSameLogin(login->host, host_) ? passwords_.home() : std::nullopt;
        host_ = std::move(login->host);
        start_ = std::move(login->start);
        passwords_ = PasswordPrompts(host_, home);
        setTitle(name());
    }
    view_->feed("\r\n"); // below the banner
    start_.launch = start_.reconnectLaunch;
    start_.command.reset();
    start();
}

void TerminalSession::hostChanged(const HostEntry& latest) {
    if (latest.password == host_.password || !isSameLogin(latest, host_)) return;
    host_.password = latest.password;
    passwords_.change(latest.password);
}

void TerminalSession::insertSnippet(std::string_view command) {
    if (view_->isClosed()) return;
    // One Return more would answer whatever the command asks.
    if (command.ends_with('\n')) command.remove_suffix(1);
    std::string input(command);
    if (answersItself(command) && view_->knowsPastes())
        input = std::string(bracketedPasteStart) + input + std::string(bracketedPasteEnd);
    view_->send(input + "\r");
}

void TerminalSession::launch() {
    if (view_->isClosed()) return; // the tab is gone already
    view_->feed(start_.launch.notice);
    view_->startSsh({.executable = start_.launch.executable,
                     .args = start_.launch.args,
                     .environment = start_.launch.env,
                     .execName = "ssh"});
}

SessionScreen TerminalSession::commandScreen(std::int64_t longest) const {
    return view_->screen([this](std::string_view row) { return input_.recalledLine().beginsWithPrompt(row); },
                         longest);
}

void TerminalSession::handleOutput() {
    if (commandTimer_.isRunning()) promptCheck_.arm(Clock::now() + quietTime);
    SessionScreen screen = commandScreen(0);
    if (passwords_.awaitsEcho(screen)) screen = commandScreen();
    input_.outputArrived(screen);
    if (hints().warning || hints().suggestion) hintsChanged.notify();

    const SshTerminalUse ssh = view_->sshTerminalUse();
    if (state_.kind == SessionState::Kind::connecting && ssh.isRaw) {
        hasShell_ = hasSettled_ = marksPastes_ = false;
        connectionCheck_.arm(Clock::now() + settledTime);
        setState({.kind = SessionState::Kind::connected});
    }
    if (!hasShell_ && view_->knowsPastes()) noteShell();
    if (const auto password = passwords_.answer(screen, ssh, Clock::now())) view_->answerSsh(*password);
    if (const auto time = passwords_.waitsUntil()) answerCheck_.arm(*time);
}

void TerminalSession::noteSent(const SentInput& sent, const SessionScreen& screen) {
    if (sent.startsCommand) commandTimer_.begin(Clock::now());
    marksPastes_ = marksPastes_ || (!screen.isAlternate && view_->knowsPastes());
    if (onUpgrade && mayUpgrade(sent, screen)) onUpgrade();
    const bool isConnecting = state_.kind == SessionState::Kind::connecting;
    if (!isConnecting || !isForSsh(sent, screen, view_->sshTerminalUse())) passwords_.typed(screen, sent);
    const auto saysSomething = [](const auto& line) { return line && !platform::trimmed(*line).empty(); };
    if (std::ranges::any_of(sent.lines, saysSomething)) noteShell();
}

/// Something on the server reads what the user types.
void TerminalSession::noteShell() {
    if (state_.kind != SessionState::Kind::connected || std::exchange(hasShell_, true)) return;
    if (hasSettled_) tellOfLogin();
}

void TerminalSession::checkPromptReturned() {
    const auto duration = commandTimer_.finished(view_->screen(), Clock::now());
    const std::chrono::duration<double> threshold(helpers_.settings[setting::longCommandSeconds]);
    if (!duration || *duration < threshold || !helpers_.settings[setting::soundOnLongCommands]) return;
    helpers_.playSound("complete");
    if (!QApplication::activeWindow()) platform::askForAttention(*view_->window());
}

void TerminalSession::checkStillConnected() {
    if (state_.kind != SessionState::Kind::connected) return;
    hasSettled_ = true;
    hasShell_ |= view_->screen().waitsAtPrompt(); // older shells ask for no marks around pastes
    tellOfLogin();
}

void TerminalSession::tellOfLogin() const {
    if (!isForCommand_ && onConnected) onConnected(hasShell_);
}

void TerminalSession::end(std::optional<int> exitCode) {
    view_->setClosed(true);
    input_.connectionEnded();
    commandTimer_ = {}; // what ended with the connection was not waited for
    if (clipboardAnswer_) answerClipboard(false);
    const SessionState closed{.kind = SessionState::Kind::closed, .exitCode = exitCode};
    view_->feedBelow(closed.closedBanner());
    setState(closed);
}

void TerminalSession::setState(SessionState state) {
    if (state == state_) return;
    state_ = state;
    changed.notify();
}

} // namespace tidewell
