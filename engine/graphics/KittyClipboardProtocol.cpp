/*
 * Runs the clipboard requests of a terminal's programs as a list of jobs. handle parses a payload;
 * a read becomes a job at once, while a write collects chunks and aliases in write_ until it is
 * committed. Jobs pass through listing, asking and transferring, and writes skip the listing.
 * advance starts each job whose slot, question_ or hostRequest_, is free; the host's answer comes
 * back through answerTo, which frees the slot, feeds the job and calls advance again. Pastes go
 * out as an event with a token for reading the snapshot, or else as sanitized text.
 */
#include "engine/graphics/KittyClipboardProtocol.h"

#include "engine/graphics/KittyClipboardReplies.h"
#include "engine/reports/Payload.h"
#include "engine/reports/PromptClicks.h"
#include "engine/terminal/Terminal.h"
#include "engine/terminal/TerminalPasteControls.h"
#include "platform/SerialQueue.h"

#include <algorithm>
#include <utility>

namespace cobaltine {
namespace {

using Fault = KittyClipboardWriteTransaction::Fault;

constexpr std::size_t longestRequestList = 65536;
constexpr std::ptrdiff_t mostReads = 32;

constexpr KittyClipboardPolicy readAndWrite{KittyClipboardAccess::read, KittyClipboardAccess::write};
constexpr KittyClipboardCapabilities standardBoth{KittyClipboardCapability::standardRead,
                                                  KittyClipboardCapability::standardWrite};

KittyClipboardAccess directionOf(const KittyClipboardMetadata& request) {
    return request.operation == KittyClipboardOperation::read ? KittyClipboardAccess::read
                                                              : KittyClipboardAccess::write;
}

/// What a program wants to read. An empty list asks which types there are; none means nothing sensible.
std::optional<std::vector<std::string>> requestedTypes(std::string_view base64) {
    // The words are views into this decoded list, so it has to live until the types are copied
    // out.
    const auto list = KittyClipboardBase64Decoder::decoded(base64, longestRequestList);
    if (!list) return std::nullopt;
    const std::vector<std::string_view> words = wordsOf(*list);
    if (words.empty()) return std::nullopt;
    // Only a list made up of "." alone asks for the available types. Mixed with real types, "."
    // fails the type check below and spoils the whole request.
    if (std::ranges::all_of(words, [](std::string_view word) { return word == "."; }))
        return std::vector<std::string>();
    std::vector<std::string> types;
    std::set<std::string> known;
    for (const std::string_view word : words) {
        if (!isValidKittyClipboardMimeType(word)) return std::nullopt;
        // Duplicates are found without regard to case, and the first spelling stays: "Text/Plain
        // text/plain" gives just "Text/Plain".
        if (known.insert(asciiLowercased(word)).second) types.emplace_back(word);
    }
    return types;
}

/// The wanted types that a clipboard has, as it spells them.
std::vector<std::string> commonTypes(std::span<const std::string> wanted,
                                     std::span<const std::string> available) {
    // Lowercased names lead to the clipboard's own spelling. emplace keeps the first of several
    // spellings, and the result follows the order of the wanted types.
    std::map<std::string, std::string_view> spellings;
    for (const std::string& type : available) spellings.emplace(asciiLowercased(type), type);
    std::vector<std::string> common;
    for (const std::string& type : wanted)
        if (const auto found = spellings.find(asciiLowercased(type)); found != spellings.end())
            common.emplace_back(found->second);
    return common;
}

// Drops a '\r' only where '\n' follows directly: "a\r\nb" becomes "a\nb", while a lone '\r' stays.
std::string withPlainLineEnds(std::string_view text) {
    std::string plain;
    plain.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i)
        if (text[i] != '\r' || i + 1 == text.size() || text[i + 1] != '\n') plain += text[i];
    return plain;
}

} // namespace

