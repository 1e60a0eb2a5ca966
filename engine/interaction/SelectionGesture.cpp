#include "engine/interaction/SelectionGesture.h"

#include "engine/selection/SelectionService.h"

namespace cobaltine {

void SelectionGesture::begin() {
    revision_ = host_.selection().revision();
}

void SelectionGesture::end() {
    const bool hasSelected = host_.locked([&](Terminal&) {
        const SelectionService& selection = host_.selection();
        const bool hasChanged = selection.revision() != revision_;
        revision_ = selection.revision();
        return hasChanged && selection.isActive() && selection.hasSelectionRange();
    });
    if (hasSelected) host_.selectionFinished();
}

} // namespace cobaltine
