#include "platform/TextEncoder.h"

#include "platform/Text.h"

#include <cstdint>
#include <unicode/ucnv.h>

namespace platform {

std::optional<TextEncoder> TextEncoder::open(std::string_view encoding) {
    UErrorCode status = U_ZERO_ERROR;
    TextEncoder encoder(ucnv_open(std::string(encoding).c_str(), &status));
    ucnv_setFromUCallBack(encoder.converter_.get(), UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr,
                          &status);
    if (U_FAILURE(status)) return std::nullopt;
    return encoder;
}

std::optional<std::string> TextEncoder::encode(std::string_view utf8) {
    const std::u16string text = utf16FromUtf8(utf8);
    const auto length = static_cast<std::int32_t>(text.size());
    std::string result(static_cast<std::size_t>(
                           UCNV_GET_MAX_BYTES_FOR_STRING(length, ucnv_getMaxCharSize(converter_.get()))),
                       '\0');
    UErrorCode status = U_ZERO_ERROR;
    const std::int32_t size =
        ucnv_fromUChars(converter_.get(), result.data(), static_cast<std::int32_t>(result.size()),
                        text.data(), length, &status);
    if (U_FAILURE(status)) return std::nullopt;
    result.resize(static_cast<std::size_t>(size));
    return result;
}

void TextEncoder::Close::operator()(UConverter* converter) const {
    ucnv_close(converter);
}

} // namespace platform
