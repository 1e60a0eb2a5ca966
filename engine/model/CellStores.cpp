#include "engine/model/CellStores.h"

#include <algorithm>
#include <cstring>
#include <type_traits>
#include <vector>

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace cobaltine {

namespace {

void fillPlain(PackedCell* cells, std::size_t count, PackedCell cell) {
    std::fill_n(cells, count, cell);
}

void printBytesPlain(PackedCell* cells, const std::uint8_t* bytes, std::size_t count, PackedCell pen) {
    for (std::size_t i = 0; i < count; ++i)
        cells[i].raw = pen.raw | std::uint64_t{bytes[i]} << PackedCell::valueShift;
}

/// Whole rows of 64 characters without marks: U+00C0 to U+02FF and U+0380 to U+047F.
bool isAlphabeticLead(std::uint8_t byte) {
    return (byte >= 0xC3 && byte <= 0xCB) || (byte >= 0xCE && byte <= 0xD1);
}

CellStores::Printed printAlphabeticPlain(std::span<PackedCell> cells, Bytes text, PackedCell pen) {
    std::size_t at = 0;
    std::size_t count = 0;
    for (; at < text.size() && count < cells.size(); ++count) {
        std::uint64_t scalar = text[at];
        if (scalar >= 0x20 && scalar < 0x7F) {
            at += 1;
        } else if (isAlphabeticLead(text[at]) && at + 1 < text.size() && (text[at + 1] & 0xC0) == 0x80) {
            scalar = (scalar & 0x1F) << 6 | (text[at + 1] & 0x3F);
            at += 2;
        } else {
            break;
        }
        cells[count].raw = pen.raw | scalar << PackedCell::valueShift;
    }
    return {at, count};
}

constexpr CellStores plain{"plain", fillPlain, printBytesPlain, printAlphabeticPlain};

#ifdef __x86_64__

// Four cells at a time. Where a run is shorter than the stores of its size, the last ones overlap: no branch
// then depends on its length, and nothing beyond it is read or written.

/// Calls `write` with the place of each group of four cells in a run of at least four.
template <typename Write>
[[gnu::always_inline]] inline void byFours(std::size_t count, Write write) {
    if (count <= 16) {
        for (std::size_t at = 0; at < 16; at += 4) write(std::min(at, count - 4));
        return;
    }
    for (std::size_t done = 0; done < count; done += 64) {
        for (std::size_t at = done; at < done + 64; at += 16) {
            const std::size_t sixteen = std::min(at, count - 16);
            for (std::size_t i = 0; i < 16; i += 4) write(sixteen + i);
        }
    }
}

[[gnu::target("avx2")]] void store4(PackedCell* cells, __m256i values) {
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(cells), values);
}

[[gnu::target("avx2")]] void fill4(PackedCell* cells, std::size_t count, PackedCell cell) {
    if (count < 4) return fillPlain(cells, count, cell);
    const __m256i values = _mm256_set1_epi64x(static_cast<long long>(cell.raw));
    byFours(count, [=](std::size_t at) __attribute__((target("avx2"))) { store4(cells + at, values); });
}

[[gnu::target("avx2")]] void printBytes4(PackedCell* cells, const std::uint8_t* bytes, std::size_t count,
                                         PackedCell penCell) {
    if (count < 4) return printBytesPlain(cells, bytes, count, penCell);
    const __m256i pen = _mm256_set1_epi64x(static_cast<long long>(penCell.raw));
    byFours(count, [=](std::size_t at) __attribute__((target("avx2"))) {
        std::int32_t four;
        std::memcpy(&four, bytes + at, sizeof four);
        const __m256i scalars = _mm256_cvtepu8_epi64(_mm_cvtsi32_si128(four));
        store4(cells + at, _mm256_or_si256(pen, _mm256_slli_epi64(scalars, PackedCell::valueShift)));
    });
}

/// Takes up to 16 bytes of ASCII, or up to eight letters of two bytes.
[[gnu::target("avx2,bmi")]] CellStores::Printed printAlphabetic4(std::span<PackedCell> cells, Bytes text,
                                                                 PackedCell penCell) {
    if (text.size() < 16 || cells.size() < 16) return printAlphabeticPlain(cells, text, penCell);
    const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(text.data()));
    const __m128i isAscii =
        _mm_and_si128(_mm_cmpgt_epi8(bytes, _mm_set1_epi8(0x1F)), _mm_cmpgt_epi8(_mm_set1_epi8(0x7F), bytes));
    const std::size_t ascii = _tzcnt_u32(~static_cast<unsigned>(_mm_movemask_epi8(isAscii)));
    if (ascii > 0) {
        printBytes4(cells.data(), text.data(), ascii, penCell);
        return {ascii, ascii};
    }

    // Each letter is a number of 16 bits with the lead below.
    const __m128i isLetter = _mm_cmpeq_epi16(_mm_and_si128(bytes, _mm_set1_epi16(static_cast<short>(0xC0E0))),
                                             _mm_set1_epi16(static_cast<short>(0x80C0)));
    const __m128i scalars =
        _mm_maddubs_epi16(_mm_and_si128(bytes, _mm_set1_epi16(0x3F1F)), _mm_set1_epi16(0x0140));
    const __m128i isInRows = _mm_andnot_si128(
        _mm_cmpeq_epi16(_mm_and_si128(scalars, _mm_set1_epi16(0x780)), _mm_set1_epi16(0x300)),
        _mm_and_si128(_mm_cmpgt_epi16(scalars, _mm_set1_epi16(0xBF)),
                      _mm_cmpgt_epi16(_mm_set1_epi16(0x480), scalars)));
    const auto letters = static_cast<unsigned>(_mm_movemask_epi8(_mm_and_si128(isLetter, isInRows)));
    const std::size_t count = _tzcnt_u32(~letters) / 2;

    const __m256i pen = _mm256_set1_epi64x(static_cast<long long>(penCell.raw));
    const auto print = [&](std::size_t at, __m128i four) __attribute__((target("avx2"))) {
        const __m256i values =
            _mm256_or_si256(pen, _mm256_slli_epi64(_mm256_cvtepu16_epi64(four), PackedCell::valueShift));
        const __m256i places = _mm256_setr_epi64x(0, 1, 2, 3);
        const auto left = static_cast<long long>(count) - static_cast<long long>(at);
        _mm256_maskstore_epi64(reinterpret_cast<long long*>(cells.data() + at),
                               _mm256_cmpgt_epi64(_mm256_set1_epi64x(left), places), values);
    };
    print(0, scalars);
    print(4, _mm_unpackhi_epi64(scalars, scalars));
    return {2 * count, count};
}

