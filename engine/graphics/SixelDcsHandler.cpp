#include "engine/graphics/SixelDcsHandler.h"

#include "engine/graphics/TerminalGraphics.h"
#include "engine/terminal/Terminal.h"
#include "platform/LargePages.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <unordered_map>

namespace cobaltine {

namespace {

using Rgba = std::uint32_t; ///< the bytes of a pixel as they lie in memory

Rgba rgba(std::uint32_t red, std::uint32_t green, std::uint32_t blue) {
    const std::uint8_t bytes[] = {static_cast<std::uint8_t>(red), static_cast<std::uint8_t>(green),
                                  static_cast<std::uint8_t>(blue), 255};
    return std::bit_cast<Rgba>(bytes);
}

std::uint32_t byteOfPercent(std::int64_t percent) {
    return static_cast<std::uint32_t>(std::clamp<std::int64_t>(percent, 0, 100) * 255 / 100);
}

/// Hue 0 is blue, 120 red and 240 green; all else in percent.
Rgba colorOfHls(std::int64_t hue, std::int64_t lightness, std::int64_t saturation) {
    hue = std::clamp<std::int64_t>(hue, 0, 360);
    const auto light = static_cast<double>(std::clamp<std::int64_t>(lightness, 0, 100));
    const auto strength = static_cast<double>(std::clamp<std::int64_t>(saturation, 0, 100));
    if (strength == 0) {
        const std::uint32_t grey = byteOfPercent(lightness);
        return rgba(grey, grey, grey);
    }
    const double half = (1 - std::abs(2 * light / 100 - 1)) * strength * 0.5;
    const double most = light + half;
    const double least = light - half;
    const auto turn = static_cast<double>((hue + 240) % 360);
    const double rising = least + std::fmod(turn, 120) / 60 * (most - least);
    const double falling = least + (120 - std::fmod(turn, 120)) / 60 * (most - least);
    const auto color = [](double red, double green, double blue) {
        const auto byte = [](double percent) { return byteOfPercent(static_cast<std::int64_t>(percent)); };
        return rgba(byte(red), byte(green), byte(blue));
    };
    switch (static_cast<int>(turn) / 60) {
    case 0: return color(most, rising, least);
    case 1: return color(falling, most, least);
    case 2: return color(least, most, rising);
    case 3: return color(least, falling, most);
    case 4: return color(rising, least, most);
    default: return color(most, least, falling);
    }
}

/// The colour registers of one picture.
class Registers {
  public:
    explicit Registers(const std::vector<Rgba>& colors) {
        std::copy_n(colors.begin(), std::min(colors.size(), few_.size()), few_.begin());
    }

    Rgba color(std::int64_t number) const {
        if (number < std::ssize(few_)) return few_[static_cast<std::size_t>(number)];
        const auto found = others_.find(number);
        return found == others_.end() ? 0 : found->second;
    }
    void define(std::int64_t number, Rgba color) {
        if (number < std::ssize(few_))
            few_[static_cast<std::size_t>(number)] = color;
        else if (number <= highest)
            others_[number] = color;
    }

  private:
    static constexpr std::int64_t highest = 0xFFFF; ///< a picture could have millions of definitions
    std::array<Rgba, 1024> few_{};
    std::unordered_map<std::int64_t, Rgba> others_;
};

/// All bits of a pixel for each bit of a sixel.
constexpr auto maskOfBits = [] {
    std::array<std::array<Rgba, 6>, 64> masks{};
    for (unsigned bits = 0; bits < 64; ++bits)
        for (unsigned row = 0; row < 6; ++row) masks[bits][row] = bits >> row & 1 ? ~Rgba{0} : 0;
    return masks;
}();

constexpr auto countOfBits = [] {
    std::array<std::uint8_t, 64> counts{};
    for (unsigned bits = 0; bits < 64; ++bits) counts[bits] = static_cast<std::uint8_t>(std::popcount(bits));
    return counts;
}();

/// Reads the data twice: to learn the picture's size, and to paint it.
class Decoder {
  public:
    Decoder(Bytes data, const SixelLimits& limits) : data_(data), limits_(limits) {}

