#include "engine/interaction/LinkAlert.h"

#include "engine/interaction/EngineText.h"
#include "platform/Url.h"
#include "platform/qt/SchemeHandler.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QFontDatabase>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QStyle>
#include <QTimer>
#include <QVBoxLayout>

namespace cobaltine {

namespace {

using Link = UntrustedTerminalLink;

QLabel* plainLabel(const QString& text) {
    auto* label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    return label;
}

QWidget* makeLinkTextAccessory(const QString& text) {
    auto* box = new QPlainTextEdit(text);
    box->setReadOnly(true);
    box->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    box->setWordWrapMode(QTextOption::WrapAnywhere);
    box->setFixedSize(480, 96);
    box->setTabChangesFocus(true);
    return box;
}

QDialogButtonBox* makeButtons(const LinkAlert& alert, QDialog& dialog) {
    auto* buttons = new QDialogButtonBox;
    if (alert.isQuestion) {
        auto* open = buttons->addButton(engineText("Open Link"), QDialogButtonBox::AcceptRole);
        open->setAutoDefault(false);
    }
    const char* stay = alert.isQuestion ? "Cancel" : "OK";
    auto* leave = buttons->addButton(engineText(stay), QDialogButtonBox::RejectRole);
    leave->setDefault(true); // the Return key opens nothing
    leave->setFocus();
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    return buttons;
}

void presentLinkConfirmation(const std::string& program, const JudgedLink& link, QWidget* window,
                             const LinkPresenter& present, std::function<void()> opens) {
    const QString name =
        program.empty() ? engineText("the default application") : QString::fromStdString(program);
    present(
        {.message = engineText("Open link from terminal output?"),
         .explanation =
             engineText("This link will open in %1. Open it only if you trust the destination.").arg(name),
         .link = QString::fromStdString(link.displayText),
         .isQuestion = true},
        window, std::move(opens));
}

void presentLinkDenial(Link::DenialReason reason, const JudgedLink& link, QWidget* window,
                       const LinkPresenter& present) {
    present({.message = engineText("Link blocked"),
             .explanation = engineText(std::string(message(reason)).c_str()),
             .link = QString::fromStdString(link.displayText)},
            window, [] {});
}

/// For questions that come in a later turn of the event loop.
struct LaterWindow {
    explicit LaterWindow(QWidget* window) : hadWindow(window != nullptr), held(window) {}

    bool isGone() const { return hadWindow && !held; }

    bool hadWindow;
    QPointer<QWidget> held;
};

} // namespace

void presentLinkAlert(const LinkAlert& alert, QWidget* window, std::function<void()> opens) {
    auto* dialog = new QDialog(window);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle(alert.message);
    QLabel* message = plainLabel(alert.message);
    QFont strong = message->font();
    strong.setBold(true);
    message->setFont(strong);

    auto* column = new QVBoxLayout(dialog);
    column->setSpacing(12);
    column->addWidget(message);
    column->addWidget(plainLabel(alert.explanation));
    column->addWidget(makeLinkTextAccessory(alert.link));
    column->addWidget(makeButtons(alert, *dialog));
    column->setSizeConstraint(QLayout::SetFixedSize);
    if (alert.isQuestion) QObject::connect(dialog, &QDialog::accepted, dialog, std::move(opens));
    dialog->setWindowModality(window ? Qt::WindowModal : Qt::ApplicationModal);
    dialog->show();
}

void openJudgedLink(const JudgedLink& link, QWidget* window, const LinkPresenter& present,
                    const TerminalLinkPolicy::Open& open) {
    if (const auto* allowed = std::get_if<Link::Allow>(&link.decision)) return open(allowed->url);
    const LaterWindow later(window);
    if (const auto* denied = std::get_if<Link::Deny>(&link.decision)) {
        QTimer::singleShot(0, [=, reason = denied->reason] {
            if (!later.isGone()) presentLinkDenial(reason, link, later.held, present);
        });
        return;
    }
    const std::string url = std::get<Link::Confirm>(link.decision).url;
    platform::findSchemeHandler(platform::Url::parse(url).scheme,
                                [=](const platform::SchemeHandler& program) {
                                    if (!later.isGone())
                                        presentLinkConfirmation(program.value_or(""), link, later.held,
                                                                present, [open, url] { open(url); });
                                });
}

/// The desktop's helper fails in silence, so its programs are looked up, too. Files have other rules.
void openOrExplain(const std::string& url, QWidget* window, const LinkPresenter& present,
                   const std::function<bool(const std::string& url)>& open) {
    const auto explain = [present, url, later = LaterWindow(window)] {
        if (later.isGone()) return;
        present({.message = engineText("No program opens this link"),
                 .explanation = engineText("This computer has none for such addresses."),
                 .link = QString::fromStdString(url)},
                later.held, [] {});
    };
    const std::string scheme = platform::Url::parse(url).scheme;
    if (!open(url)) return explain();
    if (scheme == "file") return;
    platform::findSchemeHandler(scheme, [explain](const platform::SchemeHandler& program) {
        if (program && program->empty()) explain();
    });
}

} // namespace cobaltine
