#include "app/shell/FormField.h"

#include "app/shell/AppStyle.h"
#include "app/shell/ScreenReader.h"
#include "app/shell/ScrollArea.h"

#include <QMimeData>
#include <QRegularExpression>
#include <QVBoxLayout>

namespace tidewell {

namespace {

/// Its text begins where it does in a field of one line.
class TextInput final : public QPlainTextEdit {
  public:
    explicit TextInput(const QString& text) : QPlainTextEdit(text) {
        document()->setDocumentMargin(5);
        document()->clearUndoRedoStacks(); // the margin is nothing to undo
        setViewportMargins(4, 0, 4, 0);
    }

  private:
    // The border shows the focus.
    void focusInEvent(QFocusEvent* event) override {
        QPlainTextEdit::focusInEvent(event);
        update();
    }
    void focusOutEvent(QFocusEvent* event) override {
        QPlainTextEdit::focusOutEvent(event);
        update();
    }

    /// Qt 6.4 looks at the first format also where nothing was copied, or its program has ended since.
    void insertFromMimeData(const QMimeData* source) override {
        if (!source->formats().isEmpty()) QPlainTextEdit::insertFromMimeData(source);
    }
};

} // namespace

FormField::FormField(const QString& name, QWidget* input, QWidget* parent)
    : QWidget(parent),
      name_(new Label(name, TextSize::small, &ThemeColors::text2)),
      input_(input),
      error_(new Label({}, TextSize::small, &ThemeColors::danger)) {
    input->setAccessibleName(name);
    setRole(*error_, QAccessible::Notification);
    name_->setBuddy(input);

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 7);
    column->setSpacing(0);
    column->addWidget(name_);
    column->addSpacing(4);
    column->addWidget(input, 1);
    column->addSpacing(1);
    column->addWidget(error_);
    QSizePolicy keepsRoom = error_->sizePolicy();
    keepsRoom.setRetainSizeWhenHidden(true);
    error_->setSizePolicy(keepsRoom);
    error_->hide();

    auto* text = qobject_cast<QPlainTextEdit*>(input);
    if (!text) setFixedHeight(height);

    const auto clear = [this] { setError({}); };
    if (auto* line = qobject_cast<QLineEdit*>(input)) connect(line, &QLineEdit::textChanged, this, clear);
    if (auto* choice = qobject_cast<QComboBox*>(input))
        connect(choice, &QComboBox::currentTextChanged, this, clear);
    if (text) connect(text, &QPlainTextEdit::textChanged, this, clear);
}

void FormField::setName(const QString& name) {
    name_->setText(name);
    input_->setAccessibleName(name);
}

void FormField::setHint(const QString& hint) {
    hint_ = hint;
    input_->setAccessibleDescription(hint);
}

void FormField::setError(const QString& error) {
    if (error.isEmpty() && error_->text().isEmpty()) return;
    error_->setText(error);
    error_->setAccessibleName(error);
    input_->setAccessibleDescription(error.isEmpty() ? hint_ : error);
    setInvalid(*input_, !error.isEmpty());
    error.isEmpty() ? error_->hide() : announce(*error_);
}

void FormField::refuse(const QString& error) {
    leadTo(*input_); // a screen reader would read the field over its error
    // Nobody finds the wrong letter among dots, and the password typed anew would follow the old one.
    if (auto* line = qobject_cast<QLineEdit*>(input_); line && line->echoMode() == QLineEdit::Password)
        line->selectAll();
    setError(error);
    bringIntoView(*error_); // a low panel shows less than a tall field and both its neighbours
}

QPlainTextEdit* makeTextInput(const std::string& text, int height) {
    auto* input = new TextInput(QString::fromStdString(text));
    input->setFixedHeight(height);
    input->setTabChangesFocus(true);
    return input;
}

QLineEdit* makePasswordInput() {
    auto* input = new QLineEdit;
    input->setEchoMode(QLineEdit::Password);
    QObject::connect(input, &QLineEdit::textChanged, input, [input](QString text) {
        static const QRegularExpression unseen(QStringLiteral(R"([\p{Cc}\p{Zl}\p{Zp}])"));
        if (text.contains(unseen)) input->setText(text.remove(unseen));
    });
    return input;
}

std::string trimmedText(const QLineEdit& input) {
    return input.text().trimmed().toStdString();
}

} // namespace tidewell
