#include "app/sessions/SSHTerminalView.h"

#include "engine/selection/LocalLinks.h"
#include "engine/terminal/Terminal.h"
#include "platform/Url.h"

namespace tidewell {

using cobaltine::Bytes;

namespace {

std::string_view text(Bytes data) {
    return {reinterpret_cast<const char*>(data.data()), data.size()};
}

Bytes bytes(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

} // namespace

void SSHTerminalView::setClosed(bool closed) {
    closed_ = closed;
    if (closed) {
        typedAhead_.reset();
        reconnectKey_.closed(platform::Clock::now());
    } else {
        typedAhead_.emplace();
    }
}

void SSHTerminalView::startSsh(const cobaltine::LocalProcess::Program& program) {
    startProcess(program);
    const auto typed = std::exchange(typedAhead_, std::nullopt);
    if (typed && !typed->empty()) sendOn(bytes(*typed));
}

SessionScreen SSHTerminalView::screen(const SessionScreen::PromptTest& beginsWithPrompt,
                                      std::int64_t longest) const {
    return terminal()->terminalLock.withLock(
        [&] { return SessionScreen::of(*terminal(), beginsWithPrompt, longest); });
}

bool SSHTerminalView::showsPickList(CursorPlace cursor) const {
    return terminal()->terminalLock.withLock([&] { return tidewell::showsPickList(*terminal(), cursor); });
}

bool SSHTerminalView::isCursorBelowText() const {
    return terminal()->terminalLock.withLock([&] {
        cobaltine::Buffer& buffer = terminal()->buffer();
        for (std::int64_t row = buffer.y() + 1; row < buffer.rows(); ++row) {
            const std::int64_t length = buffer.lines()[buffer.yBase() + row].trimmedLength(buffer.cols());
            const bool isStatus = row == buffer.rows() - 1 && length == buffer.cols();
            if (length > 0 && !isStatus) return false;
        }
        return true;
    });
}

QRect SSHTerminalView::linePlace() const {
    const auto caret = liveCaretRect();
    if (!caret) return {};
    const SessionScreen line = screen();
    const double cell = caret->height, top = height() - caret->maxY();
    const bool endsAtCursor = line.rowsAbove + line.rowsBelow == 0 && line.behindCursor().empty();
    const double right = endsAtCursor ? caret->maxX() : width();
    return QRectF(0, top - static_cast<double>(line.rowsAbove) * cell, right,
                  static_cast<double>(line.rowsAbove + 1 + line.rowsBelow) * cell)
        .toAlignedRect();
}

SshTerminalUse SSHTerminalView::sshTerminalUse() const {
    const auto terminal = process().duplicatePrimaryDescriptor();
    return terminal ? SshTerminalUse::of(process().shellPid(), terminal->get()) : SshTerminalUse{};
}

void SSHTerminalView::feedBelow(std::string_view text) {
    const std::int64_t row = terminal()->terminalLock.withLock([&] {
        cobaltine::Buffer& buffer = terminal()->buffer();
        std::int64_t last = buffer.rows() - 1;
        while (last > buffer.y() && buffer.lines()[buffer.yBase() + last].trimmedLength(buffer.cols()) == 0)
            --last;
        return last;
    });
    feed("\x1b[" + std::to_string(row + 1) + "H" + std::string(text));
}

bool SSHTerminalView::knowsPastes() const {
    return terminal()->terminalLock.withLock([&] { return terminal()->modes.bracketedPaste; });
}

void SSHTerminalView::answerSsh(std::string_view answer) const {
    process().send(bytes(answer));
}

bool SSHTerminalView::isLink(std::string_view link) const {
    return cobaltine::isNonFileLink(link) && platform::Url::parse(link).scheme != "file";
}

void SSHTerminalView::send(cobaltine::TerminalView&, Bytes data) {
    const cobaltine::KeyInDelivery* key = keyInDelivery();
    std::optional<std::string> plain(text(data));
    if (key && key->event) plain = plainBytes(*key->event);
    if (!plain) { // a key was let go, which only a program may want to know
        if (!closed_) sendOn(data);
        return;
    }

    if (onInput) onInput();
    const TypedInput input{.bytes = *plain, .isRepeat = key && key->isRepeat};
    if (closed_) {
        if (reconnectKey_.connects(input.bytes, input.isRepeat, platform::Clock::now()) && onClosedEnter)
            onClosedEnter();
        return;
    }
    const auto replacement = keyFilter ? keyFilter(input) : std::nullopt;
    if (!replacement) return sendOn(data);
    if (!replacement->empty()) sendOn(bytes(*replacement));
}

std::optional<std::vector<std::uint8_t>>
SSHTerminalView::clipboardRead(cobaltine::TerminalView& source, cobaltine::KittyClipboardLocation location) {
    if (!isVisible() || !isActiveWindow()) return std::vector<std::uint8_t>();
    return LocalProcessTerminalView::clipboardRead(source, location);
}

void SSHTerminalView::sendOn(Bytes data) {
    if (typedAhead_)
        typedAhead_->append(text(data));
    else
        LocalProcessTerminalView::send(*this, data);
}

} // namespace tidewell
