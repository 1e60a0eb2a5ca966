#include "platform/Url.h"

#include <QUrl>

namespace platform {

Url Url::parse(std::string_view text) {
    const QUrl url(QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())));
    // Not toLocalFile, which puts the host into the path.
    return {.isValid = url.isValid(),
            .scheme = url.scheme().toStdString(),
            .host = url.host().toStdString(),
            .path = url.path(QUrl::FullyDecoded).toStdString(),
            .hasQuery = url.hasQuery(),
            .hasFragment = url.hasFragment(),
            .text = url.toString(QUrl::FullyEncoded).toStdString()};
}

std::string fileUrl(const std::filesystem::path& file) {
    return QUrl::fromLocalFile(QString::fromStdString(file)).toString(QUrl::FullyEncoded).toStdString();
}

} // namespace platform
