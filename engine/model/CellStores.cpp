#include "engine/model/CellStores.h"

#include <algorithm>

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

#endif

} // namespace

const CellStores CellStores::best = [] {
#ifdef __x86_64__
    if (__builtin_cpu_supports("avx512f") && __builtin_cpu_supports("avx512bw") &&
        __builtin_cpu_supports("avx512vl") && __builtin_cpu_supports("bmi2"))
        return CellStores{fillWide, printBytesWide};
#endif
    return CellStores{fillPlain, printBytesPlain};
}();

} // namespace cobaltine
