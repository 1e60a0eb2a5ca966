#pragma once

#include "engine/frames/SnapshotRenderContext.h"
#include "engine/glyphs/SnapshotTextAttributes.h"
#include "engine/model/Attribute.h"

namespace cobaltine {

/// How text with an attribute is drawn in a view, without selection, matches and glyphs of the host's own.
SnapshotTextAttributes cellAttributes(const Attribute& attribute, bool isLinkHighlighted,
                                      const SnapshotRenderContext& context);

} // namespace cobaltine
