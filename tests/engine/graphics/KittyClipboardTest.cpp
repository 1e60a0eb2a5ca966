/*
 * Plays both a program that speaks the clipboard protocol and a host that owns the clipboard, and
 * compares what the program hears with what the user is asked. say() feeds requests as OSC 5522
 * sequences; the terminal calls the private overrides of the host for types, data and permission,
 * and send() gathers the replies. Work may go on after feed() has returned, so feeding and
 * collecting take the terminal's lock, and replies() waits until the clipboard is idle or a
 * question is open.
 */
#include "engine/graphics/KittyClipboardProtocol.h"
#include "engine/terminal/Terminal.h"
#include "platform/Base64.h"

#include <gtest/gtest.h>

#include <thread>

namespace cobaltine {
namespace {

using platform::base64Encoded;
using Data = std::vector<std::uint8_t>;

Data dataOf(std::string_view text) {
    return {text.begin(), text.end()};
}

/// A host with two clipboards, and a user who gives one answer to every question, or none yet.
class Host : public TerminalDelegate {
  public:
    // The terminal is made in the body, when the members below already have their initial values,
    // because it gets a pointer to this host.
    explicit Host(KittyClipboardPolicy policy = {KittyClipboardAccess::read, KittyClipboardAccess::write}) {
        TerminalOptions options;
        options.kittyClipboardPolicy = policy;
        terminal = std::make_shared<Terminal>(this, std::move(options));
    }
    ~Host() override {
        // The terminal is shared and may outlive the host, so it loses its pointer before the
        // members go.
        terminal->terminalLock.withLock([&] { terminal->setDelegate(nullptr); });
    }

    std::shared_ptr<Terminal> terminal;
    KittyClipboardCapabilities capabilities = KittyClipboardCapabilities::fromRaw(15);
    // Without an answer the question stays open: its completion is kept in openQuestion until
    // answerNow() is called.
    std::optional<KittyClipboardPermissionResult> answer = KittyClipboardPermissionResult{.allowed = true};
    // The capital T matters: a request for text/plain must find this key, and in the list it sorts
    // before image/png.
    std::map<std::string, std::string> clipboard{{"Text/Plain", "hi"}, {"image/png", "png"}};
    std::vector<std::string> questions;
    std::function<void(KittyClipboardPermissionResult)> openQuestion;
    std::optional<KittyClipboardWriteContent> written;
    KittyClipboardWriteResult writeResult = KittyClipboardWriteResult::success;

    /// What the program hears when it says this and everything has been dealt with; ESC shows as "^".
    std::string say(std::initializer_list<std::string> requests) {
        for (const std::string& request : requests) feed("\033]5522;" + request + "\033\\");
        return replies();
    }
    void feed(std::string_view text) {
        terminal->terminalLock.withLock([&] { terminal->feed(text); });
    }
    /// Waits as long as something is under way that needs no user.
    std::string replies() {
        // The lock is given back between two looks, so that work on other threads can get it and
        // finish. An open question ends the wait too, as the clipboard would not become idle
        // before somebody answers.
        for (;;) {
            const bool isDone = terminal->terminalLock.withLock(
                [&] { return terminal->clipboard->isIdle() || openQuestion != nullptr; });
            if (isDone) break;
            std::this_thread::yield();
        }
        return terminal->terminalLock.withLock([&] { return std::exchange(replies_, {}); });
    }
    void answerNow(KittyClipboardPermissionResult result) {
        // openQuestion is emptied before the answer is given, so that replies() waits for what the
        // answer sets off. The completion runs after the lock has been released. A question must
        // be open, as calling an empty std::function throws.
        auto question = terminal->terminalLock.withLock([&] { return std::exchange(openQuestion, nullptr); });
        question(result);
    }

