#pragma once

#include "engine/interaction/LinkJudge.h"
#include "engine/interaction/PointedLink.h"
#include "engine/interaction/TerminalLinkRequest.h"
#include "engine/view/TerminalView.h"

namespace cobaltine {

/// The links of a view: judges them, shows where they lead, and hands them to the view's owner.
class ViewLinks final : LinkHost {
  public:
    explicit ViewLinks(TerminalView::Parts& parts);

    PointedLink pointed{*this};

    bool resolvesAgainstShellDirectory = false;
    /// What decides about links has changed.
    void forgetAnswers();
    /// Links stand out while the key for them is held.
    void setKeyHeld(bool isHeld);
    void setMode(LinkHighlightMode mode);

    /// As far as it is known by now.
    bool isKnownToOpen(std::string_view link, bool isExplicit);

    /// The owner gets the address of a link that may be opened.
    void deliverApproved(const std::string& url, const TerminalLinkRequest& request);
    /// What the owner got opens at once; everything else is examined.
    void openRequested(const std::string& url);

  private:
    Terminal& terminal() override;
    SelectionService& selection() override;
    bool isLink(const FoundLink& link) override;
    bool showsHand(const FoundLink& link) override;
    void preview(const FoundLink* link) override;
    void highlight(const std::vector<LinkMatch::RowRange>* rows) override;
    void open(const FoundLink& link) override;

    struct Context {
        bool allowsExplicit = true;
        std::optional<std::string> directory;
    };
    Context context() const;
    UnjudgedLink unjudged(const std::string& link, bool isExplicit) const;
    const JudgedLink* judged(std::string_view link, bool isExplicit);
    TerminalLinkPolicy policy(bool isExplicit) const;
    void check(const std::string& link, bool isExplicit, const TerminalLinkPolicy::Open& open);

    struct Answer {
        std::string link;
        bool isExplicit = false;
        std::optional<JudgedLink> judged = {};
        bool isAwaited = false;
    };
    struct Approved {
        std::string url;
        TerminalLinkPolicy::Open open;
    };
    struct Label {
        std::string text;
        bool isAllowed = true;
        int room = 0;
        bool operator==(const Label&) const = default;
    };

    TerminalView::Parts& parts_;
    LinkJudge judge_;
    std::shared_ptr<Answer> answer_; ///< about the link under the pointer
    std::optional<Approved> approved_;
    std::optional<Label> label_;
};

} // namespace cobaltine
