#include "engine/model/Profiling.h"

#include "platform/Log.h"
#include "platform/Text.h"
#include "platform/Thread.h"
#include "platform/Time.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

namespace cobaltine {

namespace {

constexpr std::array<std::string_view, profilingEventCount> eventNames{
    "IO.Batch",   "IO.Parse",     "Lock.Wait",         "Lock.Hold",  "Frame.Tick",   "Frame.Refresh",
    "Frame.Draw", "GPU.Drawable", "GPU.BuildDrawData", "GPU.Encode", "GPU.RowBuild", "Row.AttributedString",
    "Row.Shape",  "Frame.Resize", "GPU.RowPlace",      "Row.Plain",
};
constexpr std::array<std::string_view, profilingOwnerCount> ownerNames{"main", "parse", "timer", "other"};

constexpr std::size_t samplesPerSlot = 500'000;

thread_local std::optional<ProfilingOwner> markedOwner;

bool isSwitchedOn(const char* variable) {
    const char* value = std::getenv(variable);
    return value && std::string_view(value) == "1";
}

std::uint64_t nowNs() {
    return static_cast<std::uint64_t>(
        std::chrono::nanoseconds(platform::Clock::now().time_since_epoch()).count());
}

bool hasOwner(ProfilingEvent event) {
    return event == ProfilingEvent::lockWait || event == ProfilingEvent::lockHold;
}

void signpost(std::string_view edge, ProfilingEvent event, std::uint64_t id) {
    platform::log(platform::LogLevel::debug, "IOProfile",
                  platform::formatted("%s %s %llu", edge.data(), name(event).data(),
                                      static_cast<unsigned long long>(id)));
}

} // namespace

std::string_view name(ProfilingEvent event) {
    return eventNames[static_cast<std::size_t>(event)];
}

std::optional<ProfilingEvent> profilingEvent(int rawValue) {
    if (rawValue < 0 || rawValue >= profilingEventCount) return std::nullopt;
    return static_cast<ProfilingEvent>(rawValue);
}

std::string_view name(ProfilingOwner owner) {
    return ownerNames[static_cast<std::size_t>(owner)];
}

std::optional<ProfilingOwner> profilingOwner(int rawValue) {
    if (rawValue < 0 || rawValue >= profilingOwnerCount) return std::nullopt;
    return static_cast<ProfilingOwner>(rawValue);
}

ProfilingOwner currentProfilingOwner() {
    if (platform::isMainThread()) return ProfilingOwner::main;
    if (markedOwner) return *markedOwner;
    const std::string& thread = platform::currentThreadName();
    if (thread == "cobaltine-parse") return ProfilingOwner::parse;
    if (thread.starts_with("cobaltine-io-timers")) return ProfilingOwner::timer;
    return ProfilingOwner::other;
}

ProfilingInterval ProfilingInterval::begin(ProfilingEvent event, std::optional<ProfilingOwner> owner) {
    ProfilingInterval interval;
    interval.event_ = event;
    if (!TerminalProfiling::anyEnabled()) return interval;
    interval.owner_ = owner;
    interval.startNs_ = nowNs();
    interval.isActive_ = true;
    if (TerminalProfiling::signpostsEnabled()) signpost("begin", event, interval.startNs_);
    return interval;
}

void ProfilingInterval::end() const {
    if (!isActive_) return;
    if (TerminalProfiling::isRecording())
        TerminalProfiling::stats().record(event_, hasOwner(event_) ? owner_ : std::nullopt,
                                          nowNs() - startNs_);
    if (TerminalProfiling::signpostsEnabled()) signpost("end", event_, startNs_);
}

void ProfilingStats::record(ProfilingEvent event, std::optional<ProfilingOwner> owner,
                            std::uint64_t nanoseconds) {
    const std::size_t slot = static_cast<std::size_t>(event) * profilingOwnerCount +
                             static_cast<std::size_t>(owner.value_or(ProfilingOwner::main));
    state_.withLock([&](State& state) {
        if (state.samples[slot].size() >= samplesPerSlot) {
            ++state.dropped[slot];
        } else {
            state.samples[slot].push_back(nanoseconds);
        }
    });
}

std::vector<IntervalSummary> ProfilingStats::summaries() {
    State copy = state_.withLock([](const State& state) { return state; });
    std::vector<IntervalSummary> result;
    for (std::size_t slot = 0; slot < State::slots; ++slot) {
        std::vector<std::uint64_t>& samples = copy.samples[slot];
        if (samples.empty()) continue;
        std::ranges::sort(samples);
        const auto milliseconds = [](std::uint64_t value) { return static_cast<double>(value) / 1'000'000; };
        const auto percentile = [&](double fraction) {
            const double last = static_cast<double>(samples.size() - 1);
            return milliseconds(samples[static_cast<std::size_t>(std::round(last * fraction))]);
        };
        const auto event = static_cast<ProfilingEvent>(slot / profilingOwnerCount);
        const auto owner = static_cast<ProfilingOwner>(slot % profilingOwnerCount);
        result.push_back({
            .event = std::string(name(event)),
            .owner = hasOwner(event) ? std::optional<std::string>(name(owner)) : std::nullopt,
            .count = static_cast<std::int64_t>(samples.size()),
            .p50Ms = percentile(0.5),
            .p99Ms = percentile(0.99),
            .p999Ms = percentile(0.999),
            .maxMs = milliseconds(samples.back()),
            .totalMs = milliseconds(std::reduce(samples.begin(), samples.end())),
            .dropped = copy.dropped[slot],
        });
    }
    return result;
}

void ProfilingStats::reset() {
    state_.withLock([](State& state) {
        for (auto& samples : state.samples) samples.clear();
        state.dropped.fill(0);
    });
}

void CallSiteCounter::record(std::string_view callSite) {
    counts_.withLock([&](auto& counts) {
        const auto known = counts.find(callSite);
        if (known == counts.end()) {
            counts.emplace(callSite, 1);
        } else {
            ++known->second;
        }
    });
}

std::string CallSiteCounter::report(std::string_view header) {
    const auto counts = counts_.withLock([](const auto& current) { return current; });
    if (counts.empty()) return {};
    std::vector<std::pair<std::string, std::int64_t>> sorted(counts.begin(), counts.end());
    std::ranges::sort(sorted, std::greater(), &std::pair<std::string, std::int64_t>::second);
    std::string text(header);
    for (const auto& [callSite, count] : sorted)
        text += "| `" + callSite + "` | " + std::to_string(count) + " |\n";
    return text;
}

void CallSiteCounter::reset() {
    counts_.withLock([](auto& counts) { counts.clear(); });
}

bool TerminalProfiling::signpostsEnabled() {
    static const bool enabled = isSwitchedOn("COBALTINE_PROFILE");
    return enabled;
}

bool TerminalProfiling::isRecording() {
    static const bool enabled = isSwitchedOn("COBALTINE_PROFILE_STATS");
    return enabled;
}

ProfilingStats& TerminalProfiling::stats() {
    static auto& stats = *new ProfilingStats; // measured threads may outlive the end of main
    return stats;
}

CallSiteCounter& TerminalProfiling::hopCounter() {
    static auto& counter = *new CallSiteCounter;
    return counter;
}

CallSiteCounter& TerminalProfiling::lockCallers() {
    static auto& counter = *new CallSiteCounter;
    return counter;
}

void TerminalProfiling::markCurrentThread(ProfilingOwner owner) {
    markedOwner = owner;
}

void TerminalProfiling::reset() {
    stats().reset();
    hopCounter().reset();
    lockCallers().reset();
}

std::string TerminalProfiling::report(std::span<const IntervalSummary> summaries) {
    if (summaries.empty()) return {};
    std::string text = "| Interval | n | p50 ms | p99 ms | p999 ms | max ms | total ms |\n"
                       "| --- | --- | --- | --- | --- | --- | --- |";
    for (const IntervalSummary& summary : summaries) {
        std::string label = summary.event;
        if (summary.owner) label += " owner=" + *summary.owner;
        if (summary.dropped > 0) label += " (+" + std::to_string(summary.dropped) + " dropped)";
        text += platform::formatted("\n| %s | %lld | %.3f | %.3f | %.3f | %.3f | %.1f |", label.c_str(),
                                    static_cast<long long>(summary.count), summary.p50Ms, summary.p99Ms,
                                    summary.p999Ms, summary.maxMs, summary.totalMs);
    }
    return text;
}

std::string TerminalProfiling::hopReport() {
    return hopCounter().report("| Callback | Main-queue hops |\n| --- | --- |\n");
}

std::string TerminalProfiling::lockCallerReport() {
    return lockCallers().report("| Call site | Main-thread lock acquisitions |\n| --- | --- |\n");
}

} // namespace cobaltine