KittyClipboardProtocol::KittyClipboardProtocol(Terminal& terminal)
    : terminal_(terminal), answers_(std::make_shared<platform::SerialQueue>("cobaltine.kitty-clipboard")) {}

// The two open calls keep their numbers, because the host may still answer them. Such an answer
// finds no job, but frees its slot in answerTo.
void KittyClipboardProtocol::reset() {
    grants_.removeAll();
    tokens_.removeAll();
    write_.reset();
    jobs_.clear();
}

// ---- What programs say

void KittyClipboardProtocol::handle(Bytes payload) {
    const std::string_view text(reinterpret_cast<const char*>(payload.data()), payload.size());
    // Data that are absent differ from data that are empty: "type=wdata" commits a write, whereas
    // "type=wdata;" ends it as invalid.
    const std::size_t end = text.find(';');
    const auto data = end == text.npos ? std::nullopt : std::optional(text.substr(end + 1));
    std::optional<Metadata> request = Metadata::parse(text.substr(0, end));
    if (!request) return;
    if (!request->isValid) return handleFaulty(*request);
    switch (request->operation) {
    case KittyClipboardOperation::read: return handleRead(std::move(*request), data);
    case KittyClipboardOperation::write: return handleWrite(std::move(*request), data);
    case KittyClipboardOperation::writeData: return handleWriteData(*request, data);
    case KittyClipboardOperation::writeAlias: return handleWriteAlias(*request, data);
    }
}

// A faulty read gets no answer. A faulty chunk or alias ends the open write, if there is one, and
// a faulty new write still displaces the earlier ones.
void KittyClipboardProtocol::handleFaulty(const Metadata& request) {
    if (request.operation == KittyClipboardOperation::read) return;
    if (request.operation != KittyClipboardOperation::write) return endWrite(Fault::invalid);
    dropWrites();
    sendStatus(request, "EINVAL");
}

void KittyClipboardProtocol::handleRead(Metadata request, std::optional<std::string_view> data) {
    // A missing, empty or unusable list gets no answer at all, unlike the refusals below.
    auto types = data && !data->empty() ? requestedTypes(*data) : std::nullopt;
    if (!types || !terminal_.delegate()) return;
    if (!isAvailable(KittyClipboardAccess::read, request.location)) return sendStatus(request, "ENOSYS");
    // Reads count in whatever stage they are, so with 32 in the list the next one is turned away.
    if (std::ranges::count(jobs_, KittyClipboardOperation::read,
                           [](const Job& job) { return job.request.operation; }) >= mostReads)
        return sendStatus(request, "EBUSY");
    Job job{.request = std::move(request), .types = std::move(*types)};
    // The password is tried as a paste token only when data are wanted; a request for the list of
    // types leaves the tokens alone.
    if (!job.types.empty() && !job.request.password.empty() && !job.request.name.empty())
        job.snapshot = tokens_.consume(job.request.password, job.request.location, clock());
    jobs_.push_back(std::move(job));
    advance();
}

void KittyClipboardProtocol::handleWrite(Metadata request, std::optional<std::string_view> data) {
    // This comes before the checks, so even a write that is refused below displaces the open write
    // and the committed ones, which get no answer.
    dropWrites();
    if (data || !request.mime.empty()) return sendStatus(request, "EINVAL");
    if (!isAvailable(KittyClipboardAccess::write, request.location)) return sendStatus(request, "ENOSYS");
    const TerminalOptions& options = terminal_.options();
    const KittyClipboardWriteTransaction::Limits limits{
        .bytes = static_cast<std::size_t>(std::int64_t{options.kittyClipboardWriteLimitBytes}),
        .representations =
            static_cast<std::size_t>(std::int64_t{options.kittyClipboardMaximumRepresentations}),
        .aliases = static_cast<std::size_t>(std::int64_t{options.kittyClipboardMaximumAliases})};
    write_.emplace(std::move(request), KittyClipboardWriteTransaction(limits));
}

