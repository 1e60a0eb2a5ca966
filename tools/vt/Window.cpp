/*
 * Runs a program in a terminal view that is a window of its own and, on request, prints what
 * happens as lines of JSON. run() reads the options, builds the Window, makes an Owner its
 * delegate and enters Qt's event loop. Input passes through Window::send on its way to the
 * program; reports of the view come back through Owner, which prints them and hands the program's
 * end to programEnded(). The Owner has to be in place before open() starts the program, or early
 * reports would go unheard.
 */
#include "tools/vt/Window.h"

#include "engine/model/Profiling.h"
#include "engine/view/LocalProcessTerminalView.h"
#include "engine/view/TerminalDebugView.h"
#include "engine/view/TerminalViewDiagnostics.h"
#include "tools/vt/ClipboardUser.h"
#include "tools/vt/Listening.h"
#include "tools/vt/Options.h"
#include "tools/vt/Program.h"
#include "tools/vt/WindowSettings.h"

#include <QApplication>
#include <QCloseEvent>
#include <QJsonDocument>
#include <QScreen>
#include <QTimer>
#include <charconv>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <cstdlib>

namespace vt {

namespace {

using namespace cobaltine;

// What the command line asks for. The properties are views of the arguments, which therefore have
// to outlive the construction of the Window that reads them.
struct WindowOptions {
    ScreenOptions screen;
    std::string font;
    double points = 13;
    bool printsEvents = false;
    bool stays = false;
    bool printsCounters = false;
    bool showsRing = false;
    std::optional<KittyClipboardPermissionResult> clipboard; ///< the answer to programs that ask for it
    bool usesGpu = false;
    std::vector<std::string_view> properties;
    LocalProcess::Program program;
};

/// A terminal view that fills a window.
class Window final : public LocalProcessTerminalView {
  public:
    explicit Window(const WindowOptions& options)
        : LocalProcessTerminalView(viewOptions(options)), options_(options) {
        // Applied in the order of the command line, so the last of several values for one property
        // wins.
        for (const std::string_view assignment : options.properties) setViewProperty(*this, assignment);
        if (options.usesGpu)
            if (const auto used = setUseGpu(true); !used) throw CommandFailure(used.error().description());
        // Has to follow the properties, one of which may have lowered the opacity, and to precede
        // show(), since Qt wants this attribute before the native window exists.
        if (backgroundOpacity() < 1) setAttribute(Qt::WA_TranslucentBackground);
        const GridSize grid = options.screen.size;
        const QSizeF size = sizeFor(grid.cols, grid.rows);
        // Rounded up, because a fraction of a pixel cut off could cost the last column or row: a
        // width of 640.2 becomes 641.
        resize(static_cast<int>(std::ceil(size.width())), static_cast<int>(std::ceil(size.height())));
    }

    void open() {
        show();
        activateWindow(); // nobody else does it where there is no window manager
        setFocus();
        startProcess(options_.program);
    }

    // An end without an exit code counts as status 1. With --stay and the window still visible,
    // the event loop goes on and send() waits for Return; once the window is closed, the end of
    // the program ends the loop even then.
    void programEnded(std::optional<int> exitCode) {
        exitStatus_ = exitCode.value_or(1);
        hasEnded_ = true;
        if (!options_.stays || !isVisible()) QCoreApplication::exit(exitStatus_);
    }

    const std::optional<KittyClipboardPermissionResult>& clipboard() const { return options_.clipboard; }

    void print(const QJsonObject& event) const {
        if (!options_.printsEvents) return;
        std::puts(QJsonDocument(event).toJson(QJsonDocument::Compact).constData());
        // Output into a pipe is buffered in blocks, so without the flush a reader would get events
        // late.
        std::fflush(stdout);
    }

  private:
    // Static, because it computes the argument of the base class before any part of this object
    // exists.
    static Options viewOptions(const WindowOptions& options) {
        const auto font = options.font.empty() ? platform::Font::monospaced(options.points)
                                               : platform::Font::named(options.font, options.points);
        if (!font) throw BadArguments("no font '" + options.font + "'");
        TerminalOptions terminal = options.screen.terminal(defaultOptions());
        // Without --clipboard the policy of the default options stays in force.
        if (options.clipboard) terminal.kittyClipboardPolicy = anyClipboardUse;
        return {.font = *font, .terminal = std::move(terminal)};
    }

    // Input is printed even when no program is left to get it. After the end it is dropped, except
    // for a lone carriage return, which starts the same program again.
    void send(TerminalView& source, Bytes data) override {
        const std::string text(data.begin(), data.end());
        print({{"event", "input"}, {"text", byteText(text)}});
        if (!hasEnded_) return LocalProcessTerminalView::send(source, data);
        if (text != "\r") return;
        // Cleared before the start, so that an end reported while startProcess() still runs would
        // not be overwritten.
        hasEnded_ = false;
        startProcess(options_.program);
    }

