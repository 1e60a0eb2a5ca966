#pragma once

#include "engine/model/Bytes.h"

#include <cstdint>
#include <optional>

namespace cobaltine {

/// The keys of one graphics command. What most of them mean depends on the action.
struct KittyGraphicsControl {
    char action = 't';                              ///< a
    int suppressResponses = 0;                      ///< q: 1 keeps successes quiet, 2 faults as well
    std::int64_t format = 32;                       ///< f
    char transmission = 'd';                        ///< t
    std::int64_t width = 0;                         ///< s
    std::int64_t height = 0;                        ///< v
    std::int64_t cropX = 0;                         ///< x
    std::int64_t cropY = 0;                         ///< y
    std::int64_t cropWidth = 0;                     ///< w
    std::int64_t cropHeight = 0;                    ///< h
    std::int64_t dataSize = 0;                      ///< S
    std::int64_t dataOffset = 0;                    ///< O
    std::optional<std::uint32_t> imageId;           ///< i; never 0, like the other names
    std::optional<std::uint32_t> imageNumber;       ///< I
    std::optional<std::uint32_t> placementId;       ///< p
    std::optional<std::uint32_t> parentImageId;     ///< P
    std::optional<std::uint32_t> parentPlacementId; ///< Q
    std::int64_t offsetH = 0;                       ///< H
    std::int64_t offsetV = 0;                       ///< V
    std::int64_t pixelOffsetX = 0;                  ///< X
    std::int64_t pixelOffsetY = 0;                  ///< Y
    std::int64_t unicodePlaceholder = 0;            ///< U
    std::int64_t zIndex = 0;                        ///< z
    bool more = false;                              ///< m
    std::optional<char> compression;                ///< o
    std::int64_t columns = 0;                       ///< c
    std::int64_t rows = 0;                          ///< r
    std::int64_t cursorPolicy = 0;                  ///< C
    std::optional<char> deleteMode;                 ///< d
    std::int64_t usage = 0;                         ///< N
    bool invalidControl = false;                    ///< something in it was malformed
};

struct ParsedKittyGraphicsCommand {
    KittyGraphicsControl control;
    Bytes payload;
};
/// The command is what follows the "G".
ParsedKittyGraphicsCommand parseKittyGraphicsCommand(Bytes command);

} // namespace cobaltine
