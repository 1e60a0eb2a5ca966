#pragma once

#include "engine/model/Locked.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

/// What can be measured, in the order of the reports.
enum class ProfilingEvent : std::uint8_t {
    ioBatch,
    ioParse,
    lockWait,
    lockHold,
    frameTick,
    frameRefresh,
    frameDraw,
    gpuDrawable,
    gpuBuildDrawData,
    gpuEncode,
    gpuRowBuild,
    rowAttributedString,
    rowShape,
    frameResize,
    gpuRowPlace,
    rowPlain,
};
inline constexpr int profilingEventCount = 16;

std::string_view name(ProfilingEvent event);
std::optional<ProfilingEvent> profilingEvent(int rawValue);

/// The part that a thread plays, as far as the terminal lock is concerned.
enum class ProfilingOwner : std::uint8_t { main, parse, timer, other };
inline constexpr int profilingOwnerCount = 4;

std::string_view name(ProfilingOwner owner);
std::optional<ProfilingOwner> profilingOwner(int rawValue);
ProfilingOwner currentProfilingOwner();

/// One running measurement. While profiling is off it does nothing and reads no clock.
class ProfilingInterval {
  public:
    /// Only the terminal lock names an owner.
    static ProfilingInterval begin(ProfilingEvent event, std::optional<ProfilingOwner> owner = {});
    void end() const;

    bool isActive() const { return isActive_; }

  private:
    ProfilingEvent event_{};
    std::optional<ProfilingOwner> owner_;
    std::uint64_t startNs_ = 0;
    bool isActive_ = false;
};

/// The durations of one event, and of one owner where the event has them.
struct IntervalSummary {
    std::string event;
    std::optional<std::string> owner;
    std::int64_t count = 0;
    double p50Ms = 0;
    double p99Ms = 0;
    double p999Ms = 0;
    double maxMs = 0;
    double totalMs = 0;
    std::int64_t dropped = 0; ///< samples that came when the store was full
};

/// Keeps durations in the order in which they came, up to a fixed number for each event and owner.
class ProfilingStats {
  public:
    void record(ProfilingEvent event, std::optional<ProfilingOwner> owner, std::uint64_t nanoseconds);
    std::vector<IntervalSummary> summaries();
    void reset();

  private:
    struct State {
        static constexpr std::size_t slots = std::size_t{profilingEventCount} * profilingOwnerCount;
        std::array<std::vector<std::uint64_t>, slots> samples;
        std::array<std::int64_t, slots> dropped{};
    };
    Locked<State> state_;
};

/// How often each place in the code did something, by the name of its function.
class CallSiteCounter {
  public:
    void record(std::string_view callSite);
    /// A Markdown table, the highest count first; empty when nothing was counted.
    std::string report(std::string_view header);
    void reset();

  private:
    Locked<std::map<std::string, std::int64_t, std::less<>>> counts_;
};

/// The switches, set once by the environment, and the reports.
///
/// COBALTINE_PROFILE=1 turns signposts on, COBALTINE_PROFILE_STATS=1 the statistics. `vt window --counters`
/// prints these.
struct TerminalProfiling {
    static bool signpostsEnabled();
    static bool isRecording();
    static bool anyEnabled() { return signpostsEnabled() || isRecording(); }

    static ProfilingStats& stats();
    static CallSiteCounter& hopCounter();  ///< jobs given to the main queue
    static CallSiteCounter& lockCallers(); ///< terminal locks taken by the main thread

    /// Gives the calling thread its part for the rest of its life.
    static void markCurrentThread(ProfilingOwner owner);

    static void reset();
    static std::vector<IntervalSummary> summaries() { return stats().summaries(); }
    static std::string report() { return report(summaries()); }
    static std::string report(std::span<const IntervalSummary> summaries);
    static std::string hopReport();
    static std::string lockCallerReport();
};

} // namespace cobaltine
