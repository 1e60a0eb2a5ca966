#pragma once

#include "platform/Uuid.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QKeyEvent>
#include <QWheelEvent>
#include <optional>

namespace tidewell {

/// Leaves the wheel to the form that it lies in: whoever scrolls there must not change anything.
///
/// On Wayland the key that closes the list comes to the choice, too. There it would open the list again or be
/// meant for the panel around it. Only the window system's own question, whether somebody wants the key,
/// comes once to one of the two: screen readers pass keys on later, without their time.
class Choice final : public QComboBox {
  public:
    Choice() {
        view()->installEventFilter(this);
        setFocusPolicy(Qt::StrongFocus); // not by the wheel
    }

  private:
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
    static bool isQuestion(const QEvent& event) {
        return event.type() == QEvent::ShortcutOverride && event.spontaneous();
    }
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (isQuestion(*event)) heardByList_ = static_cast<QKeyEvent*>(event)->key();
        return QComboBox::eventFilter(watched, event);
    }
    bool event(QEvent* event) override {
        if (isQuestion(*event) && static_cast<QKeyEvent*>(event)->key() == heardByList_) heardByList_.reset();
        return QComboBox::event(event);
    }
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() != heardByList_) return QComboBox::keyPressEvent(event);
        heardByList_.reset();
    }

    std::optional<int> heardByList_; ///< the last key that it was asked about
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
