#pragma once

#include "engine/model/Position.h"
#include "engine/reports/SemanticMark.h"
#include "platform/OptionSet.h"

#include <cstdint>

namespace cobaltine {

/// How far the user's command line has come.
enum class SemanticInputState : std::uint8_t { idle, prompt, armed, submitted };

/// How the cursor travels to a clicked place when only cursor keys can take it there.
enum class SemanticPromptCursorClickMode : std::uint8_t {
    line,
    multiple,
    conservativeVertical,
    smartVertical
};

/// What the shell wants to get for a click into its prompt.
struct SemanticPromptClickMode {
    enum class Kind : std::uint8_t { none, cursorKeys, clickEventsAbsolute, clickEventsRelative };

    Kind kind = Kind::none;
    SemanticPromptCursorClickMode cursorMode = SemanticPromptCursorClickMode::line; ///< for `cursorKeys`

    bool operator==(const SemanticPromptClickMode&) const = default;
};

/// A mark with the place it stands at.
struct SemanticPromptAnchor {
    Position position;
    SemanticPromptKind kind = SemanticPromptKind::initial;

    bool operator==(const SemanticPromptAnchor&) const = default;
};

enum class SemanticPromptClickModifier : std::uint8_t { shift = 1, control = 2, option = 4, command = 8 };
using SemanticPromptClickModifiers = platform::OptionSet<SemanticPromptClickModifier>;

/// Whether clicks into a prompt move the cursor.
struct SemanticPromptClickBehavior {
    enum class Kind : std::uint8_t { requireModifier, disabled, enabled };

    Kind kind = Kind::enabled;
    SemanticPromptClickModifiers modifiers; ///< for `requireModifier`

    bool operator==(const SemanticPromptClickBehavior&) const = default;
};

} // namespace cobaltine
