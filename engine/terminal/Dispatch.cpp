#include "engine/terminal/Dispatch.h"

#include "engine/model/CharSets.h"
#include "engine/terminal/ControlFunctions.h"
#include "engine/terminal/Terminal.h"

#include <algorithm>
#include <array>

namespace cobaltine {

namespace {

struct ControlRow {
    std::uint8_t control;
    EscFunction* function;
};

constexpr ControlRow controls[] = {
    {0x07, cmdBell},           // BEL
    {0x08, cmdBackspace},      // BS
    {0x09, cmdTab},            // HT
    {0x0A, cmdLineFeed},       // LF
    {0x0B, cmdLineFeed},       // VT
    {0x0C, cmdLineFeed},       // FF
    {0x0D, cmdCarriageReturn}, // CR
    {0x0E, cmdShiftOut},       // SO
    {0x0F, cmdShiftIn},        // SI
    {0x84, cmdIndex},          // IND
    {0x85, cmdNextLine},       // NEL
    {0x88, cmdTabSet},         // HTS
};

void unknownControl(Terminal& terminal) {
    terminal.logInfo("Cobaltine: Unknown EXECUTE code");
}

struct EscRow {
    std::string_view collect;
    char final;
    EscFunction* function;
};

constexpr void stringTerminator(Terminal&) {}

constexpr EscRow escapes[] = {
    {"", '6', cmdBackIndex},                                            // DECBI
    {"", '7', [](Terminal& t) { cmdSaveCursor(t, {}, {}); }},           // DECSC
    {"", '8', [](Terminal& t) { cmdRestoreCursor(t, {}, {}); }},        // DECRC
    {"", '9', cmdForwardIndex},                                         // DECFI
    {"", '=', cmdKeypadApplicationMode},                                // DECKPAM
    {"", '>', cmdKeypadNumericMode},                                    // DECKPNM
    {"", 'D', cmdIndex},                                                // IND
    {"", 'E', cmdNextLine},                                             // NEL
    {"", 'H', cmdTabSet},                                               // HTS
    {"", 'M', cmdReverseIndex},                                         // RI
    {"", 'V', cmdStartProtectedArea},                                   // SPA
    {"", 'W', cmdEndProtectedArea},                                     // EPA
    {"", 'Z', [](Terminal& t) { cmdSendDeviceAttributes(t, {}, {}); }}, // DECID
    {"", '\\', stringTerminator},                                       // ST
    {"", 'c', cmdReset},                                                // RIS
    {"", 'n', cmdShiftG2},                                              // LS2
    {"", '}', cmdShiftG2},                                              // LS2R
    {"", 'o', cmdShiftG3},                                              // LS3
    {"", '|', cmdShiftG3},                                              // LS3R
    {"", '~', cmdShiftG1},                                              // LS1R
    {"#", '3', cmdSetDoubleHeightTop},                                  // DECDHL
    {"#", '4', cmdSetDoubleHeightBottom},                               // DECDHL
    {"#", '5', cmdSingleWidthSingleHeight},                             // DECSWL
    {"#", '6', cmdDoubleWidthSingleHeight},                             // DECDWL
    {"#", '8', cmdScreenAlignmentPattern},                              // DECALN
    {"%", 'G', cmdSelectDefaultCharset},
    {"%", '@', cmdSelectDefaultCharset},
    {" ", 'F', cmdSet7BitControls}, // S7C1T
    {" ", 'G', cmdSet8BitControls}, // S8C1T
};

/// G0 to G3 by the intermediate that designates them.
constexpr std::string_view designators = "()*+-./";
constexpr std::uint8_t designatedSet[] = {0, 1, 2, 3, 1, 2, 3};

/// Fits whatever was collected. The first row that fits counts.
constexpr std::string_view any = "*any*";

struct CsiRow {
    char final;
    std::string_view collect;
    CsiFunction* function;
};

void ignore(Terminal&, const CsiParameters&, std::string_view) {}

void unhandledWindowOption(Terminal& terminal, const CsiParameters&, std::string_view collect) {
    terminal.logInfo("Unhandled csiT " + byteList(collect));
}

/// Sorted by the final byte. A final byte that has rows, none of which fits, is ignored without a word.
constexpr CsiRow sequences[] = {
    {'@', "", cmdInsertChars},                  // ICH
    {'@', " ", cmdScrollLeft},                  // SL
    {'A', "", cmdCursorUp},                     // CUU
    {'A', " ", cmdScrollRight},                 // SR
    {'B', any, cmdCursorDown},                  // CUD
    {'C', any, cmdCursorForward},               // CUF
    {'D', any, cmdCursorBackward},              // CUB
    {'E', any, cmdCursorNextLine},              // CNL
    {'F', any, cmdCursorPrecedingLine},         // CPL
    {'G', any, cmdCursorCharAbsolute},          // CHA
    {'H', any, cmdCursorPosition},              // CUP
    {'I', any, cmdCursorForwardTab},            // CHT
    {'J', any, cmdEraseInDisplay},              // ED, DECSED
    {'K', any, cmdEraseInLine},                 // EL, DECSEL
    {'L', any, cmdInsertLines},                 // IL
    {'M', any, cmdDeleteLines},                 // DL
    {'P', "", cmdDeleteChars},                  // DCH
    {'S', "", cmdScrollUp},                     // SU
    {'S', " ", cmdSelectPresentationDirection}, // SPD
    {'T', "", cmdScrollDown},                   // SD
    {'T', ">", cmdXtermTitleModeReset},         // XTRMTITLE
    {'X', any, cmdEraseChars},                  // ECH
    {'Z', any, cmdCursorBackwardTab},           // CBT
    {'`', any, cmdCharPosAbsolute},             // HPA
    {'a', any, cmdHPositionRelative},           // HPR
    {'b', any, cmdRepeatPrecedingCharacter},    // REP
    {'c', any, cmdSendDeviceAttributes},        // DA1, DA2, DA3
    {'d', any, cmdLinePosAbsolute},             // VPA
    {'e', any, cmdVPositionRelative},           // VPR
    {'f', any, cmdHVPosition},                  // HVP
    {'g', any, cmdTabClear},                    // TBC
    {'h', any, cmdSetMode},                     // SM, DECSET
    {'k', " ", cmdSelectCharacterPath},         // SCP
    {'l', any, cmdResetMode},                   // RM, DECRST
    {'m', any, cmdCsiM},                        // SGR
    {'n', any, cmdDeviceStatus},                // DSR, DECDSR
    {'p', any, csiPHandler},                    // DECSTR, DECSCL, DECRQM
    {'q', ">", cmdXTVERSION},                   // XTVERSION
    {'q', "\"", cmdSelectCharacterProtection},  // DECSCA
    {'q', any, cmdSetCursorStyle},              // DECSCUSR
    {'r', "?", cmdRestorePrivateModes},         // XTRESTORE
    {'r', any, cmdSetScrollRegion},             // DECSTBM
    {'s', "", cmdSetMargins},                   // DECSLRM, SCOSC
    {'s', ">", cmdSetShiftEscape},              // XTSHIFTESCAPE
    {'s', "?", cmdSavePrivateModes},            // XTSAVE
    {'t', "", cmdWindowOptions},                // XTWINOPS
    {'t', ">", cmdXtermTitleModeSet},           // XTSMTITLE
    {'t', any, unhandledWindowOption},
    {'u', any, cmdCsiU},                // kitty keyboard flags, SCORC
    {'v', any, csiCopyRectangularArea}, // DECCRA
    {'x', any, csiX},                   // DECFRA, DECSACE
    {'y', any, cmdDECRQCRA},            // DECRQCRA
    {'z', any, csiZ},                   // DECERA, DECELR
    {'{', any, csiOpenBrace},           // DECSERA, DECSLE
    {'|', "*", cmdSetLinesPerScreen},   // DECSNLS
    {'}', any, csiCloseBrace},          // DECIC, DECSASD
    {'~', "'", cmdDeleteColumns},       // DECDC
};
static_assert(std::ranges::is_sorted(sequences, {}, &CsiRow::final));

CsiFunction* find(char final, std::string_view collect) {
    const auto [first, last] = std::ranges::equal_range(sequences, final, {}, &CsiRow::final);
    if (first == last) return nullptr;
    const auto row = std::find_if(first, last, [&](const CsiRow& candidate) {
        return candidate.collect == any || candidate.collect == collect;
    });
    return row == last ? ignore : row->function;
}

} // namespace

const std::array<EscFunction*, 256> controlFunctions = [] {
    std::array<EscFunction*, 256> functions;
    functions.fill(unknownControl);
    for (const ControlRow& row : controls) functions[row.control] = row.function;
    return functions;
}();

const std::array<CsiFunction*, 128> plainSequences = [] {
    std::array<CsiFunction*, 128> functions{};
    for (std::size_t i = 0; i < functions.size(); ++i) functions[i] = find(static_cast<char>(i), "");
    return functions;
}();

std::string byteList(std::string_view bytes) {
    std::string list = "[";
    for (const char byte : bytes) {
        if (list.size() > 1) list += ", ";
        list += std::to_string(static_cast<std::uint8_t>(byte));
    }
    return list + "]";
}

std::string parameterList(const CsiParameters& parameters) {
    std::string list = "[";
    for (const std::int64_t parameter : parameters) {
        if (list.size() > 1) list += ", ";
        list += std::to_string(parameter);
    }
    return list + "]";
}

void escDispatch(Terminal& terminal, std::string_view collect, char final) {
    for (const EscRow& row : escapes) {
        if (row.final != final || row.collect != collect) continue;
        row.function(terminal);
        return;
    }
    const std::size_t designator =
        collect.size() == 1 ? designators.find(collect[0]) : std::string_view::npos;
    if (designator != std::string_view::npos && CharSets::isDesignator(static_cast<std::uint8_t>(final))) {
        terminal.charsets.designate(designatedSet[designator],
                                    CharSets::table(static_cast<std::uint8_t>(final)));
        return;
    }
    terminal.logInfo(std::string("Cobaltine: Unknown ESC Code: ESC + ") + final +
                     " txt=" + byteList(collect));
}

void dispatchRareCsi(Terminal& terminal, const CsiParameters& parameters, std::string_view collect,
                     char final) {
    if (CsiFunction* function = find(final, collect)) {
        function(terminal, parameters, collect);
        return terminal.endLongTurn();
    }
    terminal.logInfo("Cobaltine: Unknown CSI Code (collect=" + byteList(collect) + " code=" + final +
                     " pars=" + parameterList(parameters) + ")");
}

} // namespace cobaltine
