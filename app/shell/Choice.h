#pragma once

#include "platform/Uuid.h"

#include <QComboBox>
#include <optional>

namespace tidewell {

/// A choice that never grows with its longest entry.
inline QComboBox* makeChoice() {
    auto* choice = new QComboBox;
    choice->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    choice->setMinimumContentsLength(4);
    choice->setMaxVisibleItems(12);
    return choice;
}

// An entry of the vault among the data of a choice.
inline QVariant toData(const std::optional<platform::Uuid>& id) {
    return id ? QString::fromStdString(id->text()) : QString();
}
/// One that is no longer offered stays until another is chosen.
inline std::optional<platform::Uuid> chosenId(const QComboBox& choice,
                                              const std::optional<platform::Uuid>& before) {
    const bool isUntouched = choice.currentIndex() == 0 && choice.findData(toData(before)) < 0;
    return isUntouched ? before : platform::Uuid::parsed(choice.currentData().toString().toStdString());
}

inline void choose(QComboBox& choice, const QVariant& data) {
    const int index = choice.findData(data);
    choice.setCurrentIndex(index < 0 ? 0 : index);
}

} // namespace tidewell
