#pragma once

#include "engine/graphics/KittyClipboard.h"
#include "engine/graphics/KittyClipboardGrants.h"
#include "engine/graphics/KittyClipboardMetadata.h"
#include "engine/graphics/KittyClipboardWriteTransaction.h"
#include "engine/model/Bytes.h"
#include "platform/Queue.h"
#include "platform/Time.h"

#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

class Terminal;

/// Lets the programs of one terminal read and write the host's clipboards, as far as the host's policy, its
/// capabilities and its user allow.
///
/// Used with the terminal's lock held, like its delegate. A host may answer at any time and on any thread,
/// also at once: its answers are dealt with later, on a queue. One question to the user is open at a time,
/// and one other request to the host.
class KittyClipboardProtocol {
  public:
    explicit KittyClipboardProtocol(Terminal& terminal);

    /// The payload of OSC 5522.
    void handle(Bytes payload);
    /// Whatever is under way ends without an answer, and its data are freed. Remembered permissions go, too.
    void reset();

    /// The host may be able to do more or less than before.
    void refreshCapabilities();
    /// Whether host and policy let programs read and write, so that they can be told of pastes.
    bool supportsPasteEvents();
    /// Whether a paste would go out as an event.
    bool pasteEventPossible(KittyClipboardLocation location);
    TerminalPasteResult paste(const TerminalPasteRequest& request, bool allowUnsafe);

    /// After a no, a program may ask again once the user has typed or pasted something.
    void userActed() { isRefused_ = false; }
    /// Nothing waits for the host or for the user.
    bool isIdle() const { return jobs_.empty(); }

    std::function<std::optional<std::string>()> tokenGenerator = KittyClipboardPasteTokens::makeToken;
    std::function<platform::Instant()> clock = platform::Clock::now;

  private:
    using Metadata = KittyClipboardMetadata;
    enum class Stage : std::uint8_t { listing, asking, transferring };
    /// Names a call to the host; 0 is none.
    using Call = std::uint64_t;

    /// A read, or a write whose data have all arrived.
    struct Job {
        Metadata request;
        Stage stage = Stage::listing;
        Call call = 0; ///< that it waits for

        std::vector<std::string> types = {}; ///< to read; none asks for a list
        std::size_t nextType = 0;
        std::vector<KittyClipboardRepresentation> found = {};
        std::optional<TerminalClipboardSnapshot> snapshot = {}; ///< to read from in place of the clipboard

        KittyClipboardWriteContent content = {}; ///< to write
    };
    struct OpenWrite {
        Metadata request;
        KittyClipboardWriteTransaction transaction;
    };

    void handleFaulty(const Metadata& request);
    void handleRead(Metadata request, std::optional<std::string_view> data);
    void handleWrite(Metadata request, std::optional<std::string_view> data);
    void handleWriteData(const Metadata& request, std::optional<std::string_view> data);
    void handleWriteAlias(const Metadata& request, std::optional<std::string_view> data);
    void commitWrite();
    void endWrite(KittyClipboardWriteTransaction::Fault fault);
    void dropWrites();

    bool isAvailable(KittyClipboardAccess direction, KittyClipboardLocation location);
    KittyClipboardGrants::Key grantFor(const Metadata& request) const;
    bool isGranted(const Metadata& request) const;
    bool sendPasteEvent(const TerminalPasteRequest& request);

    void advance();
    void start(Job& job);
    void startListing(Job& job);
    void ask(Job& job);
    void transfer(Job& job);
    template <typename Result>
    std::function<void(Result)> answerTo(Call call, void (KittyClipboardProtocol::*take)(Job&, Result));
    Call& openCall(Stage stage) { return stage == Stage::asking ? question_ : hostRequest_; }

    void takeTypes(Job& job, std::optional<std::vector<std::string>> types);
    void takePermission(Job& job, KittyClipboardPermissionResult result);
    void takeData(Job& job, KittyClipboardReadResult result);
    void takeWriteResult(Job& job, KittyClipboardWriteResult result);
    void finish(Job& job, std::string_view status);
    void finishWith(Job& job, std::string_view answer);
    void sendStatus(const Metadata& request, std::string_view status);

    Terminal& terminal_;
    const std::shared_ptr<platform::Queue> answers_;
    std::optional<KittyClipboardCapabilities> capabilities_; ///< as last seen
    KittyClipboardGrants grants_;
    KittyClipboardPasteTokens tokens_;
    std::optional<OpenWrite> write_;
    std::list<Job> jobs_; ///< in the order of the requests
    Call lastCall_ = 0;
    Call question_ = 0; ///< also when the job behind it was dropped: the user still sees it
    Call hostRequest_ = 0;
    bool isRefused_ = false;
};

} // namespace cobaltine
