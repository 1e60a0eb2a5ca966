/*
 * Makes reproducible terminal output of several kinds. The table pairs each name with a function
 * that returns the next piece of such output, and `makeStreams` appends pieces until a stream is
 * long enough. The functions keep no state of their own: all randomness comes from the `Writer`
 * they are handed.
 */
#include "bench/streams/Streams.h"

#include "platform/Text.h"

#include <functional>
#include <random>

namespace cobaltine::bench {

namespace {

class Writer {
  public:
    /// From 0 to below the limit. The library's distributions differ between implementations.
    int number(int limit) { return static_cast<int>(random_() % static_cast<unsigned>(limit)); }

    // Printable ASCII without the space, from '!' to '~', so a piece holds no blank or control
    // byte by chance.
    std::string letters(int count) {
        std::string text;
        while (count-- > 0) text += static_cast<char>('!' + number(94));
        return text;
    }
    std::string word() { return letters(2 + number(8)); }
    std::string jump() { return platform::formatted("\x1B[%d;%dH", 1 + number(25), 1 + number(80)); }

    std::string mixedWord() {
        static const char* const foreign[] = {"漢字", "日本語", "👍", "👩‍💻", "한국어"};
        // One word in ten comes from the list; the others are two to nine small Cyrillic letters.
        if (number(10) == 0) return foreign[number(std::size(foreign))];
        std::string text;
        for (int count = 2 + number(8); count > 0; --count)
            platform::appendScalar(text, U'а' + static_cast<char32_t>(number(32)));
        // The accent combines with the last letter, so the word gets longer by a scalar but not by
        // a column.
        if (number(50) == 0) platform::appendScalar(text, U'\u0301');
        return text;
    }

    /// Of characters that no alphabet has, or that are more than one scalar; all of one kind.
    std::string foreignLine() {
        const int kind = number(4);
        std::string text;
        // Kinds 0 and 1 are two columns wide. An odd count is rounded up, 69 to 70, so a line
        // never passes 70 columns.
        for (int columns = 10 + number(61); columns > 0; columns -= kind < 2 ? 2 : 1) {
            // The last one is U+4E00 + 0x51FF = U+9FFF.
            if (kind == 0) platform::appendScalar(text, U'\u4E00' + static_cast<char32_t>(number(0x5200)));
            if (kind == 1) platform::appendScalar(text, U'\U0001F600' + static_cast<char32_t>(number(64)));
            if (kind == 2) platform::appendScalar(text, U'\u2500' + static_cast<char32_t>(number(128)));
            if (kind != 3) continue;
            text += static_cast<char>('a' + number(26));
            platform::appendScalar(text, U'\u0300' + static_cast<char32_t>(number(5)));
        }
        return text;
    }

    /// Two rows of a photo's pixels, an upper and a lower one in each cell. Their colours change little by
    /// little, and come again when the photo does.
    std::string photoRow() {
        // Each part has to stay within 0 to 255. At the far corner, x = 79 and y = 49, red is at
        // most 204 and blue at least 23.
        const auto color = [](int x, int y) {
            return platform::formatted("%d;%d;%d", 40 + 2 * x + x * y % 7, 30 + 3 * y + x * x % 5,
                                       200 - x - 2 * y + x * y % 3);
        };
        const int y = 2 * number(25);
        std::string text;
        // The sign fills the upper half of its cell, so the foreground is the pixel of row y and
        // the background that of y + 1.
        for (int x = 0; x < 80; ++x) text += "\x1B[38;2;" + color(x, y) + ";48;2;" + color(x, y + 1) + "m▀";
        return text;
    }

  private:
    std::mt19937 random_;
};

struct Kind {
    const char* name;
    std::string (*next)(Writer&);
};

const Kind kinds[] = {
    {"scrolling-lines", [](Writer& w) { return w.letters(10 + w.number(61)) + "\r\n"; }},
    {"endless-line", [](Writer& w) { return w.letters(100); }},
    {"colour-per-word",
     [](Writer& w) {
         return platform::formatted("\x1B[%dm", 30 + w.number(8)) + w.word() + (w.number(10) ? " " : "\r\n");
     }},
    {"foreground-per-cell",
     [](Writer& w) { return platform::formatted("\x1B[38;5;%dm", w.number(256)) + w.letters(1); }},
    {"addressed-repaint",
     [](Writer& w) {
         return platform::formatted("\x1B[%d;1H", 1 + w.number(25)) + w.letters(60) + "\x1B[K";
     }},
    {"cursor-jumps", [](Writer& w) { return w.jump() + w.letters(1); }},
    {"region-scrolling",
     [](Writer& w) { return "\x1B[5;20r\x1B[20;1H" + w.letters(40) + "\n" + w.letters(30) + "\n"; }},
    {"mixed-unicode", [](Writer& w) { return w.mixedWord() + (w.number(10) ? " " : "\r\n"); }},
    {"true-colour-per-cell",
     [](Writer& w) {
         return platform::formatted("\x1B[38;2;%d;%d;%dm", w.number(256), w.number(256), w.number(256)) +
                w.letters(1);
     }},
    {"true-colour-half-blocks", [](Writer& w) { return w.photoRow() + "\x1B[m\r\n"; }},
    {"foreign-lines", [](Writer& w) { return w.foreignLine() + "\r\n"; }},
    {"reset-per-word",
     [](Writer& w) {
         return platform::formatted("\x1B[%dm", 30 + w.number(8)) + w.word() + "\x1B[m" +
                (w.number(10) ? " " : "\r\n");
     }},
    {"five-attributes-per-cell",
     [](Writer& w) {
         return platform::formatted("\x1B[38;5;%d;48;5;%d;1;3;4m", w.number(16), w.number(16)) + w.letters(1);
     }},
};

} // namespace

std::vector<Stream> makeStreams(std::size_t length) {
    std::vector<Stream> streams;
    for (const Kind& kind : kinds) {
        // A new generator with the default seed for each kind: a stream doesn't change when others
        // are added or reordered.
        Writer writer;
        // The reference holds only until the next `emplace_back`. The last piece is not cut, so a
        // stream may be longer than asked.
        Stream& stream = streams.emplace_back(kind.name);
        while (stream.bytes.size() < length) stream.bytes += kind.next(writer);
    }
    return streams;
}

} // namespace cobaltine::bench