void KittyClipboardProtocol::handleWriteData(const Metadata& request, std::optional<std::string_view> data) {
    if (!write_) return;
    // Neither type nor data marks the end of the write. Just one of the two is a fault.
    if (request.mime.empty() && !data) return commitWrite();
    const bool isChunk = !request.mime.empty() && data;
    endWrite(isChunk ? write_->transaction.appendChunk(request.mime, *data) : Fault::invalid);
}

void KittyClipboardProtocol::handleWriteAlias(const Metadata& request, std::optional<std::string_view> data) {
    if (!write_) return;
    const bool isAlias = !request.mime.empty() && data;
    endWrite(isAlias ? write_->transaction.addAliases(request.mime, *data) : Fault::invalid);
}

void KittyClipboardProtocol::commitWrite() {
    // On failure write_ has to be still there, because endWrite takes from it the request to
    // answer.
    auto content = write_->transaction.takeContent();
    if (!content) return endWrite(Fault::invalid);
    // The content is complete and names its own types, so a write has nothing to list and begins
    // with the question, or with the transfer if a remembered grant covers it.
    Job job{.request = std::move(write_->request), .stage = Stage::asking, .content = std::move(*content)};
    write_.reset();
    if (isGranted(job.request)) job.stage = Stage::transferring;
    jobs_.push_back(std::move(job));
    advance();
}

/// A write that is being put together ends with its first fault.
void KittyClipboardProtocol::endWrite(Fault fault) {
    // Fault::none passes through without effect, so callers can hand over a transaction's result
    // directly.
    if (!write_ || fault == Fault::none) return;
    // The request is moved out first, as the reset destroys it and the answer needs its id.
    const Metadata request = std::move(write_->request);
    write_.reset();
    sendStatus(request, fault == Fault::invalid ? "EINVAL" : "EFBIG");
}

// Dropped jobs may have a call open. Its slot stays taken until the host answers, so no second
// question is put while the first still stands.
void KittyClipboardProtocol::dropWrites() {
    write_.reset();
    std::erase_if(jobs_,
                  [](const Job& job) { return job.request.operation != KittyClipboardOperation::read; });
}

// ---- What the host allows

bool KittyClipboardProtocol::isAvailable(KittyClipboardAccess direction, KittyClipboardLocation location) {
    if (!terminal_.options().kittyClipboardPolicy.contains(direction)) return false;
    // This can do more than look: when the standard clipboard loses reading or writing, it resets
    // all jobs, grants and tokens.
    refreshCapabilities();
    return capabilities_->contains(capability(direction, location));
}

void KittyClipboardProtocol::refreshCapabilities() {
    TerminalDelegate* const delegate = terminal_.delegate();
    const auto now =
        delegate ? delegate->kittyClipboardCapabilities(terminal_) : KittyClipboardCapabilities();
    // The first look has nothing to compare with and counts as no change.
    const KittyClipboardCapabilities before = capabilities_.value_or(now);
    capabilities_ = now;
    if (now == before) return;
    for (const auto location : {KittyClipboardLocation::standard, KittyClipboardLocation::primary})
        if (!now.contains(capability(KittyClipboardAccess::read, location))) tokens_.remove(location);
    // From here on only gaining or losing the full standard pair matters. For instance, going from
    // read and write to read alone is a loss.
    if (now.contains(standardBoth) == before.contains(standardBoth)) return;
    if (before.contains(standardBoth)) {
        // The answers go out before reset, which empties the open write and the list they are made
        // from.
        if (write_) sendStatus(write_->request, "ENOSYS");
        for (const Job& job : jobs_)
            if (job.request.operation == KittyClipboardOperation::read) sendStatus(job.request, "ENOSYS");
        reset();
    }
    // Paste events are switched off after a gain as well as after a loss, and the saved value goes
    // too, so that it can't bring the mode back.
    terminal_.modes.kittyPasteEvents = false;
    terminal_.modes.savedPrivate.erase(5522);
}