  private:
    void send(Terminal&, Bytes data) override {
        for (const std::uint8_t byte : data) replies_ += byte == 0x1B ? '^' : static_cast<char>(byte);
    }
    KittyClipboardCapabilities kittyClipboardCapabilities(Terminal&) override { return capabilities; }
    bool kittyClipboardAvailableMimeTypes(
        Terminal&, KittyClipboardLocation,
        std::function<void(std::optional<std::vector<std::string>>)> completion) override {
        std::vector<std::string> types;
        for (const auto& [type, data] : clipboard) types.push_back(type);
        completion(types);
        return true;
    }
    bool kittyClipboardRead(Terminal&, KittyClipboardLocation, std::string_view mimeType,
                            std::function<void(KittyClipboardReadResult)> completion) override {
        // at() is case-sensitive and throws for a missing key, so the terminal must have matched
        // text/plain to Text/Plain and dropped unknown types before it gets here.
        completion(dataOf(clipboard.at(std::string(mimeType))));
        return true;
    }
    bool kittyClipboardWrite(Terminal&, KittyClipboardLocation, const KittyClipboardWriteContent& content,
                             std::function<void(KittyClipboardWriteResult)> completion) override {
        written = content;
        completion(writeResult);
        return true;
    }
    bool
    kittyClipboardRequestPermission(Terminal&, const KittyClipboardPermissionRequest& request,
                                    std::function<void(KittyClipboardPermissionResult)> completion) override {
        std::string question = request.direction == KittyClipboardAccess::read ? "read" : "write";
        for (const std::string& type : request.mimeTypes) question += " " + type;
        questions.push_back(question);
        if (answer)
            completion(*answer);
        else
            openQuestion = std::move(completion);
        return true;
    }

