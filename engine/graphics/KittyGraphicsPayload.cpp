/*
 * Turns what one command carries into an RGBA picture or a short error text. The pieces of base64
 * text are decoded as they arrive; loadKittyGraphics then takes the bytes and lets a Loading
 * choose a route by the transmission letter. The bytes are either the data itself, or a path or
 * shared memory name under which the data lies. The routes refuse sizes that have no place before
 * they unpack anything, inflate under a limit and meet in decoded(), which hands on raw pixels or
 * decodes an image file.
 */
#include "engine/graphics/KittyGraphicsPayload.h"

#include "engine/graphics/LocalImageFiles.h"
#include "platform/LargePages.h"
#include "platform/Text.h"
#include "platform/images/Inflate.h"

#include <algorithm>

namespace cobaltine {

namespace {

using platform::Picture;
using Data = std::vector<std::uint8_t>;
using Loaded = std::expected<Picture, KittyGraphicsError>;
using Size = KittyGraphicsRequest::Size;

// The text is a view and isn't copied, so it must outlive the answer. Literals do; a refusal has
// to come from whoever filled in the request.
std::unexpected<KittyGraphicsError> error(KittyGraphicsError text) {
    return std::unexpected(text);
}

bool isPacked(const KittyGraphicsControl& control) {
    return control.compression.has_value();
}

// Format 0 counts as four bytes, like 32.
std::int64_t bytesPerPixel(const KittyGraphicsControl& control) {
    return control.format == 24 ? 3 : 4;
}

/// One picture on its way from a command's payload to pixels.
class Loading {
  public:
    // Keeps references only, so the request must live as long as this object does.
    explicit Loading(const KittyGraphicsRequest& request)
        : request_(request), control_(request.control), limits_(request.limits) {}

    Loaded load(std::optional<Data> payload) const {
        using Medium = KittyGraphicsConfiguration::LocalMedium;
        const auto& allowed = limits_.localMediaPolicy;
        // A medium that the policy forbids breaks out of the switch and gets the same answer as an
        // unknown letter.
        switch (control_.transmission) {
        case 'd': return fromStream(std::move(payload));
        case 'f':
            if (allowed.contains(Medium::regularFiles)) return fromFile(payload, AfterReading::keep);
            break;
        case 't':
            // The directory is asked for as well because fromFile dereferences it when the file is
            // to be removed.
            if (allowed.contains(Medium::temporaryFiles) && limits_.trustedTemporaryDirectory)
                return fromFile(payload, AfterReading::remove);
            break;
        case 's':
            if (allowed.contains(Medium::sharedMemory)) return fromSharedMemory(payload);
            break;
        default: break;
        }
        return error("EINVAL: unsupported medium");
    }

  private:
    bool isRaw() const { return control_.format == 0 || control_.format == 24 || control_.format == 32; }

    Loaded fromStream(std::optional<Data> data) const {
        if (!data || std::ssize(*data) > limits_.maximumImageBytes) return error("EINVAL: invalid data");
        if (!isRaw() && control_.format != 100) return error("EINVAL: unsupported format");
        if (isRaw()) {
            // The order decides the answer: missing dimensions first, then impossible ones, then a
            // picture that has no place. Past these checks the expected size of a raw picture has
            // a value, which the surplus below relies on.
            if (control_.width < 1 || control_.height < 1) return error("EINVAL: dimensions required");
            if (!kittyGraphicsExpectedRawBytes(control_, limits_))
                return error("EINVAL: dimensions too large");
            if (const auto refusal = refuse({control_.width, control_.height})) return error(*refusal);
        }
        if (isPacked(control_) && control_.compression != 'z') return error("EINVAL: unsupported format");
        // The data was there until now, so if it is missing afterwards, inflating failed.
        if (isPacked(control_)) data = platform::inflated(*data, inflationLimit());
        if (!data) return error("EINVAL: decompression failed");
        if (isRaw()) {
            // A 2 by 2 picture in format 24 takes 12 bytes. With 11 it is refused as too short,
            // with 13 as invalid, unless the action is 'f': then decoded() cuts off the
            // thirteenth.
            const std::int64_t surplus =
                std::ssize(*data) - *kittyGraphicsExpectedRawBytes(control_, limits_);
            if (surplus < 0) return error("ENODATA: insufficient data");
            if (surplus > 0 && control_.action != 'f') return error("EINVAL: invalid data");
        }
        return decoded(std::move(*data), "EINVAL: invalid data");
    }

