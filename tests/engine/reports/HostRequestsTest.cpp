/*
 * Checks the requests that reach beyond the text on the screen: directories and documents, the
 * clipboard, notifications, progress and images. Bytes go in as from a program, and the log shows
 * calls to the host in braces and answers as raw bytes. An empty expectation means that neither
 * happened.
 */
#include "engine/reports/OscServices.h"
#include "tests/engine/reports/ServiceHost.h"

namespace cobaltine {
namespace {

TEST(HostRequests, nameDirectoriesAndDocuments) {
    ServiceHost host;
    const ServiceCase cases[] = {
        {"\033]7;file://host/tmp\a", "{directory file://host/tmp}"},
        {"\033]6;file://host/x\xD0\xB6\a", "{document file://host/x\xD0\xB6}"},
        {"\033]7;\xFF\a", ""},
    };
    expectAnswers(host, cases);
    // From here neither request reaches the host. The directory is still that of the first case,
    // so the invalid UTF-8 of the third didn't replace it either.
    host.isTrusted = false;
    EXPECT_EQ(host.after("\033]7;elsewhere\a\033]6;elsewhere\a"), "");
    EXPECT_EQ(host.terminal->hostCurrentDirectory, "file://host/tmp");
}

TEST(HostRequests, writeTheClipboard) {
    ServiceHost host;
    // aGk= is Base64 for "hi". An empty target means c, and c wins when p is named too. Data with
    // a stray character is dropped whole, as is a request without a data field, while an empty
    // field copies an empty text.
    const ServiceCase cases[] = {
        {"\033]52;c;aGk=\a", "{copy hi}"},
        {"\033]52;;aGk=\a", "{copy hi}"},
        {"\033]52;c;\a", "{copy }"},
        {"\033]52;p;aGk=\a", "{select hi}"},
        {"\033]52;pc;aGk=\a", "{copy hi}"},
        {"\033]52;c;a?b\a\033]52;c;aGk=\xC2\xA0\a\033]52;c;aG k=\a\033]52;c\a", ""},
    };
    expectAnswers(host, cases);
}

/// The answer is typed at the prompt, so it must hold nothing that a program can choose freely.
TEST(HostRequests, readTheClipboardOnlyWithTheHost) {
    ServiceHost host;
    EXPECT_EQ(host.after("\033]52;p;?\a"), "");
    host.clipboard = "hi";
    // The target pqs01234567c comes back as sent. With one more c, or with other characters as in
    // "rm -rf ~", the answer names plain c instead.
    const ServiceCase cases[] = {
        {"\033]52;p;?\a", "\033]52;p;aGk=\033\\"},
        {"\033]52;pqs01234567c;?\a", "\033]52;pqs01234567c;aGk=\033\\"},
        {"\033]52;pqs01234567cc;?\a", "\033]52;c;aGk=\033\\"},
        {"\033]52;rm -rf ~;?\a", "\033]52;c;aGk=\033\\"},
        {"\033]52;;?\a", "\033]52;c;aGk=\033\\"},
    };
    expectAnswers(host, cases);

    host.answersLater = true;
    EXPECT_EQ(host.after("\033]52;p8;?\a"), "{read c}");
    host.log.clear();
    // Here the target comes back by way of the host, and it is replaced by c just like one
    // straight from the program.
    completeClipboardRead(*host.terminal, "; reboot", {});
    EXPECT_EQ(host.log, "\033]52;c;\033\\");
}

TEST(HostRequests, notifyAndTellProgress) {
    ServiceHost host;
    // A first field that is a whole number is never a message: 4;5 and 12;x notify nobody, while
    // "5 minutes left" does. A percentage is 0 when absent and stays within 0 to 100, so 150
    // becomes 100 and -5 becomes 0.
    const ServiceCase cases[] = {
        {"\033]9;4;1;50\a", "{progress 1 at 50}"},
        {"\033]9;4;1\a", "{progress 1 at 0}"},
        {"\033]9;4;1;\a", "{progress 1 at 0}"},
        {"\033]9;4;3\a", "{progress 3}"},
        {"\033]9;4;0;70\a", "{progress 0}"},
        {"\033]9;4;2;150\a", "{progress 2 at 100}"},
        {"\033]9;4;2;-5;more\a", "{progress 2 at 0}"},
        {"\033]9;4;1;x\a\033]9;4;5\a\033]9;4;12\a\033]9;4;\a\033]9;4\a\033]9;12;x\a", ""},
        {"\033]9;Build finished\a", "{notify |Build finished}"},
        {"\033]9;5 minutes left\a", "{notify |5 minutes left}"},
        {"\033]9;\xD0\xB6;4\a", "{notify |\xD0\xB6;4}"},
        {"\033]9;\xFF\a\033]9;\a", ""},
        {"\033]777;notify;T;a;b\a", "{notify T|a;b}"},
        {"\033]777;notify;T;\a", "{notify T|}"},
        {"\033]777;notify;T\a\033]777;Notify;T;a\a", ""},
    };
    expectAnswers(host, cases);
}

TEST(HostRequests, showImages) {
// A macro, since only literals join with their neighbours at compile time.
#define GIF "R0lGODdhAQABAIAAAP///////ywAAAAAAQABAAACAkQBADs="
    ServiceHost host;
    // Sizes that are zero or too large, such as 201 cells or 5000px, fall back to auto. The word
    // stop has no = and ends the arguments, so width=5 isn't read. Without inline=1 the request
    // goes to the host as content.
    const ServiceCase cases[] = {
        {"\033]1337;File=inline=1;width=50%;height=10:" GIF "\a", "{image of 1 by 1 as 50 % by 10 cells}"},
        {"\033]1337;File=name=eA==;inline=1;width=70px;preserveAspectRatio=0:" GIF "\a",
         "{image of 1 by 1 as 70 px by auto distorted}"},
        {"\033]1337;File=inline=1;width=0;height=201:" GIF "\a", "{image of 1 by 1 as auto by auto}"},
        {"\033]1337;File=inline=1;width=5000px;height=0%:" GIF "\a", "{image of 1 by 1 as auto by auto}"},
        {"\033]1337;File=inline=1;stop;width=5:" GIF "\a", "{image of 1 by 1 as auto by auto}"},
        {"\033]1337;File=inline=1:aGk=\a", ""}, // no picture
        {"\033]1337;File=inline=1:aG k=\a\033]1337;File=inline=1\a\033]1337;Else\a", ""},
        {"\033]1337;File=name=eA==:aGk=\a", "{content File=name=eA==:aGk=}"},
        {"\033]1337;SetUserVar=x\a", "{content SetUserVar=x}"},
        {"\033]1337;Capabilities\a", ""},
    };
    expectAnswers(host, cases);

    TerminalOptions options;
    options.featureReport = "F1";
    host.terminal->setOptions(options);
    EXPECT_EQ(host.after("\033]1337;Capabilities\a"), "\033]1337;Capabilities=F1\033\\");
    // A report with a space in it isn't sent at all.
    options.featureReport = "F 1";
    host.terminal->setOptions(options);
    EXPECT_EQ(host.after("\033]1337;Capabilities\a"), "");
}

} // namespace
} // namespace cobaltine
