#include "engine/graphics/KittyClipboardProtocol.h"
#include "platform/Base64.h"
#include "platform/qt/Pasteboard.h"
#include "tests/engine/view/ShownView.h"

namespace cobaltine {
namespace {

using platform::MemoryPasteboard;
using Location = KittyClipboardLocation;
using Items = std::vector<platform::Pasteboard::Item>;

TerminalView::Options openOptions() {
    TerminalView::Options options;
    options.terminal.kittyClipboardPolicy = {KittyClipboardAccess::read, KittyClipboardAccess::write};
    return options;
}

/// A view that lets programs do anything, with clipboards of its own.
struct OpenView : PlainOwner {
    std::optional<TerminalView> view{std::in_place, openOptions()};
    MemoryPasteboard clipboard;
    MemoryPasteboard primary;
    std::vector<std::function<void(KittyClipboardPermissionResult)>> questions;
    std::optional<KittyClipboardPermissionResult> answer = KittyClipboardPermissionResult{.allowed = true};
    std::optional<std::vector<std::string>> ownTypes;

    OpenView() {
        view->parts().pointer.clipboard.selectionPasteboard = &clipboard;
        view->parts().pointer.clipboard.primarySelectionPasteboard = &primary;
        view->setTerminalDelegate(this);
    }

    /// Everything that the program hears until all is dealt with; ESC shows as "^".
    std::string heardAfter(std::string_view output) {
        view->feed(output);
        EXPECT_TRUE(runUntil([&] {
            return view->parts().locked([](Terminal& terminal) { return terminal.clipboard->isIdle(); });
        }));
        return heard();
    }
    std::string heard() {
        view->parts().delegate.deliverReplies(*view);
        std::ranges::replace(sent, '\033', '^');
        return std::exchange(sent, {});
    }

