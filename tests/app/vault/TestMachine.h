#pragma once

#include "app/vault/VaultSettings.h"
#include "app/vault/VaultStore.h"
#include "platform/File.h"
#include "platform/qt/MainQueue.h"
#include "tests/app/vault/StandInHardware.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <gtest/gtest.h>

namespace tidewell {

/// Remembers what the store last wanted of it.
struct StandInAgent final : KeyAgent {
    std::optional<std::vector<SSHKeyEntry>> held; ///< none while it is stopped

    void sync(std::vector<SSHKeyEntry> keys) override { held = std::move(keys); }
    void stop() override { held.reset(); }
};

/// Does all at once where it is asked, unless it hangs. So no test depends on how busy the machine is.
struct StandInDisk final : platform::Queue {
    std::optional<std::vector<platform::Job>> waiting; ///< while it hangs
    std::optional<int> jobsToHang;
    bool answersNext = false; ///< the next job finds it well again

    void hang() { waiting.emplace(); }
    void hangAfter(int jobs) { jobsToHang = jobs; }
    void answer() {
        auto jobs = std::move(*std::exchange(waiting, std::nullopt));
        for (platform::Job& job : jobs) job();
    }

    void async(platform::Job job) override {
        if (jobsToHang && (*jobsToHang)-- == 0) hang();
        waiting ? waiting->push_back(std::move(job)) : job();
        if (waiting && answersNext) answer();
    }
    Delayed at(platform::Instant, platform::Job) override { std::abort(); }
    bool cancel(Delayed) override { return false; }
    bool isCurrent() const override { return true; }
};

/// All that a vault store needs, as on a machine of its own.
struct TestMachine {
    FreshSurroundings surroundings;
    const std::filesystem::path file = surroundings->applicationFolder / "vault.json";
    platform::Settings settings{surroundings->settingsFile};
    std::shared_ptr<platform::Queue> mainQueue = std::make_shared<platform::MainQueue>();
    platform::HttpClient http;
    StandInAgent agent;
    StandInHardware hardware;
    std::shared_ptr<StandInDisk> vaultDisk = std::make_shared<StandInDisk>();

    VaultStore::Helpers helpers() { return {mainQueue, http, agent, hardware, vaultDisk, {}}; }
    VaultStore freshStore() { return {*surroundings, settings, helpers()}; }
    VaultStore storeOn(std::string_view content) {
        EXPECT_TRUE(platform::replaceFile(file, content));
        return freshStore();
    }
};

inline platform::SecretText secret(std::string text) {
    return platform::SecretText(std::move(text));
}

/// Why something failed, in the user's words; empty when it did not.
template <typename Result>
std::string complaint(const std::expected<Result, VaultError>& result) {
    return result ? "" : result.error().description();
}

/// Lets the event loop work until the condition holds.
template <typename Condition>
void waitUntil(Condition condition) {
    const auto end = platform::Clock::now() + std::chrono::seconds(30);
    while (!condition() && platform::Clock::now() < end)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 20);
    EXPECT_TRUE(condition());
}

} // namespace tidewell
