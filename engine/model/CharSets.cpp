#include "engine/model/CharSets.h"

#include <string_view>

namespace cobaltine {

namespace {

consteval CharSet charSet(std::string_view bytes, std::u16string_view characters) {
    CharSet table{};
    for (std::size_t i = 0; i < bytes.size(); ++i)
        table[static_cast<std::uint8_t>(bytes[i])] = characters.at(i);
    return table;
}

constexpr CharSet decSpecialGraphics =
    charSet("`abcdefghijklmnopqrstuvwxyz{|}~", u"◆▒␉␌␍␊°±␤␋┘┐┌└┼⎺⎻─⎼⎽├┤┴┬│≤≥π≠£·");
constexpr CharSet unitedKingdom = charSet("#", u"£");
constexpr CharSet dutch = charSet("#@[\\]{|}~", u"£¾ĳ½|¨f¼´");
constexpr CharSet finnish = charSet("[\\]^`{|}~", u"ÄÖÅÜéäöåü");
constexpr CharSet french = charSet("#@[\\]{|}~", u"£à°ç§éùè¨");
constexpr CharSet frenchCanadian = charSet("@[\\]^`{|}~", u"àâçêîôéùèû");
constexpr CharSet german = charSet("@[\\]{|}~", u"§ÄÖÜäöüß");
constexpr CharSet italian = charSet("#@[\\]`{|}~", u"£§°çéùàòèì");
constexpr CharSet norwegianDanish = charSet("@[\\]^`{|}~", u"ÄÆØÅÜäæøåü");
constexpr CharSet spanish = charSet("#@[\\]{|}", u"£§¡Ñ¿°ñç");
constexpr CharSet swedish = charSet("@[\\]^`{|}~", u"ÉÄÖÅÜéäöåü");
constexpr CharSet swiss = charSet("#@[\\]^_`{|}~", u"ùàéçêîèôäöüû");

} // namespace

bool CharSets::isDesignator(std::uint8_t final) {
    return final == 'B' || table(final) != nullptr;
}

const CharSet* CharSets::table(std::uint8_t final) {
    switch (final) {
    case '0':
    case '2': return &decSpecialGraphics;
    case 'A': return &unitedKingdom;
    case '4': return &dutch;
    case '5':
    case 'C': return &finnish;
    case 'R': return &french;
    case 'Q': return &frenchCanadian;
    case 'K': return &german;
    case 'Y': return &italian;
    case '6':
    case 'E': return &norwegianDanish;
    case 'Z': return &spanish;
    case '7':
    case 'H': return &swedish;
    case '=': return &swiss;
    default: return nullptr;
    }
}

} // namespace cobaltine
