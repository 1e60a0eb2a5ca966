#pragma once

#include "engine/model/Bytes.h"
#include "engine/terminal/CsiParameters.h"

#include <string_view>

namespace cobaltine {

/// Takes in one device control string. It is dropped without a word when the string is abandoned.
class DcsHandler {
  public:
    virtual ~DcsHandler() = default;

    virtual void hook(std::string_view collect, const CsiParameters& parameters, char final) = 0;
    virtual void put(Bytes data) = 0;
    virtual void unhook() = 0;
};

} // namespace cobaltine