    void keyPressEvent(QKeyEvent* event) override {
        // A key that means an edit command is used up here and doesn't reach the program.
        if (const auto command = editCommand(*event)) return perform(*command);
        LocalProcessTerminalView::keyPressEvent(event);
    }

    /// The program is hung up, and its end ends all.
    void closeEvent(QCloseEvent*) override {
        // If the program has already ended, nobody would report an end any more, so the loop is
        // left at once with the status kept from then.
        if (hasEnded_) return QCoreApplication::exit(exitStatus_);
        // The check is vital: kill() takes 0 for the own process group and -1 for every process it
        // may signal. Normally the hangup ends the program, processTerminated() reports it, and
        // programEnded() leaves the loop because the window is hidden by then.
        if (const pid_t program = process().shellPid(); program > 0) kill(program, SIGHUP);
        // A program that ignores the hangup would keep the loop running without a window, so after
        // two seconds it ends with status 1.
        QTimer::singleShot(2000, [] { QCoreApplication::exit(1); });
    }

    const WindowOptions options_;
    bool hasEnded_ = false;
    int exitStatus_ = 1;
};

/// Prints what it hears.
class Owner final : public LocalProcessTerminalViewDelegate {
  public:
    // Registers itself for as long as it lives. It has to go before the window does, since the
    // destructor still calls it; run() ensures this by declaring it after the window.
    explicit Owner(Window& window) : window_(window) { window.setProcessDelegate(this); }
    ~Owner() override { window_.setProcessDelegate(nullptr); }

  private:
    void sizeChanged(LocalProcessTerminalView&, std::int64_t cols, std::int64_t rows) override {
        window_.print({{"event", "size"}, {"cols", qint64(cols)}, {"rows", qint64(rows)}});
    }
    void setTerminalTitle(LocalProcessTerminalView&, std::string_view title) override {
        window_.print({{"event", "title"}, {"title", utf8Text(title)}});
        // Qt would take "[*]" for the mark of a changed document.
        window_.setWindowTitle(utf8Text(title).replace("[*]", "[*][*]"));
    }
    void hostCurrentDirectoryUpdate(LocalProcessTerminalView&,
                                    const std::optional<std::string>& directory) override {
        window_.print({{"event", "directory"}, {"directory", optionalText(directory)}});
    }
    void bellRang(LocalProcessTerminalView& source, BellStyle style) override {
        window_.print({{"event", "bell"}, {"style", utf8Text(names(style).tagName)}});
        LocalProcessTerminalViewDelegate::bellRang(source, style);
    }
    // Without --clipboard there is no answer to give, and the request is denied.
    void clipboardReadRequested(LocalProcessTerminalView&, const std::function<void(bool)>& answer) override {
        window_.print({{"event", "clipboardQuestion"}});
        answer(window_.clipboard() && window_.clipboard()->allowed);
    }
    // The same option decides here and in the request for permission: without --clipboard no
    // capability is offered, and a request gets the default result.
    KittyClipboardCapabilities kittyClipboardCapabilities(LocalProcessTerminalView&) override {
        return window_.clipboard() ? anyClipboard : KittyClipboardCapabilities();
    }
    void kittyClipboardRequestPermission(
        LocalProcessTerminalView&, const KittyClipboardPermissionRequest& request,
        const std::function<void(KittyClipboardPermissionResult)>& answer) override {
        window_.print(clipboardQuestion(request));
        answer(window_.clipboard().value_or(KittyClipboardPermissionResult()));
    }
    void programStatusChanged(LocalProcessTerminalView&,
                              std::span<const TerminalProgramStatus> records) override {
        window_.print(statusEvent(records));
    }
    void progressReported(LocalProcessTerminalView&, const ProgressReport& report) override {
        window_.print(progressEvent(report));
    }
    void notificationPosted(LocalProcessTerminalView&, std::string_view title,
                            std::string_view body) override {
        window_.print({{"event", "notification"}, {"title", utf8Text(title)}, {"body", utf8Text(body)}});
    }
    void processTerminated(LocalProcessTerminalView&, std::optional<int> exitCode) override {
        // Printed before programEnded(), which may end the loop. The exit is null when the program
        // left no code.
        window_.print({{"event", "end"}, {"exit", exitCode ? QJsonValue(*exitCode) : QJsonValue()}});
        window_.programEnded(exitCode);
    }
    void processFailedToStart(LocalProcessTerminalView&, const LocalProcessError& error) override {
        // Goes to stderr, as stdout carries the events. This ends the command even with --stay.
        std::fprintf(stderr, "vt: the program did not start: %s\n", description(error).c_str());
        QCoreApplication::exit(1);
    }

