#pragma once

#include "app/shell/Panel.h"
#include "app/shell/Services.h"

#include <QCoroTask>

class QCheckBox;
class QLineEdit;

namespace tidewell {

/// What the person may choose. Every choice acts at once.
class SettingsPanel final : public Panel {
  public:
    explicit SettingsPanel(const Services& services);

  protected:
    void keyPressEvent(QKeyEvent* event) override;

  private:
    struct RowText {
        QString name;
        QString detail{};
    };
    struct Row {
        Label* name;
        Label* detail;
    };
    /// One more row. The first of a section bears the section's name.
    Row addRow(const QString& section, const RowText& text, const std::vector<QWidget*>& controls);
    void addLine();
    /// A place below the last row for what came of its actions.
    Label* addNote();
    QCheckBox* makeCheckBox(const QString& name, const platform::Setting<bool>& setting);

    void addLook();
    void addSafety();
    void addTerminal();
    void addAccount();

    void followAccount();
    /// Names what is wrong with a field, below its row's name, where there is always room.
    void showError(QLineEdit& field, const QString& error);
    void refuse(QLineEdit& field, const QString& error);
    void say(Label& note, const QString& text, Label::Color color);
    void showOutcome(Label& note, const VaultStore::Outcome& outcome, const QString& success);
    QCoro::Task<> attach();
    void askToDeleteAccount();
    QCoro::Task<> deleteAccount();
    QCoro::Task<> setMails(Button& button, bool wanted);

    const Services services_;
    platform::Settings& settings_;
    QVBoxLayout* rows_;

    QCheckBox* sync_ = nullptr;
    QLineEdit* address_ = nullptr;
    QLineEdit* email_ = nullptr;
    bool hasAccount_ = true; ///< until it is known
    Label* addressError_ = nullptr;
    Label* emailError_ = nullptr;
    Label* account_ = nullptr;
    Label* accountNote_ = nullptr;
    Label* mailsNote_ = nullptr;
    Button* attach_ = nullptr;
    Button* delete_ = nullptr;
    Button* mailsOn_ = nullptr;
    Button* mailsOff_ = nullptr;
    platform::Subscription subscription_;
    platform::Subscription fontSizeChange_; ///< by its shortcuts, which work here, too
};

} // namespace tidewell
