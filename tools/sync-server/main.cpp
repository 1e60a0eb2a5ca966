/*
 * Turns the command line into the misbehaviour of one account store, puts an HTTP server before it
 * and prints the address once it listens. Whoever starts the program can read that line to learn
 * the port, then send requests while the event loop runs.
 */
#include "tools/sync-server/Accounts.h"

#include <QCommandLineParser>
#include <QCoreApplication>
#include <cstdio>

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    QCommandLineParser arguments;
    arguments.setApplicationDescription("A sync server on this machine that keeps its accounts in memory.");
    arguments.addHelpOption();
    arguments.addOptions({
        {"port", "Listen there; 0 picks a free port.", "N", "0"},
        {"conflicts", "Refuse the next N uploads as outdated.", "N", "0"},
        {"blob", "Send the vault \"missing\" or \"damaged\".", "how"},
        {"iterations", "Claim that keys are derived with N rounds.", "N", "0"},
        {"fail", "Answer request N with an error page.", "N", "0"},
        {"lose", "Do what request N asks for, but answer with an error page.", "N", "0"},
        {"delay", "Answer after so many milliseconds.", "MS", "0"},
    });
    arguments.process(application);

    // Text that isn't a number becomes 0, which leaves that mischief off.
    Accounts accounts({.conflicts = arguments.value("conflicts").toInt(),
                       .blob = arguments.value("blob"),
                       .iterations = arguments.value("iterations").toInt(),
                       .fail = arguments.value("fail").toInt(),
                       .lose = arguments.value("lose").toInt()});
    // The handler refers to `accounts`, which must therefore be declared before the server and
    // outlive it.
    HttpServer server([&](const HttpServer::Request& request) { return accounts.answer(request); },
                      arguments.value("delay").toInt());
    if (!server.listen(arguments.value("port").toUShort())) {
        std::fputs("test-sync-server: can't listen there\n", stderr);
        return 1;
    }
    std::printf("http://127.0.0.1:%d/\n", server.port());
    // Output to a pipe is buffered, and the program now stays in its loop; without the flush a
    // waiting reader wouldn't see the address.
    std::fflush(stdout);
    return QCoreApplication::exec();
}
