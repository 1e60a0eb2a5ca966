#include "app/shell/AccessibleLine.h"

#include "platform/qt/AccessibleText.h"

#include <QAbstractItemView>
#include <QAccessibleWidget>
#include <QComboBox>
#include <QLineEdit>
#include <QSignalBlocker>
#include <algorithm>

namespace tidewell {

namespace {

class AccessibleLine : public QAccessibleWidget, public platform::AccessibleText {
  protected:
    using QAccessibleWidget::QAccessibleWidget;

    virtual QString line() const = 0;

    void* interface_cast(QAccessible::InterfaceType type) override {
        if (type == QAccessible::TextInterface) return static_cast<QAccessibleTextInterface*>(this);
        return QAccessibleWidget::interface_cast(type);
    }
    QString text(QAccessible::Text kind) const override { return QAccessibleWidget::text(kind); }
    QString text(int start, int end) const override { return line().mid(start, end - start); }
    int characterCount() const override { return int(line().size()); }
    QString attributes(int, int* start, int* end) const override {
        *start = 0;
        *end = characterCount();
        return {};
    }
    void addSelection(int start, int end) override { setSelection(0, start, end); }
    void scrollToSubstring(int, int) override {} // it follows the cursor
};

/// Its text is the chosen one, all of it selected: readers take that for a value.
class AccessibleChoice final : public AccessibleLine {
  public:
    explicit AccessibleChoice(QComboBox& choice) : AccessibleLine(&choice, QAccessible::ComboBox) {
        markChosen(choice);
    }

  private:
    QComboBox& choice() const { return *static_cast<QComboBox*>(widget()); }
    QString line() const override { return choice().currentText(); }

    /// The text of an editable choice is that of its field, with what is selected there.
    void* interface_cast(QAccessible::InterfaceType type) override {
        if (type == QAccessible::TextInterface && choice().isEditable()) return child(0)->textInterface();
        return AccessibleLine::interface_cast(type);
    }

    // Its label names it. Readers would take a name of its own for what is chosen.
    using AccessibleLine::text;
    QString text(QAccessible::Text kind) const override {
        return kind == QAccessible::Name ? QString() : AccessibleLine::text(kind);
    }
    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        state.editable = choice().isEditable();
        return state;
    }

    /// The list calls the choice its parent, and readers pass over a child that its parent doesn't know.
    QWidgetList parts() const {
        return choice().isEditable() ? QWidgetList{choice().lineEdit(), choice().view()}
                                     : QWidgetList{choice().view()};
    }
    /// Qt says of the chosen entry in a list at any time that it has the keyboard. So readers that look for
    /// the keyboard come to no list where it isn't.
    int childCount() const override {
        const bool hasKeyboard = choice().hasFocus() || choice().view()->isVisible();
        return int(parts().size()) - (hasKeyboard ? 0 : 1);
    }
    QAccessibleInterface* child(int index) const override {
        return QAccessible::queryAccessibleInterface(parts().value(index));
    }
    int indexOfChild(const QAccessibleInterface* child) const override {
        return child ? int(parts().indexOf(child->object())) : -1;
    }

    QStringList actionNames() const override { return {showMenuAction(), setFocusAction()}; }
    void doAction(const QString& name) override {
        name == showMenuAction() ? choice().showPopup() : QAccessibleWidget::doAction(name);
    }

    int selectionCount() const override { return 1; }
    void selection(int, int* start, int* end) const override { attributes(0, start, end); }
    void setSelection(int, int, int) override {}
    void removeSelection(int) override {}
    int cursorPosition() const override { return 0; }
    void setCursorPosition(int) override {}
    QRect characterRect(int) const override { return rect(); }
    int offsetAtPoint(const QPoint&) const override { return 0; }
};

class AccessibleField final : public AccessibleLine, public QAccessibleEditableTextInterface {
  public:
    explicit AccessibleField(QLineEdit& field) : AccessibleLine(&field, QAccessible::EditableText) {}

  private:
    QLineEdit& field() const { return *static_cast<QLineEdit*>(widget()); }
    bool isSecret() const { return field().echoMode() != QLineEdit::Normal; }
    QString line() const override { return isSecret() ? QString() : field().text(); }
    int characterCount() const override { return int(field().text().size()); }

    void* interface_cast(QAccessible::InterfaceType type) override {
        if (type != QAccessible::EditableTextInterface) return AccessibleLine::interface_cast(type);
        return static_cast<QAccessibleEditableTextInterface*>(this);
    }
    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        state.selectableText = true;
        state.passwordEdit = isSecret();
        state.readOnly = field().isReadOnly();
        state.editable = !state.readOnly;
        return state;
    }
    using AccessibleLine::text;
    QString text(QAccessible::Text kind) const override {
        const QString text = AccessibleLine::text(kind);
        return text.isEmpty() && kind == QAccessible::Description ? field().placeholderText() : text;
    }

    int selectionCount() const override { return field().hasSelectedText() ? 1 : 0; }
    void selection(int, int* start, int* end) const override {
        *start = std::max(field().selectionStart(), 0);
        *end = std::max(field().selectionEnd(), 0);
    }
    void setSelection(int, int start, int end) override { field().setSelection(start, end - start); }
    void removeSelection(int) override { field().deselect(); }
    int cursorPosition() const override { return field().cursorPosition(); }
    void setCursorPosition(int position) override { field().setCursorPosition(position); }

    QRect characterRect(int offset) const override {
        const auto left = [&](int place) {
            return field().fontMetrics().horizontalAdvance(field().displayText().left(place));
        };
        QRect place = field().inputMethodQuery(Qt::ImCursorRectangle).toRect();
        place.translate(left(offset) - left(cursorPosition()), 0);
        place.setWidth(left(offset + 1) - left(offset));
        return {field().mapToGlobal(place.topLeft()), place.size()};
    }
    int offsetAtPoint(const QPoint& point) const override {
        return field().cursorPositionAt(field().mapFromGlobal(point));
    }

    void deleteText(int start, int end) override { replaceText(start, end, {}); }
    void insertText(int offset, const QString& text) override { replaceText(offset, offset, text); }
    void replaceText(int start, int end, const QString& text) override {
        field().setSelection(start, end - start);
        field().insert(text);
    }
};

} // namespace

QAccessibleInterface* makeAccessibleLine(const QString&, QObject* object) {
    if (auto* field = qobject_cast<QLineEdit*>(object)) return new AccessibleField(*field);
    auto* choice = qobject_cast<QComboBox*>(object);
    return choice ? new AccessibleChoice(*choice) : nullptr;
}

void markChosen(const QComboBox& choice) {
    QItemSelectionModel& marks = *choice.view()->selectionModel();
    const QSignalBlocker silence(marks); // nobody sees the list, and Qt would tell of it as of the keyboard
    marks.setCurrentIndex(choice.model()->index(choice.currentIndex(), choice.modelColumn()),
                          QItemSelectionModel::ClearAndSelect);
}

} // namespace tidewell