bool KittyClipboardProtocol::supportsPasteEvents() {
    if (!terminal_.options().kittyClipboardPolicy.contains(readAndWrite)) return false;
    refreshCapabilities();
    return capabilities_->contains(standardBoth);
}

bool KittyClipboardProtocol::pasteEventPossible(KittyClipboardLocation location) {
    // The mode is tested twice because supportsPasteEvents refreshes the capabilities, which may
    // switch it off.
    return terminal_.modes.kittyPasteEvents && supportsPasteEvents() && terminal_.modes.kittyPasteEvents &&
           isAvailable(KittyClipboardAccess::read, location);
}

// Password, direction and location together make the key, so a grant to read the standard
// clipboard covers neither writing nor the primary one. The name is not part of it.
KittyClipboardGrants::Key KittyClipboardProtocol::grantFor(const Metadata& request) const {
    return {.password = request.password, .direction = directionOf(request), .location = request.location};
}

bool KittyClipboardProtocol::isGranted(const Metadata& request) const {
    return !request.password.empty() && !request.name.empty() && grants_.contains(grantFor(request));
}

// ---- Pasting

TerminalPasteResult KittyClipboardProtocol::paste(const TerminalPasteRequest& request, bool allowUnsafe) {
    // If the event can't be sent, the paste falls back to plain text, provided the request has
    // some.
    if (request.snapshot && pasteEventPossible(request.snapshot->location) && sendPasteEvent(request))
        return TerminalPasteResult::eventSent;
    if (!request.text) return TerminalPasteResult::failed;
    const std::string text = withPlainLineEnds(*request.text);
    TerminalDelegate* const delegate = terminal_.delegate();
    const auto bytes = TerminalPasteControls::sanitize(
        {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}, terminal_.modes.bracketedPaste,
        delegate ? delegate->terminalControlBytesForPaste(terminal_)
                 : TerminalPasteControls::approximateTerminalControlBytes,
        allowUnsafe);
    // Nothing has been registered or sent yet when the text is rejected.
    if (!bytes) return TerminalPasteResult::rejected;
    if (!request.isNotedByHost) registerUserInput(terminal_, *bytes);
    terminal_.sendResponse(textOf(*bytes));
    return TerminalPasteResult::textSent;
}

/// Tells the program what was pasted, with a word by which it may read that.
bool KittyClipboardProtocol::sendPasteEvent(const TerminalPasteRequest& request) {
    const TerminalClipboardSnapshot& snapshot = *request.snapshot;
    // The event goes out even without a token; its password field is then left out and nothing is
    // remembered.
    std::optional<std::string> token = tokenGenerator();
    const std::string event = kittyClipboardTypesReply(
        snapshot.mimeTypes, {.location = snapshot.location, .id = {}, .password = token.value_or("")});
    const Bytes bytes{reinterpret_cast<const std::uint8_t*>(event.data()), event.size()};
    if (!terminal_.delegate() || !terminal_.delegate()->kittyClipboardSendPasteEvent(terminal_, bytes))
        return false;
    if (!request.isNotedByHost) registerUserInput(terminal_, bytes);
    // Remembered only once the host has taken the event, so a failed one leaves no token behind.
    if (token) tokens_.remember(std::move(*token), snapshot, clock());
    return true;
}

// ---- One step after another

/// Begins whatever its turn has come for.
void KittyClipboardProtocol::advance() {
    // A job is ready when it waits for no call and the slot of its stage is free. With two reads,
    // the second can list its types while the first waits for the user, but its own question has
    // to wait.
    const auto isNext = [&](const Job& job) { return job.call == 0 && openCall(job.stage) == 0; };
    // The search begins anew each time, since start may have removed the job or moved it to
    // another stage. Every start takes a slot, changes the stage or ends the job, so the loop
    // comes to an end.
    for (auto job = std::ranges::find_if(jobs_, isNext); job != jobs_.end();
         job = std::ranges::find_if(jobs_, isNext))
        start(*job);
}