    Loaded fromFile(const std::optional<Data>& payload, AfterReading after) const {
        if (!payload) return error("EINVAL: bad payload");
        const auto path = resolvedImagePath({payload->begin(), payload->end()});
        if (!path) return error("EINVAL: bad path");
        // Where the file lies is checked before the read, since that read is told to remove it.
        if (after == AfterReading::remove && !isTemporaryImage(*path, *limits_.trustedTemporaryDirectory))
            return error("EINVAL: temporary file not in temp dir");
        return fromMedium(readLocalImageFile(*path, part(), after));
    }

    Loaded fromSharedMemory(const std::optional<Data>& payload) const {
        constexpr std::size_t longestName = 255;
        if (!payload) return error("EINVAL: bad payload");
        const std::string name(payload->begin(), payload->end());
        // The last slash must be the first character, so "/a" passes, while "/a/b" and "a" don't.
        // A zero byte would end the name early for whoever takes it as a C string.
        const bool isName = name.size() >= 2 && name.size() <= longestName && name.rfind('/') == 0 &&
                            !name.contains('\0') && platform::isValidUtf8(name);
        const auto rawBytes = kittyGraphicsExpectedRawBytes(control_, limits_);
        if (!isName || (control_.format != 100 && !rawBytes)) return error("EINVAL: bad payload");
        // The dimensions tell how many bytes lie there only when these aren't packed, so for
        // packed data no size is given.
        return fromMedium(readSharedMemoryImage(name, part(), isPacked(control_) ? std::nullopt : rawBytes));
    }

    Loaded fromMedium(std::optional<Data> data) const {
        // Refused before inflating, to save that work. Impossible dimensions pass here and fail in
        // decoded(). Surplus raw bytes are no error on this route, they are cut off there.
        if (data && isRaw() && kittyGraphicsExpectedRawBytes(control_, limits_))
            if (const auto refusal = refuse({control_.width, control_.height})) return error(*refusal);
        if (data && isPacked(control_))
            data = control_.compression == 'z' ? platform::inflated(*data, inflationLimit()) : std::nullopt;
        if (!data || std::ssize(*data) > limits_.maximumImageBytes) return error("EINVAL: bad payload");
        return decoded(std::move(*data), "EINVAL: bad payload");
    }

    FilePart part() const {
        return {.offset = control_.dataOffset,
                .size = control_.dataSize,
                .maximumBytes = limits_.maximumImageBytes};
    }

    /// A raw picture can't be larger than it says, but frames may bring more than they use.
    std::size_t inflationLimit() const {
        // With limits of 100 and 80 bytes and a raw picture of 48, a frame may inflate to 80 bytes
        // and another picture to 48. An image file has no raw size and keeps the 80.
        std::int64_t limit =
            std::min<std::int64_t>(limits_.maximumImageBytes, limits_.storageLimitBytesPerScreen);
        if (const auto raw = kittyGraphicsExpectedRawBytes(control_, limits_))
            limit = control_.action == 'f' ? std::max(*raw, limit) : std::min(*raw, limit);
        return static_cast<std::size_t>(limit);
    }

    /// Why a picture of this size need not be decoded.
    std::optional<KittyGraphicsError> refuse(Size size) const {
        // A frame is measured against its image alone, not against the storage. Callers have
        // bounded both dimensions before the product is taken.
        if (request_.frameOf) {
            if (size.width > request_.frameOf->width || size.height > request_.frameOf->height)
                return "EINVAL: frame dimensions exceed image";
        } else if (size.width * size.height * 4 > limits_.storageLimitBytesPerScreen) {
            return "ENOMEM: out of memory";
        }
        // Comes last, so that a wrong size is answered first.
        return request_.refusal;
    }

    Loaded decoded(Data data, KittyGraphicsError failure) const {
        if (control_.format == 100) return decodedFile(data, failure);
        const auto size = kittyGraphicsExpectedRawBytes(control_, limits_);
        if (!isRaw() || !size || std::ssize(data) < *size) return error(failure);
        // Drops the surplus, so that withAlpha gets whole pixels and the picture exactly its own
        // bytes.
        data.resize(static_cast<std::size_t>(*size));
        return Picture{.width = control_.width,
                       .height = control_.height,
                       .rgba = bytesPerPixel(control_) == 4 ? std::move(data) : withAlpha(data)};
    }