    std::optional<platform::Picture> decode(const std::vector<Rgba>& colors) {
        if (!measure()) return std::nullopt;
        platform::Picture picture{.width = width_, .height = height_, .rgba = {}};
        const auto wholeBands = static_cast<std::size_t>(width_ * ((height_ + 5) / 6 * 6) * 4);
        picture.rgba.reserve(wholeBands);
        platform::preferLargePages(picture.rgba.data(), wholeBands);
        picture.rgba.resize(wholeBands);
        paint(reinterpret_cast<Rgba*>(picture.rgba.data()), Registers(colors));
        picture.rgba.resize(static_cast<std::size_t>(width_ * height_ * 4));
        return picture;
    }

  private:
    /// Numbers between semicolons.
    struct List {
        static constexpr std::size_t longest = 32;
        std::array<std::int64_t, longest> values{};
        std::size_t count = 0;
    };

    std::optional<std::int64_t> readNumber() {
        const std::size_t start = at_;
        std::int64_t number = 0;
        for (; at_ < data_.size() && data_[at_] >= '0' && data_[at_] <= '9'; ++at_)
            if (__builtin_mul_overflow(number, 10, &number) ||
                __builtin_add_overflow(number, data_[at_] - '0', &number))
                isInvalid_ = true;
        return at_ > start ? std::optional(number) : std::nullopt;
    }

    List readList() {
        List list;
        while (!isInvalid_) {
            if (at_ + 1 < data_.size() && data_[at_] == ';') ++at_;
            const auto number = readNumber();
            if (!number) break;
            if (list.count == List::longest)
                isInvalid_ = true;
            else
                list.values[list.count++] = *number;
        }
        return list;
    }

    /// How often the next sixel stands there. Without a number nothing changes.
    std::int64_t readRepetition(std::int64_t otherwise) {
        const auto number = readNumber();
        if (!number) return otherwise;
        if (*number > limits_.maximumPixels) isInvalid_ = true;
        return std::max<std::int64_t>(1, *number);
    }

    void readRasterAttributes() {
        const List list = readList();
        if (list.count < 4) return;
        const std::int64_t width = list.values[2];
        const std::int64_t height = list.values[3];
        const std::int64_t most = limits_.maximumPixels;
        if (width > most || height > most || (height > 0 && width > most / height)) isInvalid_ = true;
    }

    static bool isSixel(std::uint8_t byte) { return byte >= 0x3F && byte <= 0x7E; }

    // All sums stay far below what their type holds, since the data are limited: it is enough to look at them
    // in the end.

    bool measure() {
        std::int64_t x = 0;
        std::int64_t y = 0;
        std::int64_t repetition = 1;
        std::int64_t writes = 0;
        unsigned band = 0;
        const auto endBand = [&] {
            if (band != 0) height_ = std::max(height_, y + std::bit_width(band));
            band = 0;
        };
        while (at_ < data_.size() && !isInvalid_) {
            const std::uint8_t byte = data_[at_++];
            if (isSixel(byte)) {
                const unsigned bits = byte - 0x3Fu;
                band |= bits;
                writes += repetition * countOfBits[bits];
                x += repetition;
                repetition = 1;
            } else if (byte == '!') {
                repetition = readRepetition(repetition);
            } else if (byte == '#') {
                if (readList().count == 0) break;
                repetition = 1;
            } else if (byte == '$' || byte == '-') {
                width_ = std::max(width_, std::exchange(x, 0));
                if (byte == '$') continue;
                endBand();
                y += 6;
            } else if (byte == '"') {
                readRasterAttributes();
            }
        }
        endBand();
        width_ = std::max(width_, x);
        const std::int64_t longest = std::min(limits_.maximumPixels, limits_.maximumDimension);
        return !isInvalid_ && width_ > 0 && height_ > 0 && width_ <= longest && height_ <= longest &&
               y <= limits_.maximumPixels && width_ <= limits_.maximumPixels / height_ &&
               writes <= limits_.maximumPixelWrites;
    }