    KittyClipboardCapabilities kittyClipboardCapabilities(TerminalView& source) override {
        source.terminalDimensions(); // an owner may ask its terminal
        source.parts().locked([](Terminal&) {});
        return KittyClipboardCapabilities::fromRaw(15);
    }
    std::optional<std::vector<std::string>> kittyClipboardAvailableMimeTypes(TerminalView&,
                                                                             Location) override {
        return ownTypes;
    }
    void kittyClipboardRequestPermission(
        TerminalView&, const KittyClipboardPermissionRequest&,
        const std::function<void(KittyClipboardPermissionResult)>& reply) override {
        answer ? reply(*answer) : questions.push_back(reply);
    }
};

std::string typesReply(std::string_view types) {
    return "^]5522;type=read:status=OK^\\^]5522;type=read:status=DATA:mime=Lg==;" +
           platform::base64Encoded(std::string(types) + "\n") + "^\\^]5522;type=read:status=DONE^\\";
}

TEST(ViewKittyClipboard, offersFormatsByTheirPlainNames) {
    const struct {
        std::vector<std::string> formats;
        std::vector<std::string> types;
    } cases[] = {
        {{"text/plain;charset=utf-16", "text/plain", "Image/PNG"}, {"text/plain", "image/png"}},
        {{"text/html ; charset=utf-8", "text/html;charset=x"}, {"text/html"}},
        {{"application/x-qt-image", "SAVE_TARGETS", "TEXT/plain", "text/plain"}, {"text/plain"}},
    };
    for (const auto& [formats, types] : cases) EXPECT_EQ(ClipboardFormats(formats).mimeTypes(), types);
    const ClipboardFormats formats({"text/plain;charset=utf-16", "Text/Plain"});
    EXPECT_EQ(formats.find("text/PLAIN")->name, "Text/Plain");
}

TEST(ViewKittyClipboard, programsReadAndWriteIt) {
    OpenView open;
    open.clipboard.set({{"text/plain", "hi"}, {"image/png", "png"}});
    EXPECT_EQ(open.heardAfter("\033]5522;type=read;Lg==\033\\"), typesReply("text/plain image/png"));
    const std::string type = platform::base64Encoded("Image/PNG");
    EXPECT_EQ(open.heardAfter("\033]5522;type=write\033\\\033]5522;type=wdata:mime=" + type +
                              ";aGk=\033\\\033]5522;type=walias:mime=" + type + ";" +
                              platform::base64Encoded("image/x-one image/x-two") +
                              "\033\\\033]5522;type=wdata\033\\"),
              "^]5522;type=write:status=DONE^\\");
    EXPECT_EQ(open.clipboard.types(), (std::vector<std::string>{"image/png", "image/x-one", "image/x-two"}));
    EXPECT_EQ(open.clipboard.data("image/x-two"), "hi");
    EXPECT_EQ(open.clipboard.data("image/x-two")->constData(), open.clipboard.data("image/png")->constData())
        << "the bytes were copied";
}

TEST(ViewKittyClipboard, aPasteIsAnEventForWhoeverWantsIt) {
    OpenView open;
    open.clipboard.setText("a\r\nb");
    open.view->perform(EditCommand::paste);
    EXPECT_EQ(open.heard(), "a\rb");
    open.view->parts().locked(
        [](Terminal& terminal) { terminal.clipboard->tokenGenerator = [] { return "word"; }; });
    open.view->feed("\033[?5522h");
    open.answer.reset(); // the word is enough
    const std::string word = platform::base64Encoded("word");
    const std::string request = "\033]5522;type=read:name=" + word + ":pw=" + word + ";" +
                                platform::base64Encoded("text/plain") + "\033\\";
    const auto paste = [&] {
        open.view->perform(EditCommand::paste);
        return open.heard();
    };
    const std::string event = paste();
    EXPECT_TRUE(event.starts_with("^]5522;type=read:status=OK:pw=" + word)) << event;
    EXPECT_NE(open.heardAfter(request).find(";YQ0KYg=="), std::string::npos);

    paste();
    open.clipboard.setText("a password");
    EXPECT_EQ(open.heardAfter(request), "^]5522;type=read:status=ENOSYS^\\") << "nobody has pasted that";

    open.ownTypes = {"text/x-own"};
    EXPECT_NE(paste().find(platform::base64Encoded("text/x-own\n")), std::string::npos);
}

TEST(ViewKittyClipboard, anAnswerMayComeAfterTheViewIsGone) {
    OpenView open;
    open.answer.reset();
    open.clipboard.setText("hi");
    open.view->feed("\033]5522;type=read;" + platform::base64Encoded("text/plain") + "\033\\");
    ASSERT_TRUE(runUntil([&] { return !open.questions.empty(); }));
    open.view.reset();
    open.questions[0]({.allowed = true});
}

/// Takes its time and then has nothing.
struct HangingPasteboard final : platform::Pasteboard {
    std::vector<std::string> types() const override {
        now += std::chrono::seconds(5);
        return {};
    }
    std::optional<QByteArray> data(std::string_view) const override { return {}; }
    std::optional<std::string> text() const override { return {}; }
    std::int64_t changeCount() const override { return count; }
    bool set(std::vector<Item>) override { return false; }
    void setText(std::string_view) override {}

    std::int64_t count = 0;
    mutable platform::Instant now{};
};

TEST(ViewKittyClipboard, looksOnlyOnceAtAProgramThatHangs) {
    OpenView open;
    HangingPasteboard board;
    open.view->parts().pointer.clipboard.selectionPasteboard = &board;
    open.view->parts().kittyClipboard.clock = [&] { return board.now; };
    const auto looks = [&] { return board.now.time_since_epoch() / std::chrono::seconds(5); };
    ViewKittyClipboard& bridge = open.view->parts().kittyClipboard;
    for (int i = 0; i < 3; ++i) EXPECT_EQ(bridge.mimeTypes(Location::standard)->size(), 0);
    EXPECT_EQ(looks(), 1);
    open.view->feed("\033[?5522h");
    open.view->perform(EditCommand::paste); // by a person
    EXPECT_EQ(looks(), 2);
    ++board.count;
    bridge.mimeTypes(Location::standard);
    EXPECT_EQ(looks(), 3);
}

} // namespace
} // namespace cobaltine
