/*
 * Holds what the terminal says about its capabilities, as finished replies to be sent as they are.
 * The table is built once, at the first question, from three sources: flags without a value, a
 * list of names with values, and keys whose sequences are computed from their modifiers. Its keys
 * are the names in upper-case hexadecimal digits, the form in which the caller has to pass them.
 * Names and values are both written in hexadecimal within a reply, so control characters in a
 * value can't end the sequence early.
 */
#include "engine/reports/TerminalCapabilities.h"

#include "platform/Text.h"

#include <unordered_map>

namespace cobaltine {

namespace {

// One capability that has a value, a number being kept as its decimal text.
struct Capability {
    std::string_view name;
    std::string_view value; ///< either the sequence itself or, with "\E" and "%", the terminfo source of one
};

// Capabilities that are either there or not. Their replies have no "=" and no value.
constexpr std::string_view flags[] = {
    "AX", "Su", "Tc", "XT", "am", "bce", "ccc", "fullkbd", "hs", "km", "mc5i", "mir", "msgr", "npc", "xenl",
};

// clang-format off
constexpr Capability capabilities[] = {
    {"BD", "\033[?2004l"},
    {"BE", "\033[?2004h"},
    {"Clmg", "\033[s"},
    {"Cmg", R"(\E[%i%p1%d;%p2%ds)"},
    {"Co", "256"},
    {"Dsmg", "\033[?69l"},
    {"E3", "\033[3J"},
    {"Enmg", "\033[?69h"},
    {"Ms", R"(\E]52;%p1%s;%p2%s\007)"},
    {"PE", "\033[201~"},
    {"PS", "\033[200~"},
    {"Pst", R"(\E]7501;%p1%s\E\\)"},
    {"RGB", "8"},
    {"RV", "\033[>c"},
    {"Se", "\033[2 q"},
    {"Setulc", R"(\E[58:2::%p1%{65536}%/%d:%p1%{256}%/%{255}%&%d:%p1%{255}%&%d%;m)"},
    {"Smulx", R"(\E[4:%p1%dm)"},
    {"Ss", R"(\E[%p1%d q)"},
    {"Sync", R"(\E[?2026%?%p1%{1}%-%tl%eh%;)"},
    {"XM", R"(\E[?1006;1000%?%p1%{1}%=%th%el%;)"},
    {"XR", "\033[>0q"},
    {"acsc", "++,,--..00``aaffgghhiijjkkllmmnnooppqqrrssttuuvvwwxxyyzz{{||}}~~"},
    {"bel", "\007"},
    {"blink", "\033[5m"},
    {"bold", "\033[1m"},
    {"cbt", "\033[Z"},
    {"civis", "\033[?25l"},
    {"clear", "\033[H\033[2J"},
    {"cnorm", "\033[?12l\033[?25h"},
    {"colors", "256"},
    {"cols", "80"},
    {"cr", "\015"},
    {"csr", R"(\E[%i%p1%d;%p2%dr)"},
    {"cub", R"(\E[%p1%dD)"},
    {"cub1", "\010"},
    {"cud", R"(\E[%p1%dB)"},
    {"cud1", "\012"},
    {"cuf", R"(\E[%p1%dC)"},
    {"cuf1", "\033[C"},
    {"cup", R"(\E[%i%p1%d;%p2%dH)"},
    {"cuu", R"(\E[%p1%dA)"},
    {"cuu1", "\033[A"},
    {"cvvis", "\033[?12;25h"},
    {"dch", R"(\E[%p1%dP)"},
    {"dch1", "\033[P"},
    {"dim", "\033[2m"},
    {"dl", R"(\E[%p1%dM)"},
    {"dl1", "\033[M"},
    {"dsl", "\033]2;\007"},
    {"ech", R"(\E[%p1%dX)"},
    {"ed", "\033[J"},
    {"el", "\033[K"},
    {"el1", "\033[1K"},
    {"fd", "\033[?1004l"},
    {"fe", "\033[?1004h"},
    {"flash", "\033[?5h$<100/>\033[?5l"},
    {"fsl", "\007"},
    {"home", "\033[H"},
    {"hpa", R"(\E[%i%p1%dG)"},
    {"ht", "\011"},
    {"hts", "\033H"},
    {"ich", R"(\E[%p1%d@)"},
    {"ich1", "\033[@"},
    {"il", R"(\E[%p1%dL)"},
    {"il1", "\033[L"},
    {"ind", "\012"},
    {"indn", R"(\E[%p1%dS)"},
    {"initc", R"(\E]4;%p1%d;rgb:%p2%{255}%*%{1000}%/%2.2X/%p3%{255}%*%{1000}%/%2.2X/%p4%{255}%*%{1000}%/%2.2X\E\\)"},
    {"invis", "\033[8m"},
    {"it", "8"},
    {"kbs", "\177"},
    {"kcbt", "\033[Z"},
    {"kcub1", "\033OD"},
    {"kcud1", "\033OB"},
    {"kcuf1", "\033OC"},
    {"kcuu1", "\033OA"},
    {"kdch1", "\033[3~"},
    {"kend", "\033OF"},
    {"kent", "\033OM"},
    {"khome", "\033OH"},
    {"kich1", "\033[2~"},
    {"kind", "\033[1;2B"},
    {"kmous", "\033[<"},
    {"knp", "\033[6~"},
    {"kpp", "\033[5~"},
    {"kri", "\033[1;2A"},
    {"kxIN", "\033[I"},
    {"kxOUT", "\033[O"},
    {"lines", "24"},
    {"oc", "\033]104\007"},
    {"op", "\033[39;49m"},
    {"pairs", "32767"},
    {"rc", "\0338"},
    {"rep", R"(%p1%c\E[%p2%{1}%-%db)"},
    {"rev", "\033[7m"},
    {"ri", "\033M"},
    {"rin", R"(\E[%p1%dT)"},
    {"ritm", "\033[23m"},
    {"rmacs", "\033(B"},
    {"rmam", "\033[?7l"},
    {"rmcup", "\033[?1049l"},
    {"rmir", "\033[4l"},
    {"rmkx", "\033[?1l\033>"},
    {"rmso", "\033[27m"},
    {"rmul", "\033[24m"},
    {"rmxx", "\033[29m"},
    {"rs1", "\033]\033\\\033c"},
    {"rv", "\033\\[[0-9]+;[0-9]+;[0-9]+c"},
    {"sc", "\0337"},
    {"setab", R"(\E[%?%p1%{8}%<%t4%p1%d%e%p1%{16}%<%t10%p1%{8}%-%d%e48;5;%p1%d%;m)"},
    {"setaf", R"(\E[%?%p1%{8}%<%t3%p1%d%e%p1%{16}%<%t9%p1%{8}%-%d%e38;5;%p1%d%;m)"},
    {"setrgbb", R"(\E[48:2:%p1%d:%p2%d:%p3%dm)"},
    {"setrgbf", R"(\E[38:2:%p1%d:%p2%d:%p3%dm)"},
    {"sgr", R"(%?%p9%t\E(0%e\E(B%;\E[0%?%p6%t;1%;%?%p5%t;2%;%?%p2%t;4%;%?%p1%p3%|%t;7%;%?%p4%t;5%;%?%p7%t;8%;m)"},
    {"sgr0", "\033(B\033[m"},
    {"sitm", "\033[3m"},
    {"smacs", "\033(0"},
    {"smam", "\033[?7h"},
    {"smcup", "\033[?1049h"},
    {"smir", "\033[4h"},
    {"smkx", "\033[?1h\033="},
    {"smso", "\033[7m"},
    {"smul", "\033[4m"},
    {"smxx", "\033[9m"},
    {"tbc", "\033[3g"},
    {"tsl", "\033]2;"},
    {"u6", R"(\E[%i%d;%dR)"},
    {"u7", "\033[6n"},
    {"u8", R"(\E[?%[;0123456789]c)"},
    {"u9", "\033[c"},
    {"vpa", R"(\E[%i%p1%dd)"},
    {"xm", R"(\E[<%i%p3%d;%p1%d;%p2%d;%?%p4%tM%em%;)"},
    {"xr", "\033P>\\|[ -~]+a\033\\"},
};
// clang-format on

/// A key whose sequence tells the modifiers between two parts.
struct EditingKey {
    std::string_view name;
    // The parameter before the modifier: "3" and '~' make "\033[3;2~" for kDC, the Delete key with
    // Shift.
    std::string_view start;
    char final;
};

constexpr EditingKey editingKeys[] = {
    {"kDC", "3", '~'},  {"kDN", "1", 'B'},  {"kEND", "1", 'F'}, {"kHOM", "1", 'H'}, {"kIC", "2", '~'},
    {"kLFT", "1", 'D'}, {"kNXT", "6", '~'}, {"kPRV", "5", '~'}, {"kRIT", "1", 'C'}, {"kUP", "1", 'A'},
};

using Replies = std::unordered_map<std::string, std::string>;

// "Co" with the value "256" is stored under "436F" as "\033P1+r436F=323536\033\\". A name that is
// added twice keeps the later value.
void add(Replies& replies, std::string_view name, std::string_view value) {
    const std::string hexName = hexadecimal(name);
    replies[hexName] = "\033P1+r" + hexName + "=" + hexadecimal(value) + "\033\\";
}

/// The modifier 2 (Shift) has no number in the name.
void addEditingKeys(Replies& replies) {
    // Each key gets six entries, for the modifiers 2 to 7: kUP is "\033[1;2A", kUP3 is "\033[1;3A"
    // and so on up to kUP7.
    for (const EditingKey& key : editingKeys)
        for (int modifier = 2; modifier <= 7; ++modifier)
            add(replies, std::string(key.name) + (modifier > 2 ? std::to_string(modifier) : ""),
                "\033[" + std::string(key.start) + ";" + std::to_string(modifier) + key.final);
}

// The key counts from 0 for F1 to 11 for F12, and a modifier of 0 means none. F1 to F4 end in a
// letter, the others in "~" after a number.
std::string functionKey(int key, int modifier) {
    // For F5 to F12. The numbers skip 16 and 22, so they can't be computed from the key and need a
    // list.
    constexpr int numbers[] = {15, 17, 18, 19, 20, 21, 23, 24};
    const std::string suffix = modifier > 0 ? ";" + std::to_string(modifier) : "";
    // Key 4 without a modifier is "\033[15~", and with the modifier 5 it is "\033[15;5~".
    if (key >= 4) return "\033[" + std::to_string(numbers[key - 4]) + suffix + "~";
    // F1 is "\033OP" when plain but "\033[1;2P" with Shift, since the short form has no room for a
    // modifier. The letter is picked by the key, which is below 4 here.
    return (modifier > 0 ? "\033[1" + suffix : "\033O") + "PQRS"[key];
}

/// F13 and above are F1 to F12 with modifiers.
void addFunctionKeys(Replies& replies) {
    // One modifier for each dozen of keys: plain, Shift, Control, Control with Shift, Alt, Alt
    // with Shift.
    constexpr int modifiers[] = {0, 2, 5, 6, 3, 4};
    // kf13 has key 12, so it is F1 with the second modifier: "\033[1;2P". The last, kf63, has key
    // 62, which is F3 with the sixth: "\033[1;4R". More than 72 keys would need a longer list of
    // modifiers.
    for (int key = 0; key < 63; ++key)
        add(replies, "kf" + std::to_string(key + 1), functionKey(key % 12, modifiers[key / 12]));
}

Replies makeReplies() {
    Replies replies;
    // Written here rather than by add(), which would put "=" behind the name. The flag "am"
    // becomes "\033P1+r616D\033\\".
    for (const std::string_view flag : flags)
        replies[hexadecimal(flag)] = "\033P1+r" + hexadecimal(flag) + "\033\\";
    for (const Capability& capability : capabilities) add(replies, capability.name, capability.value);
    addEditingKeys(replies);
    addFunctionKeys(replies);
    return replies;
}

} // namespace

std::string hexadecimal(std::string_view bytes) {
    std::string digits;
    // Each byte gives two digits, so "\007" is "07" and a reader can split the text again. Without
    // the cast, a byte above 127 could be negative where char is signed and print as eight digits.
    for (const char byte : bytes) digits += platform::formatted("%02X", static_cast<unsigned char>(byte));
    return digits;
}

// The name must already be in upper case, as normalizedHexName() gives it; "436f" would not be
// found. An empty view means that the name is unknown, as no stored reply is empty.
std::string_view capabilityReply(const std::string& hexName) {
    // Built at the first call, which C++ guarantees to happen once even with several threads. It
    // isn't changed afterwards and lives until the program ends, so the views handed out stay
    // valid.
    static const Replies replies = makeReplies();
    const auto found = replies.find(hexName);
    return found == replies.end() ? std::string_view() : found->second;
}

} // namespace cobaltine
