#pragma once

#include "engine/graphics/KittyClipboard.h"
#include "engine/graphics/KittyClipboardBase64Decoder.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace cobaltine {

/// What a program is putting together for a clipboard, in any number of pieces.
class KittyClipboardWriteTransaction {
  public:
    struct Limits {
        std::size_t bytes = 0; ///< of all representations together
        std::size_t representations = 0;
        std::size_t aliases = 0;
    };
    explicit KittyClipboardWriteTransaction(const Limits& limits) : limits_(limits) {}

    enum class Fault : std::uint8_t { none, invalid, tooLarge };

    /// More of one representation. One that was left for another can't go on.
    Fault appendChunk(std::string_view mimeType, std::string_view base64);
    /// Further names, in base64, for a representation that may still come.
    Fault addAliases(std::string_view target, std::string_view base64);

    /// None while a piece is missing. Names that lead nowhere are left out.
    std::optional<KittyClipboardWriteContent> takeContent();

  private:
    struct Representation {
        std::string mimeType;
        KittyClipboardBase64Decoder decoder;
    };

    std::optional<std::size_t> representationFor(std::string_view mimeType, Fault& fault);
    Fault addAlias(std::string_view name, std::string_view target);

    Limits limits_;
    std::vector<Representation> representations_;
    std::map<std::string, std::size_t> indexByMime_; ///< by lower-case names
    std::vector<KittyClipboardAlias> aliases_;
    std::map<std::string, std::size_t> aliasIndexByName_;
    std::size_t decodedBytes_ = 0;
};

} // namespace cobaltine