/// Calls the host, or ends the job.
void KittyClipboardProtocol::start(Job& job) {
    // Without a host the job ends silently, as an empty answer is not sent.
    if (!terminal_.delegate()) return finishWith(job, {});
    switch (job.stage) {
    case Stage::listing: return startListing(job);
    case Stage::asking: return ask(job);
    case Stage::transferring: return transfer(job);
    }
}

/// Hands the host's answer to the job that still waits for it, on the queue.
template <typename Result>
std::function<void(Result)>
KittyClipboardProtocol::answerTo(Call call, void (KittyClipboardProtocol::*take)(Job&, Result)) {
    // The callback holds the terminal weakly, so an outstanding answer doesn't keep it alive, but
    // it shares the queue, which therefore outlasts the protocol if need be.
    return [call, take, answers = answers_, weakTerminal = terminal_.weak_from_this()](Result result) {
        answers->async([call, take, weakTerminal, result = std::move(result)]() mutable {
            const std::shared_ptr<Terminal> terminal = weakTerminal.lock(); // may die here, after the lock
            if (!terminal) return;
            terminal->terminalLock.withLock([&] {
                KittyClipboardProtocol& self = *terminal->clipboard;
                // Numbers are not reused, so a second answer to the same call, or one to a call
                // the host had declined, matches no slot and is ignored.
                if (call != self.question_ && call != self.hostRequest_) return;
                // A no counts even if its job has been dropped, since the user did give it.
                if constexpr (std::is_same_v<Result, KittyClipboardPermissionResult>)
                    if (!result.allowed) self.isRefused_ = true;
                (call == self.question_ ? self.question_ : self.hostRequest_) = 0;
                // The job may be gone by now. The slot is free all the same, and advance below can
                // start the next job.
                const auto job = std::ranges::find(self.jobs_, call, &Job::call);
                if (job != self.jobs_.end()) {
                    // Cleared before the handler runs, because the handler may destroy the job,
                    // and because advance picks up only jobs without a call.
                    job->call = 0;
                    (self.*take)(*job, std::move(result));
                }
                self.advance();
            });
        });
    };
}

void KittyClipboardProtocol::startListing(Job& job) {
    // A snapshot brings its own types, so no call is made; the job moves on to the next stage and
    // advance finds it again.
    if (job.snapshot) return takeTypes(job, job.snapshot->mimeTypes);
    job.call = hostRequest_ = ++lastCall_;
    if (terminal_.delegate()->kittyClipboardAvailableMimeTypes(
            terminal_, job.request.location, answerTo(job.call, &KittyClipboardProtocol::takeTypes)))
        return;
    // The host declined, so no answer is due and the slot has to be freed here, or later requests
    // would wait forever.
    hostRequest_ = 0;
    finish(job, "ENOSYS");
}

void KittyClipboardProtocol::takeTypes(Job& job, std::optional<std::vector<std::string>> types) {
    if (!types) return finish(job, "ENOSYS");
    if (job.types.empty())
        return finishWith(
            job, kittyClipboardTypesReply(*types, {.location = {}, .id = job.request.id, .password = {}}));
    // From here on the job uses the clipboard's spelling, and a job that goes on has at least one
    // type, which transfer relies on.
    job.types = commonTypes(job.types, *types);
    if (job.types.empty()) return finish(job, "ENOSYS");
    // A snapshot was obtained with a paste token, which takes the place of the user's permission.
    job.stage = job.snapshot || isGranted(job.request) ? Stage::transferring : Stage::asking;
}

