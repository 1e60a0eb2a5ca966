#include "engine/model/CellArena.h"

#include <gtest/gtest.h>
#include <string>

namespace cobaltine {
namespace {

using Color = Attribute::Color;

const Attribute red{.fg = Color::ansi256(1)};

struct PackCase {
    const char* what;
    CharData cell;
    std::uint64_t withoutAttribute; ///< what the cell is, but for the number of its attribute
};

CharData cluster(std::u32string scalars) {
    CharData cell;
    cell.setValue(scalars, 1);
    return cell;
}

TEST(CellArena, PacksAndUnpacksEveryKindOfCell) {
    const PackCase cases[] = {
        {"empty", {}, 0},
        {"palette background", {.attribute = {.bg = Color::ansi256(4)}}, 18},
        {"direct background", {.attribute = {.bg = Color::trueColor(1, 2, 3)}}, 3 | 0x030201 << 2},
        {"inverted background", {.attribute = Attribute::empty}, 0},
        {"a space has an attribute", {.code = ' ', .attribute = {.bg = Color::ansi256(4)}}, ' ' << 2},
        {"wide", CharData::character(U'一', 2, red), 0x4E00 << 2 | 1ULL << 42},
        {"cluster", cluster(U"e\u0301"), 1 | 1 << 2},
        {"everything else",
         {.code = 'x', .semanticContent = SemanticContent::output, .isProtected = true, .payload = {7}},
         'x' << 2 | 1ULL << 44 | 7ULL << 45 | 6ULL << 61},
    };
    constexpr std::uint64_t attributeMask = 0xFFFFULL << PackedCell::attributeShift;
    CellArena arena;
    for (const PackCase& param : cases) {
        SCOPED_TRACE(param.what);
        const auto packed = arena.pack(param.cell);
        ASSERT_TRUE(packed);
        EXPECT_EQ(packed->raw & ~attributeMask, param.withoutAttribute);
        EXPECT_EQ(arena.unpack(*packed), param.cell);
    }
    EXPECT_FALSE(arena.pack({.code = 0xD800}));
    EXPECT_FALSE(arena.pack({.code = 0x110000}));
}

TEST(CellArena, ErasesWithTheSameCellsAsItPacks) {
    CellArena arena;
    for (const Attribute& attribute :
         {Attribute{}, Attribute::empty, red, Attribute{.bg = Color::ansi256(4)},
          Attribute{.bg = Color::trueColor(9, 8, 7)}, Attribute{.underlineColor = Color::ansi256(0)}})
        EXPECT_EQ(arena.blankCell(attribute), arena.pack({.attribute = attribute}));
}

TEST(CellArena, DegradesWhenItIsFull) {
    CellArena arena({.attributes = 1, .graphemes = 1});
    const auto first = arena.internAttribute(red);
    EXPECT_EQ(first, 1);
    const CharData bold{.code = 'b', .attribute = {.style = CharacterStyle::bold}};
    EXPECT_EQ(arena.unpack(*arena.pack(bold)), CharData{.code = 'b'});
    EXPECT_EQ(arena.internAttribute(red), first) << "known attributes keep their number";

    EXPECT_EQ(arena.text(*arena.pack(cluster(U"e\u0301"))), "e\u0301");
    EXPECT_EQ(arena.text(*arena.pack(cluster(U"a\u0301"))), "a");
}

TEST(CellArena, TellsAttributesWithOneCacheSlotApart) {
    CellArena arena;
    const auto color = [](int i) { return Attribute{.fg = Color::trueColor(0, i >> 8 & 255, i & 255)}; };
    for (int round = 0; round < 2; ++round)
        for (int i = 0; i < 5000; ++i) ASSERT_EQ(arena.internAttribute(color(i)), i + 1);
}

TEST(CellArena, KeepsPiledUpMarksWithinBounds) {
    CellArena arena;
    PackedCell cell = *arena.pack({.code = 'a'});
    for (int i = 0; i < 1000; ++i)
        cell = *arena.replacingScalars(cell, arena.scalars(cell) + U'\u0301', WidthState::narrow);
    EXPECT_EQ(arena.scalars(cell).size(), CellArena::maximumClusterLength);
    EXPECT_LT(arena.graphemeCount(), 100);
}

TEST(CellArena, KeepsTheDecorationAroundAnotherText) {
    CellArena arena;
    const CharData link{.code = 'a', .payload = {3}, .attribute = red};
    CharData expected = link;
    expected.code = 'b';
    EXPECT_EQ(arena.unpack(*arena.replacingScalars(*arena.pack(link), U"b", WidthState::narrow)), expected);

    const CharData blank{.attribute = {.bg = Color::ansi256(4)}};
    expected = blank;
    expected.code = 'b';
    EXPECT_EQ(arena.unpack(*arena.replacingScalars(*arena.pack(blank), U"b", WidthState::narrow)), expected);
    EXPECT_FALSE(arena.replacingScalars(*arena.pack(blank), U"", WidthState::narrow));
}

TEST(CellArena, CopiesStayReadableWhileTheArenaGrows) {
    CellArena arena;
    const PackedCell early = *arena.pack(cluster(U"e\u0301"));
    const auto copy = arena.makeSnapshotCopy();
    EXPECT_TRUE(copy->isSnapshotCopy(arena));

    const PackedCell late = *arena.pack({.code = 'x', .attribute = red});
    EXPECT_FALSE(copy->isSnapshotCopy(arena));
    EXPECT_FALSE(copy->refreshSnapshotCopy(CellArena())) << "another arena's numbers mean something else";
    EXPECT_TRUE(copy->refreshSnapshotCopy(arena));
    EXPECT_EQ(copy->unpack(early), arena.unpack(early));
    EXPECT_EQ(copy->unpack(late), arena.unpack(late));
    EXPECT_FALSE(copy->internAttribute({.style = CharacterStyle::dim})) << "a copy gives out no numbers";
}

TEST(Attribute, IsWrittenAsSgrParameters) {
    const std::pair<Attribute, const char*> cases[] = {
        {Attribute::empty, "0"},
        {{.fg = Color::ansi256(1),
          .bg = Color::trueColor(10, 20, 30),
          .style = {CharacterStyle::bold, CharacterStyle::italic},
          .underlineStyle = UnderlineStyle::curly,
          .underlineColor = Color::ansi256(200)},
         "0;1;3;4:3;31;48;2;10;20;30;58;5;200"},
        {{.style = CharacterStyle::underline, .underlineStyle = UnderlineStyle::doubled}, "0;4:2"},
        {{.style = CharacterStyle::underline}, "0;4"},
        {{.fg = Color::ansi256(9), .bg = Color::ansi256(15)}, "0;91;107"},
        {{.fg = Color::ansi256(16), .underlineColor = Color::ansi256(1)}, "0;38;5;16;58;5;1"},
        {{.underlineColor = Color::defaultColor}, "0;59"},
    };
    for (const auto& [attribute, parameters] : cases) EXPECT_EQ(attribute.sgrParameters(), parameters);
}

TEST(TinyAtom, GivesEveryCallerACodeOfItsOwn) {
    const auto one = TinyAtom::lookup(std::string("link"));
    const auto other = TinyAtom::lookup(std::string("link"));
    ASSERT_TRUE(one && other);
    EXPECT_NE(*one, *other);
    one->release();
    one->release();
    EXPECT_FALSE(one->target().has_value());
    EXPECT_EQ(std::any_cast<std::string>(other->target()), "link") << "another terminal's link must stay";
    EXPECT_EQ(TinyAtom::lookup(1), one) << "released codes come back";
    one->release();
    other->release();
}

TEST(TinyAtom, RunsOutOfCodes) {
    TinyAtom::State table;
    for (int code = 1; code <= 0xFFFE; ++code) ASSERT_EQ(table.intern(code)->code, code);
    EXPECT_FALSE(table.intern(0));
    const std::uint16_t released[] = {9, 3, 9};
    table.release(released);
    EXPECT_EQ(table.intern(0)->code, 9);
    EXPECT_EQ(table.intern(0)->code, 3);
    EXPECT_FALSE(table.intern(0));
}

TEST(TinyAtom, RunsOutOfRoomForLongTexts) {
    TinyAtom::State table;
    const std::string text(1 << 20, 'x');
    for (int code = 1; code <= 32; ++code) ASSERT_TRUE(table.internString(text));
    EXPECT_FALSE(table.internString(text));
    const std::uint16_t released[] = {5};
    table.release(released);
    EXPECT_TRUE(table.internString(text));
}

} // namespace
} // namespace cobaltine
