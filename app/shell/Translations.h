#pragma once

namespace tidewell {

/// Lets Qt and the engine speak Russian, like the rest of the program. Made for the application's whole life.
void installTranslations();

} // namespace tidewell
