#include "engine/model/CellStores.h"

#include "platform/Text.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>
#include <vector>

using namespace cobaltine;

namespace {

/// Cells with a few behind them that must stay as they are. The sanitizer sees a step beyond either.
struct Row {
    explicit Row(std::size_t size) : cells(size + 3, PackedCell{0x1234}) {}

    std::vector<PackedCell> cells;

    bool operator==(const Row&) const = default;
    friend void PrintTo(const Row& row, std::ostream* out) {
        for (const PackedCell cell : row.cells) *out << std::hex << cell.raw << ' ';
    }
};

PackedCell randomPen(std::mt19937& random) {
    return PackedCell::decorated({.attribute = static_cast<std::uint16_t>(random()),
                                  .payload = static_cast<std::uint16_t>(random()),
                                  .isProtected = random() % 2 == 0});
}

/// Mostly text of an alphabet, with characters between that end a run of it.
std::vector<std::uint8_t> randomText(std::mt19937& random, std::size_t size) {
    static constexpr std::u32string_view odd =
        U"\t\u007F\u0080¿\u00C0\u02FF\u0300\u037F\u0380\u047F\u0480漢😀";
    std::string text;
    const char32_t alphabet = random() % 2 == 0 ? U'a' : U'а';
    while (text.size() < size) {
        const bool isOdd = random() % 30 == 0;
        platform::appendScalar(text, isOdd               ? odd[random() % odd.size()]
                                     : random() % 8 == 0 ? U' '
                                                         : alphabet + random() % 26);
    }
    return {text.begin(), text.begin() + static_cast<std::ptrdiff_t>(size)}; // perhaps amid a character
}

/// Goes on until nothing more is printed: a form may stop earlier than another.
CellStores::Printed printAlphabetic(const CellStores& stores, std::span<PackedCell> cells, Bytes text,
                                    PackedCell pen) {
    CellStores::Printed all{};
    while (all.bytes < text.size()) {
        const auto [bytes, columns] =
            stores.printAlphabetic(cells.subspan(all.cells), text.subspan(all.bytes), pen);
        if (bytes == 0) break;
        all.bytes += bytes;
        all.cells += columns;
    }
    return all;
}

} // namespace

TEST(CellStores, writeTheSameInAllForms) {
    const CellStores& plain = CellStores::all().front();
    for (const CellStores& stores : CellStores::all().subspan(1)) {
        SCOPED_TRACE(stores.name);
        std::mt19937 random;
        for (int round = 0; round < 5000; ++round) {
            const std::size_t size = random() % (round % 2 == 0 ? 20 : 200);
            const std::vector<std::uint8_t> text = randomText(random, size);
            const PackedCell pen = randomPen(random);

            Row expected(size), filled(size);
            plain.fill(expected.cells.data(), size, pen);
            stores.fill(filled.cells.data(), size, pen);
            ASSERT_EQ(filled, expected) << size;

            Row printed(size);
            plain.printBytes(expected.cells.data(), text.data(), size, pen);
            stores.printBytes(printed.cells.data(), text.data(), size, pen);
            ASSERT_EQ(printed, expected) << testing::PrintToString(text);

            const std::size_t room = random() % (size + 1);
            Row expectedLetters(room), letters(room);
            const auto wanted =
                printAlphabetic(plain, std::span(expectedLetters.cells).first(room), text, pen);
            const auto got = printAlphabetic(stores, std::span(letters.cells).first(room), text, pen);
            ASSERT_EQ(got.bytes, wanted.bytes) << testing::PrintToString(text);
            ASSERT_EQ(letters, expectedLetters) << testing::PrintToString(text);
        }
    }
}
