#include "platform/WriteChannel.h"

#include "platform/ManualQueue.h"

#include <array>
#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <string>
#include <unistd.h>
#include <vector>

using namespace platform;

namespace {

constexpr std::size_t pipeSize = 65536;

/// A channel into a pipe, which holds so much until somebody reads.
struct WriteChannelTest : testing::Test {
    struct Report {
        int block = 0;
        std::size_t written = 0;
        int error = 0;
        bool operator==(const Report&) const = default;
    };

    void TearDown() override {
        channel.stop();
        queue->turn();
    }

    static std::pair<Descriptor, Descriptor> openPipe() {
        int ends[2];
        EXPECT_EQ(pipe2(ends, O_CLOEXEC | O_NONBLOCK), 0);
        return {Descriptor(ends[0]), Descriptor(ends[1])};
    }

    void write(int block, const std::string& bytes) {
        channel.write({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()},
                      [this, block](WriteChannel::Result result) {
                          reports.push_back({block, result.written, result.error});
                      });
    }
    std::string readAll() const {
        std::string all;
        std::string bytes(1 << 20, '\0');
        while (true) {
            const ssize_t count = read(pipe.first.get(), bytes.data(), bytes.size());
            if (count <= 0) return all;
            all.append(bytes, 0, static_cast<std::size_t>(count));
        }
    }
    bool turnUntilReports(std::size_t count) {
        return queue->turnUntil([&] { return reports.size() >= count; });
    }

    std::pair<Descriptor, Descriptor> pipe = openPipe();
    const std::shared_ptr<ManualQueue> queue = std::make_shared<ManualQueue>();
    WriteChannel channel{std::move(pipe.second), queue};
    std::vector<Report> reports;
};

} // namespace

TEST_F(WriteChannelTest, writesBlocksInOrderAndWaitsForASlowReader) {
    const std::string large(300'000, 'l');
    write(1, large);
    write(2, "small");
    write(3, large);
    std::string received;
    ASSERT_TRUE(queue->turnUntil([&] {
        received += readAll();
        return received.size() == 2 * large.size() + 5;
    }));
    EXPECT_EQ(received, large + "small" + large);
    ASSERT_TRUE(turnUntilReports(3));
    EXPECT_EQ(reports, (std::vector<Report>{{1, large.size(), 0}, {2, 5, 0}, {3, large.size(), 0}}));
}

TEST_F(WriteChannelTest, letsNothingOvertakeABlockThatWaits) {
    const std::string large(pipeSize + 10, 'l');
    write(1, large);
    queue->turn();
    write(2, "");
    std::string received = readAll();
    write(3, "next");
    ASSERT_TRUE(turnUntilReports(3));
    EXPECT_EQ(received + readAll(), large + "next");
}

TEST_F(WriteChannelTest, dropsWhatWaitsWhenItIsStopped) {
    write(1, std::string(pipeSize + 1, 'x'));
    write(2, "x");
    queue->turn();
    EXPECT_TRUE(reports.empty());
    channel.stop();
    write(3, "x");
    ASSERT_TRUE(turnUntilReports(3));
    EXPECT_EQ(reports, (std::vector<Report>{{1, pipeSize, ECANCELED}, {2, 0, ECANCELED}, {3, 0, ECANCELED}}));
}

TEST_F(WriteChannelTest, tellsOfAReaderWhoHasGone) {
    signal(SIGPIPE, SIG_IGN);
    pipe.first.reset();
    write(1, "x");
    write(2, "x");
    ASSERT_TRUE(turnUntilReports(2));
    EXPECT_EQ(reports, (std::vector<Report>{{1, 0, EPIPE}, {2, 0, EPIPE}}));
}

TEST_F(WriteChannelTest, refusesMoreWhileTooMuchWaits) {
    fcntl(pipe.first.get(), F_SETPIPE_SZ, 1 << 20); // or reading it all takes a busy machine too long
    write(1, std::string(WriteChannel::maximumWaiting + 1, 'x'));
    write(2, "x");
    ASSERT_TRUE(turnUntilReports(1)) << "the refusal must not wait for the reader";
    EXPECT_EQ(reports, (std::vector<Report>{{2, 0, ENOBUFS}}));

    const auto readOn = [&] {
        readAll();
        return reports.size() == 2;
    };
    ASSERT_TRUE(queue->turnUntil(readOn, 60s));
    write(3, "x");
    ASSERT_TRUE(turnUntilReports(3));
    EXPECT_EQ(reports.back(), (Report{3, 1, 0}));
}

TEST_F(WriteChannelTest, refusesMillionsOfShortBlocksToo) {
    int refused = 0;
    for (int i = 0; i < 300'000; ++i)
        channel.write(std::array<std::uint8_t, 1>{},
                      [&](auto result) { refused += result.error == ENOBUFS; });
    EXPECT_GT(refused, 0);
    EXPECT_EQ(queue->turn(), 1U) << "jobs would pile up, too";
    channel.stop();
    queue->turn();
}
