#pragma once

#include "engine/interaction/TerminalLinkRequest.h"
#include "engine/selection/JudgedLink.h"

#include <QPointer>
#include <QString>
#include <QWidget>
#include <functional>

namespace cobaltine {

/// What the user is asked or told about a link.
struct LinkAlert {
    QString message;
    QString explanation;
    QString link;
    bool isQuestion = false; ///< whether to open it
};

using LinkPresenter =
    std::function<void(const LinkAlert& alert, QWidget* window, std::function<void()> opens)>;

/// Shows it over the window, or alone without one. The rest of the program goes on.
void presentLinkAlert(const LinkAlert& alert, QWidget* window, std::function<void()> opens);

/// Opens a link at once, after asking, or says why not. Questions come in a later turn of the event loop.
void openJudgedLink(const JudgedLink& link, QWidget* window, const LinkPresenter& present,
                    const TerminalLinkPolicy::Open& open);

/// Opens it with what the desktop has, and says so where there is nothing for it.
void openOrExplain(const std::string& url, QWidget* window, const LinkPresenter& present,
                   const std::function<bool(const std::string& url)>& open);

} // namespace cobaltine