    void paint(Rgba* pixels, Registers registers) {
        constexpr std::int64_t firstRegister = 15;
        Rgba color = registers.color(firstRegister);
        Rgba* band = pixels;
        std::int64_t x = 0;
        std::int64_t repetition = 1;
        at_ = 0;
        while (at_ < data_.size()) {
            const std::uint8_t byte = data_[at_++];
            if (isSixel(byte)) {
                const unsigned bits = byte - 0x3Fu;
                if (repetition > 1)
                    fillRun(band + x, bits, color, repetition);
                else
                    fillColumn(band + x, bits, color);
                x += repetition;
                repetition = 1;
                Rgba* top = band + x;
                for (; at_ < data_.size() && isSixel(data_[at_]); ++at_, ++top)
                    fillColumn(top, data_[at_] - 0x3Fu, color);
                x = top - band;
            } else if (byte == '!') {
                repetition = readRepetition(repetition);
            } else if (byte == '#') {
                const List list = readList();
                if (list.count == 0) break;
                if (list.count >= 5) define(registers, list);
                color = registers.color(list.values[0]);
                repetition = 1;
            } else if (byte == '$' || byte == '-') {
                x = 0;
                if (byte == '-') band += 6 * width_;
            } else if (byte == '"') {
                readList();
            }
        }
    }

    /// All six pixels are written, whether they change or not: in photos nobody can guess which ones do, and
    /// a wrong guess takes longer.
    void fillColumn(Rgba* top, unsigned bits, Rgba color) const {
        if (bits == 0) return;
        for (const Rgba mask : maskOfBits[bits]) {
            *top = (*top & ~mask) | (color & mask);
            top += width_;
        }
    }

    void fillRun(Rgba* top, unsigned bits, Rgba color, std::int64_t count) const {
        for (; bits != 0; bits &= bits - 1) std::fill_n(top + std::countr_zero(bits) * width_, count, color);
    }

    static void define(Registers& registers, const List& list) {
        const auto& [number, space, x, y, z] =
            reinterpret_cast<const std::array<std::int64_t, 5>&>(list.values);
        if (space == 1) registers.define(number, colorOfHls(x, y, z));
        if (space == 2) registers.define(number, rgba(byteOfPercent(x), byteOfPercent(y), byteOfPercent(z)));
    }

    Bytes data_;
    const SixelLimits& limits_;
    std::size_t at_ = 0;
    bool isInvalid_ = false;
    std::int64_t width_ = 0;
    std::int64_t height_ = 0;
};

std::vector<Rgba> defaultColors(const Terminal& terminal) {
    std::vector<Rgba> colors;
    colors.reserve(terminal.colors.defaults.size());
    for (const Color& color : terminal.colors.defaults)
        colors.push_back(rgba(color.red >> 8, color.green >> 8, color.blue >> 8));
    return colors;
}

} // namespace

std::optional<platform::Picture> decodeSixel(Bytes data, const std::vector<Rgba>& colors,
                                             const SixelLimits& limits) {
    return Decoder(data, limits).decode(colors);
}

void SixelDcsHandler::hook(std::string_view, const CsiParameters&, char) {
    data_.clear();
    invalid_ = false;
}

void SixelDcsHandler::put(Bytes data) {
    if (invalid_) return;
    invalid_ = std::ssize(data) > limits_.maximumInputBytes - std::ssize(data_);
    if (invalid_)
        data_ = {};
    else
        data_.insert(data_.end(), data.begin(), data.end());
}

void SixelDcsHandler::unhook() {
    if (invalid_ || data_.empty()) return;
    terminal_.graphics->load(
        terminal_,
        [data = std::move(data_), colors = defaultColors(terminal_), limits = limits_]() -> PictureResult {
            return [picture = decodeSixel(data, colors, limits)](Terminal& terminal) mutable {
                if (picture && terminal.delegate())
                    terminal.delegate()->createImageFromBitmap(terminal, picture->rgba, picture->width,
                                                               picture->height);
            };
        });
}

} // namespace cobaltine
