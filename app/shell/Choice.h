#pragma once

#include "platform/Uuid.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QKeyEvent>
#include <QWheelEvent>
#include <optional>
#include <utility>

namespace tidewell {

/// Leaves the wheel to the form that it lies in: whoever scrolls there must not change anything.
///
/// On Wayland the key that closes the list comes to the choice, too. There it would open the list again or be
/// meant for the panel around it.
class Choice final : public QComboBox {
  public:
    Choice() {
        view()->installEventFilter(this);
        setFocusPolicy(Qt::StrongFocus); // not by the wheel
    }

  private:
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() == QEvent::ShortcutOverride)
            heardByList_ = static_cast<QKeyEvent*>(event)->timestamp();
        return QComboBox::eventFilter(watched, event);
    }
    void keyPressEvent(QKeyEvent* event) override {
        if (std::exchange(heardByList_, std::nullopt) != event->timestamp()) QComboBox::keyPressEvent(event);
    }

    std::optional<quint64> heardByList_; ///< when it was pressed
};

/// A choice that never grows with its longest entry.
inline QComboBox* makeChoice() {
    auto* choice = new Choice;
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