void KittyClipboardProtocol::ask(Job& job) {
    // After a refusal, further questions are answered for the user until userActed clears the
    // flag.
    if (isRefused_) return finish(job, "EPERM");
    KittyClipboardPermissionRequest question{.direction = directionOf(job.request),
                                             .location = job.request.location,
                                             .name = job.request.name,
                                             .mimeTypes = job.types,
                                             .canRememberPassword =
                                                 !job.request.password.empty() && !job.request.name.empty()};
    // A read has no content and a write no types to read, so the question lists the types of one
    // or the other.
    for (const auto& one : job.content.representations) question.mimeTypes.push_back(one.mimeType);
    for (const auto& alias : job.content.aliases) question.mimeTypes.push_back(alias.name);
    job.call = question_ = ++lastCall_;
    if (terminal_.delegate()->kittyClipboardRequestPermission(
            terminal_, question, answerTo(job.call, &KittyClipboardProtocol::takePermission)))
        return;
    question_ = 0;
    finish(job, "EPERM");
}

void KittyClipboardProtocol::takePermission(Job& job, KittyClipboardPermissionResult result) {
    if (!result.allowed) return finish(job, "EPERM");
    if (result.rememberPassword && !job.request.name.empty()) grants_.insert(grantFor(job.request));
    // Only the stage changes here; advance, called by answerTo afterwards, begins the transfer.
    job.stage = Stage::transferring;
}

void KittyClipboardProtocol::transfer(Job& job) {
    TerminalDelegate& delegate = *terminal_.delegate();
    job.call = hostRequest_ = ++lastCall_;
    bool isUnderWay = false;
    if (job.request.operation != KittyClipboardOperation::read) {
        isUnderWay =
            delegate.kittyClipboardWrite(terminal_, job.request.location, job.content,
                                         answerTo(job.call, &KittyClipboardProtocol::takeWriteResult));
    } else {
        // Each call reads one type. takeData counts nextType up and returns, and advance comes
        // back here for the next one.
        const std::string& type = job.types[job.nextType];
        auto answer = answerTo(job.call, &KittyClipboardProtocol::takeData);
        // A snapshot without a read function counts as declined and ends in ENOSYS.
        isUnderWay = job.snapshot ? job.snapshot->read && job.snapshot->read(type, std::move(answer))
                                  : delegate.kittyClipboardRead(terminal_, job.request.location, type,
                                                                std::move(answer));
    }
    if (isUnderWay) return;
    hostRequest_ = 0;
    finish(job, "ENOSYS");
}

void KittyClipboardProtocol::takeData(Job& job, KittyClipboardReadResult result) {
    // Busy and denied end the whole read and discard what was found. Any other failure just skips
    // this type.
    if (const auto* failure = std::get_if<KittyClipboardReadFailure>(&result)) {
        if (*failure == KittyClipboardReadFailure::busy) return finish(job, "EBUSY");
        if (*failure == KittyClipboardReadFailure::denied) return finish(job, "EPERM");
    } else {
        job.found.push_back({.mimeType = job.types[job.nextType],
                             .data = std::make_shared<const std::vector<std::uint8_t>>(
                                 std::move(std::get<std::vector<std::uint8_t>>(result)))});
    }
    // With two types, the first answer raises nextType to 1 and the job goes on; the second raises
    // it to 2 and the job is answered.
    if (++job.nextType < job.types.size()) return;
    if (job.found.empty()) return finish(job, "ENOSYS");
    finishWith(job, kittyClipboardDataReply(job.request.id, job.found));
}

void KittyClipboardProtocol::takeWriteResult(Job& job, KittyClipboardWriteResult result) {
    finish(job, statusWord(result));
}

void KittyClipboardProtocol::finish(Job& job, std::string_view status) {
    finishWith(job, kittyClipboardStatusReply(job.request, status));
}

void KittyClipboardProtocol::finishWith(Job& job, std::string_view answer) {
    if (!answer.empty()) terminal_.sendResponse(answer);
    // Jobs are told apart by address. This destroys the job, so callers must not touch it
    // afterwards, and the answer is sent first.
    jobs_.remove_if([&](const Job& other) { return &other == &job; });
}

void KittyClipboardProtocol::sendStatus(const Metadata& request, std::string_view status) {
    terminal_.sendResponse(kittyClipboardStatusReply(request, status));
}

} // namespace cobaltine
