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

  private:
    struct RowText {
        QString name;
        QString detail{};
    };
    /// One more row. The first of a section bears its name.
    struct RowLabels {
        Label* name;
        Label* detail;
    };
    RowLabels addRow(const QString& section, const RowText& text, const std::vector<QWidget*>& controls);
    void addLine();
    QCheckBox* makeCheckBox(const QString& name, const platform::Setting<bool>& setting);

    void addLook();
    void addSafety();
    void addTerminal();
    void addAccount();

    void followAccount();
    /// In the second line of a row.
    static void say(Label& line, const QString& text, Label::Color color);
    static void showOutcome(Label& line, const VaultStore::Outcome& outcome, const QString& success);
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
    RowLabels account_{};
    RowLabels mails_{};
    Button* attach_ = nullptr;
    Button* delete_ = nullptr;
    Button* mailsOn_ = nullptr;
    Button* mailsOff_ = nullptr;
    platform::Subscription subscription_;
};

} // namespace tidewell
