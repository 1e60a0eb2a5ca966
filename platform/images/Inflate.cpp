/*
 * Unpacks a whole zlib stream into memory that grows with what comes out, up to a limit. One
 * object holds zlib's state for the length of the call, so each way out of the loop gives it back.
 */
#include "platform/images/Inflate.h"

#include <algorithm>
#include <limits>
#include <zlib.h>

namespace platform {

namespace {

// zlib counts room in `uInt`: longer input is refused, and larger output room is handed over in
// pieces.
constexpr std::size_t mostAtOnce = std::numeric_limits<uInt>::max();

/// zlib's state, given back with it.
class Unpacking {
  public:
    Unpacking() : isReady_(inflateInit(&stream_) == Z_OK) {}
    ~Unpacking() {
        if (isReady_) inflateEnd(&stream_);
    }
    Unpacking(const Unpacking&) = delete;
    Unpacking& operator=(const Unpacking&) = delete;

    bool isReady() const { return isReady_; }
    z_stream& stream() { return stream_; }

  private:
    z_stream stream_{};
    bool isReady_;
};

} // namespace

std::optional<std::vector<std::uint8_t>> inflated(std::span<const std::uint8_t> packed, std::size_t limit) {
    Unpacking unpacking;
    if (!unpacking.isReady() || packed.size() > mostAtOnce || limit == 0) return std::nullopt;
    z_stream& stream = unpacking.stream();
    stream.next_in = const_cast<Bytef*>(packed.data());
    stream.avail_in = static_cast<uInt>(packed.size());

    // Guesses fourfold growth but at least 64 KiB: 100 packed bytes start with 65536, or with the
    // limit if that is smaller.
    std::vector<std::uint8_t> bytes(std::min(limit, std::max<std::size_t>(4 * packed.size(), 64 << 10)));
    std::size_t length = 0;
    while (true) {
        const std::size_t room = std::min(bytes.size() - length, mostAtOnce);
        stream.next_out = bytes.data() + length;
        stream.avail_out = static_cast<uInt>(room);
        const int result = inflate(&stream, Z_NO_FLUSH);
        length += room - stream.avail_out;
        if (result == Z_STREAM_END) break;
        // A stream that fills its room to the last byte may still have its checksum to come.
        if (result != Z_OK || (stream.avail_out > 0 && stream.avail_in == 0)) return std::nullopt;
        if (length < bytes.size()) continue;
        if (length > limit) return std::nullopt;
        // At exactly the limit one byte more is offered: with a limit of 10, a stream of 10 bytes
        // can then finish, and an eleventh byte shows that it holds too much.
        bytes.resize(length == limit ? limit + 1 : std::min(limit, 2 * length));
    }
    if (length == 0 || length > limit || stream.avail_in > 0) return std::nullopt;
    bytes.resize(length);
    return bytes;
}

} // namespace platform
