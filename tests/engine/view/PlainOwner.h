#pragma once

#include "engine/view/TerminalViewDelegate.h"

#include <string>

namespace cobaltine {

/// An owner who only keeps what the view sends.
struct PlainOwner : TerminalViewDelegate {
    std::string sent;

    void sizeChanged(TerminalView&, std::int64_t, std::int64_t) override {}
    void setTerminalTitle(TerminalView&, std::string_view) override {}
    void hostCurrentDirectoryUpdate(TerminalView&, const std::optional<std::string>&) override {}
    void send(TerminalView&, Bytes data) override { sent.append(data.begin(), data.end()); }
    void scrolled(TerminalView&, double) override {}
    void rangeChanged(TerminalView&, std::int64_t, std::int64_t) override {}
};

} // namespace cobaltine
