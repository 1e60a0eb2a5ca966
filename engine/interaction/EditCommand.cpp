#include "engine/interaction/EditCommand.h"

#include "platform/qt/KeyReader.h"

#include <QKeySequence>

namespace cobaltine {

std::optional<EditCommand> editCommand(const QKeyEvent& press) {
    const QKeySequence keys(platform::chordByPlace(press).value_or(press.keyCombination()));
    for (const EditCommandEntry& entry : editCommands) {
        const auto shortcut =
            QLatin1StringView(entry.shortcut.data(), static_cast<qsizetype>(entry.shortcut.size()));
        if (!entry.shortcut.empty() && keys == QKeySequence(QString(shortcut))) return entry.command;
    }
    return std::nullopt;
}

} // namespace cobaltine
