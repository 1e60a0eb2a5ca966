#include "engine/interaction/PointerShape.h"

#include "engine/interaction/DrawnCursors.h"

#include <array>

namespace cobaltine {

using platform::KeyModifier;
using Shape = MousePointerShape;

MousePointerShape pointerShape(const PointerSituation& situation) {
    const bool hasOption = situation.modifiers.contains(KeyModifier::option);
    const bool hasShift = situation.modifiers.contains(KeyModifier::shift);
    if (situation.selecting)
        return *situation.selecting == PointerPress::Selecting::block ? Shape::crosshair : Shape::text;
    if (situation.isPrograms && (!hasShift || situation.programClaimsShift))
        return situation.programsShape.value_or(Shape::defaultShape);
    if (hasOption) return Shape::crosshair;
    return hasShift ? Shape::text : situation.programsShape.value_or(Shape::text);
}

namespace {

QCursor makeCursor(Shape shape) {
    switch (shape) {
    case Shape::defaultShape: return Qt::ArrowCursor;
    case Shape::contextMenu: return drawnCursor(DrawnCursor::contextMenu);
    case Shape::help: return Qt::WhatsThisCursor;
    case Shape::pointer: return Qt::PointingHandCursor;
    case Shape::progress: return Qt::BusyCursor;
    case Shape::wait: return Qt::WaitCursor;
    case Shape::cell: return drawnCursor(DrawnCursor::cell);
    case Shape::crosshair: return Qt::CrossCursor;
    case Shape::text: return Qt::IBeamCursor;
    case Shape::verticalText: return drawnCursor(DrawnCursor::verticalText);
    case Shape::alias: return Qt::DragLinkCursor;
    case Shape::copy: return Qt::DragCopyCursor;
    case Shape::move:
    case Shape::allScroll: return Qt::SizeAllCursor;
    case Shape::noDrop:
    case Shape::notAllowed: return Qt::ForbiddenCursor;
    case Shape::grab: return Qt::OpenHandCursor;
    case Shape::grabbing: return Qt::ClosedHandCursor;
    case Shape::colResize: return Qt::SplitHCursor;
    case Shape::rowResize: return Qt::SplitVCursor;
    case Shape::nResize:
    case Shape::sResize:
    case Shape::nsResize: return Qt::SizeVerCursor;
    case Shape::eResize:
    case Shape::wResize:
    case Shape::ewResize: return Qt::SizeHorCursor;
    case Shape::neResize:
    case Shape::swResize:
    case Shape::neswResize: return Qt::SizeBDiagCursor;
    case Shape::nwResize:
    case Shape::seResize:
    case Shape::nwseResize: return Qt::SizeFDiagCursor;
    case Shape::zoomIn: return drawnCursor(DrawnCursor::zoomIn);
    case Shape::zoomOut: return drawnCursor(DrawnCursor::zoomOut);
    case Shape::hidden: return Qt::BlankCursor;
    }
    return Qt::ArrowCursor;
}

} // namespace

const QCursor& cursorOf(MousePointerShape shape) {
    static auto& cursors = *new std::array<std::optional<QCursor>, mousePointerShapeNames.size()>;
    std::optional<QCursor>& cursor = cursors[static_cast<std::size_t>(shape)];
    if (!cursor) cursor = makeCursor(shape);
    return *cursor;
}

} // namespace cobaltine
