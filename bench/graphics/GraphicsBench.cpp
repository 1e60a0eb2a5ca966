#include "engine/graphics/FeedingTurns.h"
#include "engine/graphics/InlineImages.h"
#include "engine/graphics/KittyRenderModel.h"
#include "platform/Base64.h"
#include "platform/images/Picture.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <mutex>
#include <random>
#include <string>

namespace cobaltine {
namespace {

/// A terminal as a window has it: 192 by 54 cells of 10 by 20 pixels.
class Host : public TerminalDelegate {
  public:
    Host() {
        TerminalOptions options;
        options.cols = 192;
        options.rows = 54;
        options.kittyGraphics.storageLimitBytesPerScreen = 40'000'000;
        terminal = std::make_shared<Terminal>(this, options);
    }

    /// As output comes in. Returns the longest time for which others had to wait.
    platform::Duration feed(std::string_view text) {
        constexpr std::size_t batch = 128 << 10;
        platform::Duration longest{};
        for (; !text.empty(); text.remove_prefix(std::min(batch, text.size()))) {
            const std::string_view piece = text.substr(0, batch);
            FeedingTurns turns(*terminal,
                               {reinterpret_cast<const std::uint8_t*>(piece.data()), piece.size()});
            while (!turns.isDone()) {
                const auto start = platform::Clock::now();
                terminal->terminalLock.withLock([&] { turns.take(); });
                longest = std::max(longest, platform::Clock::now() - start);
                turns.loadPicture();
            }
        }
        return longest;
    }

    std::shared_ptr<Terminal> terminal;

  private:
    void send(Terminal&, Bytes) override {}
    std::optional<CellSize> cellSizeInPixels(Terminal&) override { return CellSize{10, 20}; }
    void createImageFromBitmap(Terminal& source, std::vector<std::uint8_t>& bytes, std::int64_t width,
                               std::int64_t height) override {
        insertBitmap(source, {width, height, std::move(bytes)}, {.cell = {10, 20}});
    }
};

std::string kitty(const std::string& control, std::string_view payload = {}) {
    return "\033_G" + control + ";" + std::string(payload) + "\033\\";
}

std::string noise(std::size_t length) {
    std::mt19937 random(1);
    std::string bytes(length, '\0');
    for (char& byte : bytes) byte = static_cast<char>(random());
    return bytes;
}

/// An image in pieces of 4 KB, as programs send it.
std::string inPieces(const std::string& control, std::string_view data) {
    constexpr std::size_t piece = 4096;
    const std::string text = platform::base64Encoded(data);
    std::string stream;
    for (std::size_t at = 0; at < text.size(); at += piece) {
        const std::string more = at + piece < text.size() ? "m=1" : "m=0";
        stream += kitty((at == 0 ? control + "," : "") + more, std::string_view(text).substr(at, piece));
    }
    return stream;
}

void kittyFilm(benchmark::State& state) {
    const std::string frame = "\033[H" + inPieces("a=T,i=1,q=2,C=1,s=1920,v=1080", noise(1920 * 1080 * 4));
    Host host;
    for (auto _ : state) host.feed(frame);
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * frame.size()));
}
BENCHMARK(kittyFilm)->Unit(benchmark::kMillisecond);

/// 1920 by 1080 pixels in 64 colours, about a megabyte.
std::string sixelPhoto() {
    std::mt19937 random(1);
    std::string stream = "\033Pq";
    for (int color = 0; color < 64; ++color) {
        const auto part = [&](int shift) { return std::to_string((color >> shift & 3) * 33); };
        stream += "#" + std::to_string(color) + ";2;" + part(0) + ";" + part(2) + ";" + part(4);
    }
    for (int band = 0; band < 180; ++band, stream += "-") {
        for (int color = 0; color < 64; color += 5, stream += "$") {
            stream += "#" + std::to_string(color);
            for (int x = 0; x < 1920;) {
                const int length = std::min<int>(1920 - x, 1 + static_cast<int>(random() % 9));
                const char sixel = static_cast<char>('?' + random() % 64);
                if (length > 3)
                    stream += "!" + std::to_string(length) + sixel;
                else
                    stream.append(static_cast<std::size_t>(length), sixel);
                x += length;
            }
            if (stream.size() > static_cast<std::size_t>(band + 1) * 5800) break;
        }
    }
    return stream + "\033\\";
}

