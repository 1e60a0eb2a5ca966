#pragma once

#include "app/shell/Label.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>

namespace tidewell {

/// An input under its name. A mistake is named below it, in room that is always there.
class FormField final : public QWidget {
  public:
    FormField(const QString& name, QWidget* input, QWidget* parent = nullptr);

    void setName(const QString& name);
    /// What a screen reader says with the name while nothing is wrong.
    void setHint(const QString& hint);
    /// Stays until the content changes. An empty one takes it away.
    void setError(const QString& error);
    /// The same, and leads the keyboard there.
    void refuse(const QString& error);

    static constexpr int height = 80;

  private:
    Label* name_;
    QWidget* input_;
    Label* error_;
    QString hint_;
};

/// A field of several lines, of this height. Tab leads out of it.
QPlainTextEdit* makeTextInput(const std::string& text, int height);

/// A field for a secret. Nothing of it stays in undo lists or suggestions. It takes no line break that was
/// copied with a password: nobody sees it, and nobody could type it.
QLineEdit* makePasswordInput();

/// What was typed or pasted, without the blanks and line breaks at its ends.
std::string trimmedText(const QLineEdit& input);

} // namespace tidewell