    std::string replies_;
};

const std::string plainText = base64Encoded("text/plain");

TEST(KittyClipboard, answersRequests) {
    // In base64, Lg== is a dot, which asks for the list of types, and aGk= is hi. The id "r 1"
    // comes back without its blank. The pieces aGV and sbG8= make hello, cut inside a group of
    // four, and must be taken as one; aGV alone is an error once the data ends. dGV4dC9wbGFpbg
    // would be text/plain, but its padding is missing.
    const struct {
        const char* what;
        std::vector<std::string> requests;
        std::string replies;
        std::vector<std::string> questions = {};
    } cases[] = {
        {"a list needs no permission",
         {"type=read;Lg=="},
         "^]5522;type=read:status=OK^\\^]5522;type=read:status=DATA:mime=Lg==;" +
             base64Encoded("Text/Plain image/png\n") + "^\\^]5522;type=read:status=DONE^\\"},
        {"types are read as the clipboard spells them, once",
         {"type=read:id=r 1;" + base64Encoded("text/plain TEXT/PLAIN text/none")},
         "^]5522;type=read:status=OK:id=r1^\\^]5522;type=read:status=DATA:id=r1:mime=" +
             base64Encoded("Text/Plain") + ";aGk=^\\^]5522;type=read:status=DONE:id=r1^\\",
         {"read Text/Plain"}},
        {"nothing of that kind",
         {"type=read;" + base64Encoded("text/none")},
         "^]5522;type=read:status=ENOSYS^\\"},
        {"faulty reads are dropped",
         {"type=read", "type=read;", "type=read:;Lg==", "type=read:loc=clipboard;Lg==", "TYPE=read;Lg==", "",
          "type=read;" + base64Encoded("text/plain ."), "type=read;YR==", "type=read;dGV4dC9wbGFpbg"},
         ""},
        {"faulty writes are answered",
         {"type=write:loc=clipboard:id=a", "type=write;:id=b", "type=write:id=c", "type=wdata;"},
         "^]5522;type=write:status=EINVAL:id=a^\\^]5522;type=write:status=EINVAL^\\"
         "^]5522;type=write:status=EINVAL:id=c^\\"},
        {"a write in pieces that cut a group",
         {"type=write", "type=wdata:mime=" + plainText + ";aGV",
          "type=wdata:mime=" + plainText + ";sbG8=", "type=wdata"},
         "^]5522;type=write:status=DONE^\\",
         {"write text/plain"}},
        {"a representation can't go on after another",
         {"type=write", "type=wdata:mime=" + plainText + ";",
          "type=wdata:mime=" + base64Encoded("text/html") + ";", "type=wdata:mime=" + plainText + ";"},
         "^]5522;type=write:status=EINVAL^\\"},
        {"half a group at the end",
         {"type=write", "type=wdata:mime=" + plainText + ";aGV", "type=wdata"},
         "^]5522;type=write:status=EINVAL^\\"},
    };
    for (const auto& [what, requests, replies, questions] : cases) {
        Host host;
        std::string heard;
        // Each request is dealt with before the next is fed, so the replies come in the order of
        // the requests.
        for (const std::string& request : requests) heard += host.say({request});
        EXPECT_EQ(heard, replies) << what;
        EXPECT_EQ(host.questions, questions) << what;
    }
}

TEST(KittyClipboard, writesAliasesThatShareTheirBytes) {
    Host host;
    host.say({"type=write", "type=wdata:mime=" + plainText + ";aGk=",
              "type=walias:mime=" + plainText + ";" + base64Encoded("text/x-a TEXT/PLAIN text/x-b"),
              "type=walias:mime=" + base64Encoded("text/lost") + ";" + base64Encoded("text/x-c"),
              "type=wdata"});
    ASSERT_TRUE(host.written);
    const auto all = host.written->flattened();
    // Three are left: text/plain, text/x-a and text/x-b. TEXT/PLAIN is the type itself in
    // capitals, and text/x-c refers to text/lost, for which no data came.
    ASSERT_EQ(all.size(), 3U);
    EXPECT_EQ(all[1].mimeType, "text/x-a");
    EXPECT_EQ(*all[2].data, dataOf("hi"));
    EXPECT_EQ(all[0].data, all[2].data);
}

TEST(KittyClipboard, refusesEverythingWithoutPolicyOrCapabilities) {
    Host closed{KittyClipboardPolicy()};
    EXPECT_EQ(closed.say({"type=read;Lg==", "type=write:id=w"}),
              "^]5522;type=read:status=ENOSYS^\\^]5522;type=write:status=ENOSYS:id=w^\\");
    Host host;
    host.feed("\033[?5522h");
    host.say({"type=write:id=w"});
    // The host offers only standardRead from now on, so the write is refused and the mode set
    // above must be off afterwards.
    host.capabilities = KittyClipboardCapability::standardRead;
    EXPECT_EQ(host.say({"type=write:loc=primary:id=x"}), "^]5522;type=write:status=ENOSYS:id=x^\\");
    EXPECT_FALSE(host.terminal->modes.kittyPasteEvents);
}

TEST(KittyClipboard, asksOneQuestionAtATimeAndNoneAfterANo) {
    Host host;
    host.answer.reset();
    const std::string read = "type=read;" + plainText;
    // The first read opens the question and 31 more wait behind it; the 33rd is one too many.
    // say() returns each time because an open question ends its wait.
    for (int i = 0; i < 32; ++i) host.say({read});
    EXPECT_EQ(host.say({read}), "^]5522;type=read:status=EBUSY^\\");
    EXPECT_EQ(host.questions.size(), 1U);

    // One refusal settles all 32 waiting reads, and later ones are refused without a question.
    host.answerNow({.allowed = false});
    std::string denied;
    for (int i = 0; i < 32; ++i) denied += "^]5522;type=read:status=EPERM^\\";
    EXPECT_EQ(host.replies(), denied);
    // Even a full reset of the terminal doesn't lift the refusal. The paste below does, and the
    // next read asks again.
    host.feed("\033c");
    EXPECT_EQ(host.say({read}), "^]5522;type=read:status=EPERM^\\");
    EXPECT_EQ(host.questions.size(), 1U);

    host.terminal->terminalLock.withLock([&] { host.terminal->paste({.text = "x", .snapshot = {}}, false); });
    host.say({read});
    EXPECT_EQ(host.questions.size(), 2U);
}

TEST(KittyClipboard, forgetsWhatAResetDropped) {
    Host host;
    host.answer.reset();
    host.say({"type=write", "type=wdata:mime=" + plainText + ";aGk=", "type=wdata"});
    // The reset comes while the question about the write is open, so the yes that follows belongs
    // to nothing any more.
    host.feed("\033c");
    host.answerNow({.allowed = true});
    // The text must begin with the answer to this read, so a late reply to the dropped write would
    // be noticed.
    EXPECT_TRUE(host.say({"type=read;Lg=="}).starts_with("^]5522;type=read:status=OK^\\"));
    EXPECT_FALSE(host.written);
}

TEST(KittyClipboard, letsAProgramReadWhatWasPastedOnce) {
    Host host;
    // A fixed word makes the password of a paste predictable; d29yZA== in the event below is its
    // base64 form.
    host.terminal->clipboard->tokenGenerator = [] { return std::optional<std::string>("word"); };
    platform::Instant now{};
    host.terminal->clipboard->clock = [&] { return now; };
    const TerminalPasteRequest request{
        .text = "hi",
        .snapshot = TerminalClipboardSnapshot{.location = KittyClipboardLocation::primary,
                                              .mimeTypes = {"text/plain"},
                                              .identity = 0,
                                              .expiresAfter = {},
                                              .read = [](std::string_view, auto completion) {
                                                  // Gives "old" while the clipboard itself holds "hi",
                                                  // so the reply tells which of the two was read.
                                                  completion(dataOf("old"));
                                                  return true;
                                              }}};
    const auto paste = [&] {
        return host.terminal->terminalLock.withLock([&] { return host.terminal->paste(request, false); });
    };
    EXPECT_EQ(paste(), TerminalPasteResult::textSent);
    host.feed("\033[?5522h");
    host.replies();
    EXPECT_EQ(paste(), TerminalPasteResult::eventSent);
    EXPECT_TRUE(host.replies().starts_with("^]5522;type=read:status=OK:loc=primary:pw=d29yZA==^\\"));

    std::string replies;
    // The password was accepted if the read raises no question. The reply is kept in replies, to
    // see what was read.
    const auto asksTheUser = [&](const std::string& word) {
        host.questions.clear();
        replies = host.say({"type=read:loc=primary:name=dg==:pw=" + base64Encoded(word) + ";" + plainText});
        return !host.questions.empty();
    };
    EXPECT_TRUE(asksTheUser("wor"));
    EXPECT_TRUE(asksTheUser("words"));
    EXPECT_FALSE(asksTheUser("word"));
    // b2xk is "old" in base64: the data of the paste, not that of the clipboard.
    EXPECT_NE(replies.find(";b2xk^"), std::string::npos);
    EXPECT_TRUE(asksTheUser("word")) << "it is good for once";

    // A new paste makes the word valid again. After 30 seconds it no longer is, though nobody has
    // used it.
    paste();
    now += std::chrono::seconds(30);
    EXPECT_TRUE(asksTheUser("word"));
}

TEST(KittyClipboard, remembersWhatTheUserAllowedForAPassword) {
    Host host;
    host.answer = {.allowed = true, .rememberPassword = true};
    const std::string credentials = ":name=dg==:pw=c2VjcmV0";
    host.say({"type=read" + credentials + ";" + plainText});
    host.say({"type=read" + credentials + ";" + plainText});
    EXPECT_EQ(host.questions.size(), 1U);
    // The permission holds for name, password and location together: this read lacks the name and
    // the next one is for another clipboard, so both ask again.
    host.say({"type=read:pw=c2VjcmV0;" + plainText});
    host.say({"type=read:loc=primary" + credentials + ";" + plainText});
    EXPECT_EQ(host.questions.size(), 3U);
}

} // namespace
} // namespace cobaltine
