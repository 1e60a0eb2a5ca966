#pragma once

#include "engine/graphics/ImageConfiguration.h"
#include "engine/graphics/KittyGraphicsControl.h"
#include "platform/Base64.h"
#include "platform/images/Picture.h"

#include <expected>
#include <string_view>
#include <vector>

namespace cobaltine {

/// What the pieces of a command carry, decoded as they come in.
class KittyGraphicsPayload {
  public:
    /// Makes room for as many bytes as will come.
    void reserve(std::int64_t size);
    void append(Bytes text);

    std::int64_t size() const { return static_cast<std::int64_t>(bytes_.size()); }
    /// Nothing when it was no base64, or there was none.
    std::optional<std::vector<std::uint8_t>> take() &&;

  private:
    std::vector<std::uint8_t> bytes_;
    platform::Base64Stream base64_;
    bool isMalformed_ = false;
};

/// What is answered when a command fails.
using KittyGraphicsError = std::string_view;

/// Everything that loading a picture needs to know, so that it can do without the terminal.
struct KittyGraphicsRequest {
    KittyGraphicsControl control;
    KittyGraphicsConfiguration limits;
    /// For a frame: the size of its image.
    struct Size {
        std::int64_t width = 0;
        std::int64_t height = 0;
    };
    std::optional<Size> frameOf;
    /// Answered as soon as the header turns out to be sound: there is no place for any picture.
    std::optional<KittyGraphicsError> refusal;
};

/// Fetches the bytes from where the command says they are, unpacks and decodes them. Temporary files and
/// shared memory are used up by it, whatever comes out.
std::expected<platform::Picture, KittyGraphicsError> loadKittyGraphics(const KittyGraphicsRequest& request,
                                                                       KittyGraphicsPayload payload);

/// How many bytes the pixels of a raw format take; none for other formats and for impossible sizes.
std::optional<std::int64_t> kittyGraphicsExpectedRawBytes(const KittyGraphicsControl& control,
                                                          const KittyGraphicsConfiguration& limits);

/// Decodes an image file whose size is within the limits.
std::optional<platform::Picture> decodeTerminalImage(Bytes file, const KittyGraphicsConfiguration& limits);

/// Whether a picture of this size may be decoded at all.
bool isWithin(const platform::PictureHeader& header, std::int64_t maximumDimension,
              std::int64_t maximumBytes);

} // namespace cobaltine