    Window& window_;
};

// Takes "13.5" but neither "13pt" nor 0, and the negated comparison keeps NaN out as well.
double pointSize(std::string_view text) {
    double size = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), size);
    if (error != std::errc() || end != text.end() || !(size > 0 && size <= 200))
        throw BadArguments("'" + std::string(text) + "' is no size of a font");
    return size;
}

/// Beside the terminal, as far as the screen has room for both.
void showRing(TerminalDebugView& ring, const Window& terminal) {
    // Counts on the terminal being at the top left of the screen, where run() has moved it, so the
    // ring begins one terminal width further right.
    const QRect screen = terminal.screen()->availableGeometry();
    const QPoint place(screen.left() + terminal.width(), screen.top());
    const QSize room(screen.right() - place.x(), screen.height() * 9 / 10);
    ring.setWindowTitle("Lines");
    ring.move(place);
    // Twice the terminal, cut to the room, but at least as large as the terminal, even if that
    // goes past the edge. A terminal of 700 by 500 on an area of 1920 by 1000 at the origin leaves
    // room for 1219 by 900: 1400 by 1000 is cut to just that.
    ring.resize((terminal.size() * 2).boundedTo(room).expandedTo(terminal.size()));
    // Keeps the keyboard focus in the terminal when the ring appears.
    ring.setAttribute(Qt::WA_ShowWithoutActivating);
    ring.show();
}

void printCounters(const TerminalView& view) {
    const TerminalViewDiagnostics counted = view.diagnostics();
    QJsonObject line{{"event", "counters"}};
    // Names and members come from the list of fields, so a counter added there is printed without
    // a change here.
    for (const auto& [name, counter] : TerminalViewDiagnostics::fields())
        line[QLatin1StringView(name.data(), qsizetype(name.size()))] = qint64(counted.*counter);
    std::puts(QJsonDocument(line).toJson(QJsonDocument::Compact).constData());
    // These tables are plain text after the line of JSON, and empty ones are left out.
    for (const std::string& table :
         {TerminalProfiling::report(), TerminalProfiling::lockCallerReport(), TerminalProfiling::hopReport()})
        if (!table.empty()) std::printf("\n%s\n", table.c_str());
    std::fflush(stdout);
}

int run(Arguments arguments) {
    WindowOptions options;
    OptionReader reader(arguments);
    while (const auto name = reader.next()) {
        if (*name == "--size") {
            options.screen.size = parseSize(reader.value());
        } else if (*name == "--scrollback") {
            options.screen.scrollback = reader.number(0, 10'000'000);
        } else if (*name == "--font") {
            options.font = reader.value();
        } else if (*name == "--points") {
            options.points = pointSize(reader.value());
        } else if (*name == "--set") {
            options.properties.push_back(reader.value());
        } else if (*name == "--clipboard") {
            options.clipboard = parseClipboardAnswer(reader.value());
        } else if (*name == "--gpu") {
            options.usesGpu = true;
        } else if (*name == "--events") {
            options.printsEvents = true;
        } else if (*name == "--counters") {
            options.printsCounters = true;
        } else if (*name == "--ring") {
            options.showsRing = true;
        } else if (*name == "--stay") {
            options.stays = true;
        } else {
            reader.refuse();
        }
    }
    // A SHELL that is unset or empty gives way to /bin/sh; it matters only if the command line
    // names no program.
    const char* shell = std::getenv("SHELL");
    const std::string_view usersShell = shell && *shell ? shell : "/bin/sh";
    options.program = programOf(reader.rest().empty() ? Arguments(&usersShell, 1) : reader.rest());

    // Qt gets an argument list of its own, so it doesn't interpret the options of this command.
    // QApplication keeps referring to the count and the array, which is why they are declared
    // before it and outlive it.
    int argumentCount = 1;
    char programName[] = "vt";
    char* argumentValues[] = {programName, nullptr};
    QApplication application(argumentCount, argumentValues);
    // Closing the window must not end the loop by itself: closeEvent() first hangs up the program
    // and waits for its end.
    QApplication::setQuitOnLastWindowClosed(false);
    Window shown(options);
    const Owner owner(shown);
    if (options.showsRing) shown.move(shown.screen()->availableGeometry().topLeft());
    shown.open();
    // Declared after the window, so it is destroyed before the terminal that it was made for.
    std::optional<TerminalDebugView> ring;
    if (options.showsRing) showRing(ring.emplace(shown), shown);
    const int status = QApplication::exec();
    // Read after the loop has ended but while the view still exists.
    if (options.printsCounters) printCounters(shown);
    return status;
}

} // namespace

const Command window{
    "window",
    "[--size COLSxROWS] [--scrollback N] [--font NAME] [--points P] [--set NAME=VALUE]... "
    "[--clipboard allow|remember|deny] [--gpu] [--events] [--counters] [--ring] [--stay] [-- PROGRAM ARG...]",
    run};

} // namespace vt