    Loaded decodedFile(const Data& file, KittyGraphicsError failure) const {
        const auto header = platform::readPictureHeader(file);
        if (!header) return error(failure);
        // A width of 0 passes as a header that doesn't tell the size. Such a file has to be
        // decoded first, which is why refuse() is asked again afterwards.
        if (header->width > 0) {
            if (!isWithin(*header, limits_.maximumImageDimension, limits_.maximumImageBytes))
                return error(failure);
            if (const auto refusal = refuse({header->width, header->height})) return error(*refusal);
        }
        std::optional<Picture> picture = decodeTerminalImage(file, limits_);
        if (!picture) return error(failure);
        if (const auto refusal = refuse({picture->width, picture->height})) return error(*refusal);
        return std::move(*picture);
    }

    static Data withAlpha(const Data& rgb) {
        Data rgba(rgb.size() / 3 * 4);
        const std::uint8_t* from = rgb.data();
        // Both pointers advance by one pixel a turn: six bytes in, eight out.
        for (std::uint8_t* to = rgba.data(); to != rgba.data() + rgba.size(); to += 4, from += 3) {
            to[0] = from[0];
            to[1] = from[1];
            to[2] = from[2];
            to[3] = 255;
        }
        return rgba;
    }

    const KittyGraphicsRequest& request_;
    const KittyGraphicsControl& control_;
    const KittyGraphicsConfiguration& limits_;
};

} // namespace

void KittyGraphicsPayload::reserve(std::int64_t size) {
    constexpr std::int64_t surplus = 16; // of the decoder
    // The size must not be negative, as the cast would turn it into a huge one.
    bytes_.reserve(static_cast<std::size_t>(size + surplus));
    platform::preferLargePages(bytes_.data(), bytes_.capacity());
}

void KittyGraphicsPayload::append(Bytes text) {
    // Once a piece was malformed, later ones are ignored and take() gives nothing.
    if (isMalformed_) return;
    isMalformed_ = !base64_.decode({reinterpret_cast<const char*>(text.data()), text.size()}, bytes_);
}

std::optional<Data> KittyGraphicsPayload::take() && {
    if (isMalformed_ || !base64_.isComplete() || bytes_.empty()) return std::nullopt;
    return std::move(bytes_);
}

// The payload is used up, whether loading succeeds or not.
Loaded loadKittyGraphics(const KittyGraphicsRequest& request, KittyGraphicsPayload payload) {
    return Loading(request).load(std::move(payload).take());
}

std::optional<std::int64_t> kittyGraphicsExpectedRawBytes(const KittyGraphicsControl& control,
                                                          const KittyGraphicsConfiguration& limits) {
    if (control.format != 0 && control.format != 24 && control.format != 32) return std::nullopt;
    const std::int64_t longest = limits.maximumImageDimension;
    if (control.width < 1 || control.height < 1 || control.width > longest || control.height > longest)
        return std::nullopt;
    // Dividing avoids a product that could overflow. With 1000 bytes and format 24 there is room
    // for 333 pixels; at a height of 16 that allows a width of 20 (960 bytes), but not 21 (1008).
    const std::int64_t mostPixels = limits.maximumImageBytes / bytesPerPixel(control);
    if (control.width > mostPixels / control.height) return std::nullopt;
    return control.width * control.height * bytesPerPixel(control);
}

std::optional<Picture> decodeTerminalImage(Bytes file, const KittyGraphicsConfiguration& limits) {
    const auto header = platform::readPictureHeader(file);
    const auto isAllowed = [&](const platform::PictureHeader& picture) {
        return isWithin(picture, limits.maximumImageDimension, limits.maximumImageBytes);
    };
    if (!header || (header->width > 0 && !isAllowed(*header))) return std::nullopt;
    std::optional<Picture> picture = platform::decodePicture(file, *header);
    // Measured again with the real size, because the header may have told none.
    if (!picture || !isAllowed({.width = picture->width, .height = picture->height})) return std::nullopt;
    return picture;
}

bool isWithin(const platform::PictureHeader& header, std::int64_t maximumDimension,
              std::int64_t maximumBytes) {
    // The height is known to be positive before it divides.
    return header.width > 0 && header.height > 0 && header.width <= maximumDimension &&
           header.height <= maximumDimension &&
           header.width <= maximumBytes / header.bytesPerPixel / header.height;
}

} // namespace cobaltine
