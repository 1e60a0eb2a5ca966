#pragma once

#include "app/shell/Label.h"
#include "app/shell/PassingNote.h"
#include "app/vault/VaultData.h"

#include <QAbstractButton>
#include <QVariantAnimation>
#include <functional>

namespace tidewell {

/// One server: a tile that connects when it is pressed, and the water of an open connection in it.
class HostCard final : public QAbstractButton {
  public:
    enum class Connection { none, connecting, connected };

    /// All that shows on a card.
    struct Content {
        platform::Uuid host;
        QString name;
        QString address;
        std::string color;
        Connection connection = Connection::none;
        QString state{}; ///< of the connection, in a word
        QString time{};
        QString updates{};
        QString jump{}; ///< the server on the way

        bool operator==(const Content&) const = default;
    };

    /// What a card can ask for, the same for all cards.
    struct Requests {
        std::function<void(const platform::Uuid&)> connect;
        std::function<void(const platform::Uuid&)> upgrade;
        std::function<void(const platform::Uuid&, const QPoint& place)> actions; ///< wants its menu
    };

    HostCard(Content content, const Requests& requests, QWidget* parent);

    const Content& content() const { return content_; }
    void setContent(Content content);
    /// Its words stand in the place of the address.
    PassingNote& note() { return note_; }
    /// Tab leads from that widget to the card, and on to what stands on it. Returns the last of it.
    QWidget* followInTabOrder(QWidget* before);

    static constexpr int height = 88;
    static constexpr int minimumWidth = 248;

  protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool event(QEvent* event) override;

  private:
    class Part;

    void describe();
    void placeParts();
    void lift();
    double waterLevel() const;
    void paintWater(QPainter& painter, const QRectF& face) const;
    void paintTexts(QPainter& painter) const;
    QRect namePlace() const;
    QRect addressPlace() const;
    /// The texts that are cut on the card, to their ends.
    QString cutTexts() const;

    Content content_;
    PassingNote note_{*this, [this] {
                          describe();
                          update();
                      }};
    const Requests& requests_;
    Part* connect_;
    Part* actions_;
    Label* time_;
    Part* updates_ = nullptr;
    int stateLeft_ = 0; ///< 0 while the word has no room
    int jumpLeft_ = 0;
    int jumpWidth_ = 0; ///< with the gap behind it
    double lift_ = 0;   ///< of the face; negative is up
    double water_;
    QVariantAnimation* lifting_ = nullptr;
    QVariantAnimation* rising_ = nullptr;
};

} // namespace tidewell