constexpr CellStores avx2{"avx2", fill4, printBytes4, printAlphabetic4};

/// The first `count` of 64 lanes.
[[gnu::target("bmi2")]] std::uint64_t lanes(std::size_t count) {
    return _bzhi_u64(~std::uint64_t{0}, static_cast<unsigned>(std::min<std::size_t>(count, 64)));
}

[[gnu::target("avx512f")]] void store(PackedCell* cells, std::uint64_t lanes, __m512i values) {
    _mm512_mask_storeu_epi64(cells, static_cast<__mmask8>(lanes), values);
}

[[gnu::target("avx512f,bmi2")]] void fill8(PackedCell* cells, std::size_t count, PackedCell cell) {
    const __m512i values = _mm512_set1_epi64(static_cast<long long>(cell.raw));
    for (std::size_t done = 0; done < count; done += 64) {
        const std::uint64_t wanted = lanes(count - done);
        for (int i = 0; i < 64; i += 8) store(cells + done + i, wanted >> i, values);
    }
}

/// Up to 16 bytes, and none behind them.
[[gnu::target("avx512f,avx512bw,avx512vl,bmi2")]] void print16(PackedCell* cells, const std::uint8_t* bytes,
                                                               std::uint64_t wanted, __m512i pen) {
    const __m128i text = _mm_maskz_loadu_epi8(static_cast<__mmask16>(wanted), bytes);
    const auto printed = [&](__m128i eight) __attribute__((target("avx512f"))) {
        return _mm512_or_si512(pen, _mm512_slli_epi64(_mm512_cvtepu8_epi64(eight), PackedCell::valueShift));
    };
    store(cells, wanted, printed(text));
    store(cells + 8, wanted >> 8, printed(_mm_unpackhi_epi64(text, text)));
}

[[gnu::target("avx512f,avx512bw,avx512vl,bmi2")]] void
printBytes8(PackedCell* cells, const std::uint8_t* bytes, std::size_t count, PackedCell penCell) {
    const __m512i pen = _mm512_set1_epi64(static_cast<long long>(penCell.raw));
    if (count <= 16) return print16(cells, bytes, lanes(count), pen);
    for (std::size_t done = 0; done < count; done += 64) {
        const std::uint64_t wanted = lanes(count - done);
        for (int i = 0; i < 64; i += 16) print16(cells + done + i, bytes + done + i, wanted >> i, pen);
    }
}

