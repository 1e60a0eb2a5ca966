// However a stream is cut into feeds, the parser must call the same, and never touch a byte beyond a feed.

#include "tests/engine/terminal/RecordedCalls.h"

#include <vector>

using namespace cobaltine;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) return 0;
    const std::size_t pieceLength = 1 + data[0] % 16;
    const std::int64_t maximumOscBytes = data[0] / 16 * 8;
    const Bytes stream{data + 1, size - 1};

    cobaltine::testing::RecordedCalls whole;
    EscapeSequenceParser(maximumOscBytes).parse(stream, whole);

    cobaltine::testing::RecordedCalls cut;
    EscapeSequenceParser parser(maximumOscBytes);
    for (Bytes rest = stream; !rest.empty();) {
        const Bytes piece = rest.first(std::min(pieceLength, rest.size()));
        parser.parse(std::vector(piece.begin(), piece.end()), cut);
        rest = rest.subspan(piece.size());
    }
    CHECK(cut.text() == whole.text());
    return 0;
}
