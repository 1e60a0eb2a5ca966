#include "engine/model/CellStores.h"

#include <algorithm>
#include <type_traits>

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

#ifdef __x86_64__

/// The first `count` of 64 lanes.
[[gnu::target("bmi2")]] std::uint64_t lanes(std::size_t count) {
    return _bzhi_u64(~std::uint64_t{0}, static_cast<unsigned>(std::min<std::size_t>(count, 64)));
}

[[gnu::target("avx512f")]] void store(PackedCell* cells, std::uint64_t lanes, __m512i values) {
    _mm512_mask_storeu_epi64(cells, static_cast<__mmask8>(lanes), values);
}

[[gnu::target("avx512f,bmi2")]] void fillWide(PackedCell* cells, std::size_t count, PackedCell cell) {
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
printBytesWide(PackedCell* cells, const std::uint8_t* bytes, std::size_t count, PackedCell penCell) {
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
printAlphabeticWide(std::span<PackedCell> cells, Bytes text, PackedCell penCell) {
    const std::uint64_t present = lanes(text.size());
    const __m512i bytes = _mm512_maskz_loadu_epi8(present, text.data());
    const __m512i next = _mm512_maskz_loadu_epi8(present >> 1, text.data() + 1);
    // Whole rows of 64 characters without marks: U+00C0 to U+02FF and U+0380 to U+047F.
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
    const auto print8 = [&](std::size_t at, __m128i first,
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
    const auto print16Of =
        [&]<int quarter>(std::integral_constant<int, quarter>) __attribute__((target("avx512f,avx512bw"))) {
            const __m128i first = _mm512_extracti32x4_epi32(firsts, quarter);
            const __m128i second = _mm512_extracti32x4_epi32(seconds, quarter);
            print8(quarter * 16, first, second);
            print8(quarter * 16 + 8, _mm_unpackhi_epi64(first, first), _mm_unpackhi_epi64(second, second));
        };
    print16Of(std::integral_constant<int, 0>{});
    print16Of(std::integral_constant<int, 1>{});
    if (count > 32) {
        print16Of(std::integral_constant<int, 2>{});
        print16Of(std::integral_constant<int, 3>{});
    }
    return {length, count};
}

#endif

} // namespace

const CellStores CellStores::best = [] {
#ifdef __x86_64__
    if (__builtin_cpu_supports("avx512f") && __builtin_cpu_supports("avx512bw") &&
        __builtin_cpu_supports("avx512vl") && __builtin_cpu_supports("bmi2"))
        return CellStores{fillWide, printBytesWide,
                          __builtin_cpu_supports("avx512vbmi2") ? printAlphabeticWide : nullptr};
#endif
    return CellStores{fillPlain, printBytesPlain, nullptr};
}();

} // namespace cobaltine