/// The lanes that hold a value from `first` to `last`.
[[gnu::target("avx512f,avx512bw")]] std::uint64_t between(__m512i bytes, std::uint8_t first,
                                                          std::uint8_t last) {
    const auto all = [](int value) __attribute__((target("avx512f,avx512bw"))) {
        return _mm512_set1_epi8(static_cast<char>(value));
    };
    return _mm512_cmple_epu8_mask(_mm512_sub_epi8(bytes, all(first)), all(last - first));
}

/// Takes up to 64 bytes apart at once: the first bytes of all characters are packed side by side, and so are
/// the bytes behind them.
[[gnu::target("avx512f,avx512bw,avx512vl,avx512vbmi2,bmi,bmi2,popcnt")]] CellStores::Printed
printAlphabetic8(std::span<PackedCell> cells, Bytes text, PackedCell penCell) {
    const std::uint64_t present = lanes(text.size());
    const __m512i bytes = _mm512_maskz_loadu_epi8(present, text.data());
    const __m512i next = _mm512_maskz_loadu_epi8(present >> 1, text.data() + 1);
    const std::uint64_t leads =
        (between(bytes, 0xC3, 0xCB) | between(bytes, 0xCE, 0xD1)) & between(next, 0x80, 0xBF);
    const std::uint64_t starts = between(bytes, 0x20, 0x7E) | leads;
    const std::uint64_t others = ~(starts | leads << 1);
    const std::uint64_t taken = others == 0 ? starts : starts & (_blsmsk_u64(others) >> 1);

    const auto count = std::min<std::size_t>(static_cast<std::size_t>(_mm_popcnt_u64(taken)), cells.size());
    if (count == 0) return {0, 0};
    const std::uint64_t last = _pdep_u64(std::uint64_t{1} << (count - 1), taken);
    const std::size_t length = _tzcnt_u64(last) + ((last & leads) != 0 ? 2 : 1);

    const __m512i firsts = _mm512_maskz_compress_epi8(taken, bytes);
    const __m512i seconds = _mm512_maskz_compress_epi8(taken, next);
    const __m512i pen = _mm512_set1_epi64(static_cast<long long>(penCell.raw));
    const std::uint64_t wanted = lanes(count);
    const auto printEight = [&](std::size_t at, __m128i first,
                                __m128i second) __attribute__((target("avx512f,avx512bw"))) {
        const __m512i one = _mm512_cvtepu8_epi64(first);
        const __m512i two =
            _mm512_or_si512(_mm512_slli_epi64(_mm512_and_si512(one, _mm512_set1_epi64(0x1F)), 6),
                            _mm512_and_si512(_mm512_cvtepu8_epi64(second), _mm512_set1_epi64(0x3F)));
        const __m512i scalars =
            _mm512_mask_mov_epi64(one, _mm512_cmpge_epu64_mask(one, _mm512_set1_epi64(0x80)), two);
        store(cells.data() + at, wanted >> at,
              _mm512_or_si512(pen, _mm512_slli_epi64(scalars, PackedCell::valueShift)));
    };
    const auto print16Of = [&]<int quarter>(std::integral_constant<int, quarter>)
                               __attribute__((target("avx512f,avx512bw"))) {
                                   const __m128i first = _mm512_extracti32x4_epi32(firsts, quarter);
                                   const __m128i second = _mm512_extracti32x4_epi32(seconds, quarter);
                                   printEight(quarter * 16, first, second);
                                   printEight(quarter * 16 + 8, _mm_unpackhi_epi64(first, first),
                                              _mm_unpackhi_epi64(second, second));
                               };
    print16Of(std::integral_constant<int, 0>{});
    print16Of(std::integral_constant<int, 1>{});
    if (count > 32) {
        print16Of(std::integral_constant<int, 2>{});
        print16Of(std::integral_constant<int, 3>{});
    }
    return {length, count};
}

std::vector<CellStores> supported() {
    std::vector<CellStores> forms{plain};
    if (!__builtin_cpu_supports("avx2") || !__builtin_cpu_supports("bmi")) return forms;
    forms.push_back(avx2);
    if (__builtin_cpu_supports("avx512f") && __builtin_cpu_supports("avx512bw") &&
        __builtin_cpu_supports("avx512vl") && __builtin_cpu_supports("bmi2"))
        forms.push_back({"avx512", fill8, printBytes8,
                         __builtin_cpu_supports("avx512vbmi2") ? printAlphabetic8 : printAlphabetic4});
    return forms;
}

#else

std::vector<CellStores> supported() {
    return {plain};
}

#endif

} // namespace

std::span<const CellStores> CellStores::all() {
    static const std::vector<CellStores> forms = supported();
    return forms;
}

CellStores CellStores::current = all().back();

} // namespace cobaltine
