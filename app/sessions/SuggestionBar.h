#pragma once

#include "app/sessions/InputFilter.h"

#include <QVariantAnimation>
#include <QWidget>

namespace tidewell {

/// A command that looks dangerous: why, and what Return will do.
class WarningPill final : public QWidget {
  public:
    explicit WarningPill(QWidget* parent);

    void showWarning(const CommandWarning& warning, bool isConfirming);
    QSize sizeHint() const override;

  protected:
    void paintEvent(QPaintEvent* event) override;

  private:
    CommandWarning warning_{};
    bool isConfirming_ = false;
};

/// How the typed line could go on.
class SuggestionCapsule final : public QWidget {
  public:
    explicit SuggestionCapsule(QWidget* parent);

    void showSuggestion(const QString& typed, const QString& line);
    void setOpacity(double opacity);
    QSize sizeHint() const override;

  protected:
    void paintEvent(QPaintEvent* event) override;

  private:
    struct Piece {
        QString text;
        QFont font;
        QColor color;

        int width() const;
    };
    std::vector<Piece> pieces() const;
    static void fit(std::vector<Piece>& pieces, int width);

    QString typed_;
    double opacity_ = 0;
};

/// What the tab in front says of the line that is being typed. It lies over the terminal's lower left corner,
/// or beside that line when it stands there, and lets every click through.
class SuggestionBar final : public QWidget {
  public:
    explicit SuggestionBar(QWidget* parent);

    void showHints(const CommandHints& hints);
    /// Where the line stands that the bar must not hide.
    void place(const QRect& line);

  private:
    void fadeCapsule(bool isOffered);

    WarningPill* pill_;
    SuggestionCapsule* capsule_;
    QVariantAnimation fade_;              ///< of the capsule: forward while it is offered
    std::optional<std::string> heldBack_; ///< the command, as shown last
};

} // namespace tidewell
