#include "engine/process/LocalProcessDelegate.h"

namespace cobaltine {

void LocalProcessDelegate::processFailedToStart(LocalProcess&, const LocalProcessError& error) {
    const std::string text = "\r\nProcess launch failed: " + description(error) + "\r\n";
    dataReceived({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
}

} // namespace cobaltine
