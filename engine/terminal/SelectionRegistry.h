#pragma once

#include "engine/model/BufferOwner.h"

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

namespace cobaltine {

/// A rectangle of cells; every side belongs to it. Rows are counted from the oldest line of the buffer.
struct CellArea {
    std::int64_t top = 0;
    std::int64_t bottom = 0;
    std::int64_t left = 0;
    std::int64_t right = 0;

    bool operator==(const CellArea&) const = default;
};

/// A selection, as far as its terminal knows it.
class RegisteredSelection {
  public:
    virtual bool isActive() const = 0;

    /// The lines of these rows moved up by `delta`, or down when it is negative.
    virtual void adjustForRegionScroll(std::int64_t top, std::int64_t bottom, std::int64_t delta) = 0;

    /// Text moved inside some columns only: a selection that it touches no longer means anything.
    virtual void invalidateForColumnRestrictedScroll(const CellArea& area) = 0;

    /// The buffer's lines have new numbers.
    virtual void rowsMoved(const Buffer& buffer, std::span<const RowMove> moves) = 0;

  protected:
    ~RegisteredSelection() = default;
};

/// The selections that must hear of scrolling. They register themselves, and leave before they go away.
class SelectionRegistry {
  public:
    void add(RegisteredSelection& selection) {
        if (std::ranges::find(selections_, &selection) == selections_.end())
            selections_.push_back(&selection);
    }
    void remove(RegisteredSelection& selection) { std::erase(selections_, &selection); }

    bool hasActive() const {
        return std::ranges::any_of(selections_, [](const auto* selection) { return selection->isActive(); });
    }

    /// Calls the body with each active selection.
    template <typename Body>
    void forEachActive(Body&& body) const {
        for (RegisteredSelection* selection : selections_)
            if (selection->isActive()) body(*selection);
    }

  private:
    std::vector<RegisteredSelection*> selections_;
};

} // namespace cobaltine