void sixelPicture(benchmark::State& state) {
    const std::string photo = "\033[H" + sixelPhoto();
    Host host;
    for (auto _ : state) host.feed(photo);
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * photo.size()));
}
BENCHMARK(sixelPicture)->Unit(benchmark::kMillisecond);

void place(Host& host, int count) {
    host.feed(kitty("q=2,i=1,s=1,v=1", "AAAAAA=="));
    for (int i = 0; i < count; ++i) host.feed(kitty("a=p,q=2,i=1,C=1"));
}

/// 64 KiB of line feeds with 4,096 placements on the screen.
void lineFeeds(benchmark::State& state, std::string_view region) {
    const std::string feeds = std::string(region) + std::string(64 << 10, '\n');
    for (auto _ : state) {
        state.PauseTiming();
        Host host;
        host.feed("\033[54H" + std::string(600, '\n')); // the scrollback is full
        host.feed("\033[30H");
        place(host, 4096);
        host.feed("\033[54H");
        state.ResumeTiming();
        host.feed(feeds);
    }
}
BENCHMARK_CAPTURE(lineFeeds, intoTheScrollback, "")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(lineFeeds, inARegion, "\033[2;53r\033[53H")->Unit(benchmark::kMillisecond);

void renderSnapshot(benchmark::State& state) {
    Host host;
    if (state.range(0) > 0) place(host, static_cast<int>(state.range(0)));
    const std::lock_guard lock(host.terminal->terminalLock);
    KittyGraphicsRenderSnapshot snapshot;
    for (auto _ : state) {
        host.terminal->graphics->screen(*host.terminal).noteChange();
        updateKittyGraphicsRenderSnapshot(snapshot, *host.terminal, true, [](auto, auto) {});
    }
}
BENCHMARK(renderSnapshot)->Arg(0)->Arg(1000)->Unit(benchmark::kMicrosecond);

std::string repeated(const std::string& text, std::size_t length = 64 << 10) {
    std::string all;
    while (all.size() < length) all += text;
    return all;
}

std::string bandsOf(int width, int count) {
    return "\033Pq" + repeated("!" + std::to_string(width) + "~-", static_cast<std::size_t>(count) * 8) +
           "\033\\";
}

/// What a hostile server sends to freeze a window. `wait` is the longest time for which others had to wait.
void attack(benchmark::State& state, const std::string& before, const std::string& stream) {
    Host host;
    host.feed(before);
    platform::Duration longest{};
    for (auto _ : state) longest = std::max(longest, host.feed(stream));
    state.counters["wait_ms"] = std::chrono::duration<double, std::milli>(longest).count();
}
BENCHMARK_CAPTURE(attack, endlessSixels, "", repeated("\033Pq!16777216@\033\\"))
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);
BENCHMARK_CAPTURE(attack, largeSixels, "", repeated(bandsOf(10000, 270)))
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);
BENCHMARK_CAPTURE(attack, blendedFrames,
                  inPieces("i=1,q=2,s=1250,v=1000", noise(5'000'000)) +
                      inPieces("a=f,i=1,q=2,s=1250,v=1000", noise(5'000'000)),
                  repeated(kitty("a=c,i=1,q=2,r=1,c=2")))
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);
BENCHMARK_CAPTURE(attack, tinyImages, "", repeated(kitty("a=T,q=2,s=1,v=1", "AAAAAA=="), 1 << 20))
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);
BENCHMARK_CAPTURE(attack, tallPictures, kitty("i=1,q=2,s=1,v=1", "AAAAAA=="),
                  repeated(kitty("a=p,i=1,q=2,c=1,r=4096")))
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);

} // namespace
} // namespace cobaltine
