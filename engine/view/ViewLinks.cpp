#include "engine/view/ViewLinks.h"

#include "engine/interaction/EngineText.h"
#include "engine/interaction/LinkAlert.h"
#include "engine/interaction/LinkLabel.h"
#include "engine/view/TerminalViewParts.h"
#include "platform/Url.h"

#include <QApplication>
#include <QFontInfo>
#include <algorithm>

namespace cobaltine {

using Layer = TerminalPicture::Layer;

namespace {

platform::Font urlPreviewFont() {
    constexpr double size = 12;
    for (const char* family : {"Optima", "Helvetica", "Helvetica Neue"})
        if (const auto font = platform::Font::named(family, size)) return *font;
    const std::string family = QFontInfo(QApplication::font()).family().toStdString();
    return platform::Font::named(family, size).value_or(platform::Font::monospaced(size));
}

} // namespace

ViewLinks::ViewLinks(TerminalView::Parts& parts) : parts_(parts), judge_(viewCallQueue()) {}

Terminal& ViewLinks::terminal() {
    return *parts_.terminal;
}
SelectionService& ViewLinks::selection() {
    return *parts_.selection;
}

// ---- Judging

ViewLinks::Context ViewLinks::context() const {
    const auto read = [](const Terminal& terminal) {
        return Context{.allowsExplicit = terminal.options().enableOsc8Hyperlinks,
                       .directory = terminal.hostCurrentDirectory};
    };
    if (parts_.terminal->terminalLock.isHeldByCurrentThread()) return read(*parts_.terminal);
    return parts_.locked(read);
}

UnjudgedLink ViewLinks::unjudged(const std::string& link, bool isExplicit) const {
    using Resolution = TerminalLocalLinkResolution;
    ShellDirectory directory = shellDirectoryPath(context().directory);
    const bool isPath = !link.empty() && !containsUnsafeLinkCharacters(link) && !isNonFileLink(link);
    if (isPath && !directory.isRemote) {
        const Resolution answer = parts_.view.resolveLocalLink(link, directory.path);
        const auto* file = std::get_if<Resolution::File>(&answer.value);
        if (file && platform::Url::parse(file->url).scheme == "file") return {.target = {file->url}};
        if (!std::holds_alternative<Resolution::UseDefault>(answer.value)) return {.target = {link, true}};
    }
    if (!resolvesAgainstShellDirectory) directory.path.clear();
    return UnjudgedLink::of(link, isExplicit, directory);
}

const JudgedLink* ViewLinks::judged(std::string_view link, bool isExplicit) {
    if (!answer_ || answer_->link != link || answer_->isExplicit != isExplicit) {
        const auto asked = std::make_shared<Answer>(Answer{std::string(link), isExplicit});
        answer_ = asked;
        judge_.judgeToShow(unjudged(asked->link, isExplicit), [this, asked](const JudgedLink& judged) {
            asked->judged = judged;
            if (asked->isAwaited && asked == answer_) parts_.pointer.refreshPointer();
        });
        asked->isAwaited = !asked->judged;
    }
    return answer_->judged ? &*answer_->judged : nullptr;
}

bool ViewLinks::isKnownToOpen(std::string_view link, bool isExplicit) {
    const JudgedLink* answer = judged(link, isExplicit);
    return answer && answer->isAllowed();
}

void ViewLinks::forgetAnswers() {
    answer_.reset();
    parts_.pointer.refreshPointer();
}

bool ViewLinks::isLink(const FoundLink& link) {
    return parts_.view.isLink(link.link);
}
bool ViewLinks::showsHand(const FoundLink& link) {
    return parts_.view.pointerShowsHand(link.link, link.isExplicit);
}

// ---- Showing

void ViewLinks::setKeyHeld(bool isHeld) {
    if (std::exchange(parts_.frames.look.commandActive, isHeld) == isHeld) return;
    if (pointed.mode != LinkHighlightMode::alwaysWithModifier) return;
    parts_.locked([](Terminal& terminal) { terminal.updateFullScreen(); });
    parts_.frames.request();
}

void ViewLinks::setMode(LinkHighlightMode mode) {
    pointed.mode = parts_.frames.look.linkHighlightMode = mode;
    parts_.locked([](Terminal& terminal) { terminal.updateFullScreen(); });
    parts_.frames.request();
    parts_.pointer.refreshPointer();
}

void ViewLinks::highlight(const std::vector<LinkMatch::RowRange>* rows) {
    auto& shown = parts_.frames.look.linkHighlightRange;
    if (rows ? shown == *rows : !shown) return;
    const auto old = std::exchange(shown, rows ? std::optional(*rows) : std::nullopt);
    parts_.locked([&](Terminal& terminal) {
        const auto markDirty = [&](const std::vector<LinkMatch::RowRange>& ranges) {
            for (const LinkMatch::RowRange& range : ranges) {
                const std::int64_t row = range.row - terminal.buffer().yDisp();
                if (row >= 0 && row < terminal.rows()) terminal.markRowDirty(row);
            }
        };
        if (old) markDirty(*old);
        if (shown) markDirty(*shown);
    });
    parts_.frames.request();
}

void ViewLinks::preview(const FoundLink* link) {
    const JudgedLink* answer = link ? judged(link->link, link->isExplicit) : nullptr;
    std::optional<Label> label;
    if (answer) label = {answer->displayText, answer->isAllowed(), parts_.view.width()};
    if (label == label_) return;
    label_ = label;
    std::optional<TerminalPicture::LayerContent> layer;
    if (label) {
        const double scale = parts_.size.geometry().scale;
        const LinkLabel painted{.address = label->text,
                                .mark = label->isAllowed ? "" : engineText(" (blocked)").toStdString(),
                                .room = static_cast<double>(label->room),
                                .scale = scale,
                                .font = urlPreviewFont(),
                                .text = parts_.view.nativeBackgroundColor(),
                                .ground = parts_.view.nativeForegroundColor()};
        const auto picture = painted.paint();
        layer = {.place = {.width = picture->width() / scale, .height = picture->height() / scale},
                 .fill = picture};
    }
    parts_.frames.picture.show(parts_.frames.picture.picture.setLayer(Layer::linkPreview, std::move(layer)));
}

// ---- Opening

void ViewLinks::open(const FoundLink& link) {
    if (!parts_.owner) return;
    parts_.owner->requestOpenLink(parts_.view, {.link = link.link,
                                                .params = link.params,
                                                .isExplicit = link.isExplicit,
                                                .policy = policy(link.isExplicit)});
}

TerminalLinkPolicy ViewLinks::policy(bool isExplicit) const {
    const auto links = [weak = std::weak_ptr<const ViewToken>(parts_.token)]() -> ViewLinks* {
        const auto token = weak.lock();
        return token && token->view ? &token->view->parts().links : nullptr;
    };
    return {.check =
                [=](const std::string& link, const TerminalLinkPolicy::Open& open) {
                    if (ViewLinks* alive = links()) alive->check(link, isExplicit, open);
                },
            .open =
                [=](const std::string& url) {
                    if (const ViewLinks* alive = links())
                        openOrExplain(url, alive->parts_.view.window(), presentLinkAlert,
                                      alive->parts_.desktop.open);
                },
            .isAllowed =
                [=](const std::string& link) {
                    const ViewLinks* alive = links();
                    return alive && (!isExplicit || alive->context().allowsExplicit) &&
                           alive->unjudged(link, isExplicit).judge().isAllowed();
                }};
}

void ViewLinks::check(const std::string& link, bool isExplicit, const TerminalLinkPolicy::Open& open) {
    // The user may take a while, in which the view goes or its links are turned off.
    const auto openIfStillAllowed = [weak = std::weak_ptr<const ViewToken>(parts_.token), isExplicit,
                                     open](const std::string& url) {
        const auto token = weak.lock();
        if (!token || !token->view) return;
        if (!isExplicit || token->view->parts().links.context().allowsExplicit) open(url);
    };
    if (isExplicit && !context().allowsExplicit) return;
    judge_.judge(unjudged(link, isExplicit), [this, openIfStillAllowed](const JudgedLink& judged) {
        openJudgedLink(judged, parts_.view.window(), presentLinkAlert, openIfStillAllowed);
    });
}

void ViewLinks::deliverApproved(const std::string& url, const TerminalLinkRequest& request) {
    const auto outer = std::exchange(approved_, Approved{url, request.usedPolicy().open});
    parts_.owner->requestOpenLink(parts_.view, url, request.params);
    approved_ = outer;
}

void ViewLinks::openRequested(const std::string& url) {
    if (approved_ && approved_->url == url) return approved_->open(url);
    TerminalView::openDefaultLink(url);
}

// ---- What an owner does unless it says otherwise

void TerminalViewDelegate::requestOpenLink(TerminalView& source, const TerminalLinkRequest& request) {
    if (source.terminalDelegate() != this) return request.openDefault(); // who knows how long it lives
    const auto deliver = [weak = std::weak_ptr<const ViewToken>(source.parts().token), owner = this,
                          request](const std::string& url) {
        const auto token = weak.lock();
        if (token && token->view && token->view->terminalDelegate() == owner)
            token->view->parts().links.deliverApproved(url, request);
    };
    request.usedPolicy().check(request.link, deliver);
}

void TerminalViewDelegate::requestOpenLink(TerminalView& source, const std::string& link,
                                           const std::map<std::string, std::string>&) {
    source.parts().links.openRequested(link);
}

// ---- For hosts

LinkHighlightMode TerminalView::linkHighlightMode() const {
    return parts_->links.pointed.mode;
}
void TerminalView::setLinkHighlightMode(LinkHighlightMode mode) {
    parts_->links.setMode(mode);
}
LinkReporting TerminalView::linkReporting() const {
    return parts_->links.pointed.reporting;
}
void TerminalView::setLinkReporting(LinkReporting reporting) {
    parts_->links.pointed.reporting = reporting;
}
const std::optional<std::string>& TerminalView::lastReportedLink() const {
    return parts_->links.pointed.lastReported();
}

bool TerminalView::resolvesLinksAgainstShellDirectory() const {
    return parts_->links.resolvesAgainstShellDirectory;
}
void TerminalView::setResolvesLinksAgainstShellDirectory(bool on) {
    if (std::exchange(parts_->links.resolvesAgainstShellDirectory, on) != on) invalidateLocalLinkResolution();
}
void TerminalView::invalidateLocalLinkResolution() {
    parts_->links.forgetAnswers();
}

bool TerminalView::isLink(std::string_view) const {
    return true;
}
bool TerminalView::pointerShowsHand(std::string_view link, bool isExplicit) const {
    return parts_->links.isKnownToOpen(link, isExplicit);
}
TerminalLocalLinkResolution TerminalView::resolveLocalLink(const std::string&, const std::string&) const {
    return {};
}
void TerminalView::openDefaultLink(const std::string& link) {
    TerminalLinkRequest{.link = link}.openDefault();
}

} // namespace cobaltine
