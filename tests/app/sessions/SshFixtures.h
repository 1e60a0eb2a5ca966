#pragma once

#include "app/sessions/KeyTools.h"
#include "platform/HelperProgram.h"

#include <string>
#include <vector>

namespace tidewell {

platform::HelperProgram::Result runTool(std::string path, std::vector<std::string> arguments,
                                        std::vector<std::string> environment = {});

/// A new key that needs the passphrase.
KeyTools::KeyPair protectedKey(const std::string& passphrase);

std::string withCrLf(const std::string& text);

} // namespace tidewell
