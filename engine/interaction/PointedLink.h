#pragma once

#include "engine/frames/LinkHighlightMode.h"
#include "engine/interaction/LinkUnderPointer.h"
#include "engine/interaction/TerminalHost.h"
#include "engine/reports/LinkLookup.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace cobaltine {

/// Which links are remembered as the last one under the pointer.
enum class LinkReporting : std::uint8_t { none, explicitOnly, all };

/// A link in the text of a terminal.
struct FoundLink {
    std::string link;
    std::map<std::string, std::string> params;
    bool isExplicit = false; ///< a program made it
    std::vector<LinkMatch::RowRange> rows;

    bool isSameAs(const FoundLink& other) const {
        return link == other.link && params == other.params && isExplicit == other.isExplicit;
    }
};

/// The view around its links.
class LinkHost : public TerminalHost {
  public:
    /// Text that the host takes for no link at all stays text.
    virtual bool isLink(const FoundLink& link) = 0;
    /// Whether a click would open it; false also while that isn't known yet.
    virtual bool showsHand(const FoundLink& link) = 0;
    /// Brings its address into view; none takes it away.
    virtual void preview(const FoundLink* link) = 0;
    /// None when no link stands out.
    virtual void highlight(const std::vector<LinkMatch::RowRange>* rows) = 0;
    virtual void open(const FoundLink& link) = 0;
};

/// Finds the link under the pointer, lets it stand out, tells where it leads, and opens it. Ctrl is the key
/// for links.
class PointedLink final : public LinkUnderPointer {
  public:
    explicit PointedLink(LinkHost& host) : host_(host) {}

    LinkHighlightMode mode = LinkHighlightMode::hoverWithModifier;
    LinkReporting reporting = LinkReporting::all;
    const std::optional<std::string>& lastReported() const { return lastReported_; }

    bool followsMotion(platform::KeyModifiers modifiers) const override;
    bool pointsAt(const PointerPlace& place, platform::KeyModifiers modifiers) override;
    void left() override { show(nullptr, {}); }
    bool pressed(const PointerEvent& event) override;
    bool clicked(const PointerEvent& event) override;

  private:
    std::optional<FoundLink> find(const PointerPlace& place, platform::KeyModifiers modifiers);
    void show(const FoundLink* link, platform::KeyModifiers modifiers);

    LinkHost& host_;
    std::optional<FoundLink> pressed_;
    std::optional<std::string> lastReported_;
};

} // namespace cobaltine
