/*
 * Compares the GPU surfaces at one size and prints the counts as a single line of JSON. The exit
 * status repeats the verdict, 0 for a match and 1 for none, so a script can do without parsing the
 * output.
 */
#include "tools/vt/Surfaces.h"

#include "engine/gpu/GpuSurfaceComparison.h"
#include "tools/vt/Options.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <cstdio>

namespace vt {

namespace {

int run(Arguments arguments) {
    if (arguments.size() > 1) throw BadArguments("one size is enough");
    // Columns and rows stand for width and height here: "800x600" compares surfaces of 800 by 600.
    const GridSize size = arguments.empty() ? GridSize{.cols = 640, .rows = 400} : parseSize(arguments[0]);
    const cobaltine::GpuSurfaceComparison result =
        cobaltine::compareGpuSurfaces({.width = double(size.cols), .height = double(size.rows)});
    // A default QJsonValue is null, so the key is there even without a reason.
    const QJsonValue reason = result.unavailableReason
                                  ? QJsonValue(QString::fromStdString(*result.unavailableReason))
                                  : QJsonValue();
    const QJsonObject object{{"differingPixels", qint64(result.differingPixels)},
                             {"totalPixels", qint64(result.totalPixels)},
                             {"nonUniformPixels", qint64(result.nonUniformPixels)},
                             {"unavailableReason", reason},
                             {"matches", result.matches()}};
    std::puts(QJsonDocument(object).toJson(QJsonDocument::Compact).constData());
    return result.matches() ? 0 : 1;
}

} // namespace

const Command surfaces{"surfaces", "[WIDTHxHEIGHT]", run};

} // namespace vt
