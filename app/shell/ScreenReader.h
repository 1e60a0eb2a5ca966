#pragma once

#include "platform/qt/WidgetRole.h"

#include <QMetaObject>

namespace tidewell {

using platform::announce;
using platform::setRole;
using platform::Voice;

/// Lets screen readers hear fields and choices as they are, as long as it lives.
///
/// Qt would send on what is typed into password fields, letter by letter. And some tell of the keyboard that
/// don't have it: a field of its cursor while a form is filled or before the keyboard is there, or a page
/// after it has handed the keyboard on. A screen reader then takes them for the place where it is, and
/// doesn't read the one to which it comes. What is chosen it would not hear at all.
class FieldEvents final {
  public:
    FieldEvents();
    ~FieldEvents();
    FieldEvents(const FieldEvents&) = delete;
    FieldEvents& operator=(const FieldEvents&) = delete;

  private:
    const QMetaObject::Connection follower_;
};

} // namespace tidewell
