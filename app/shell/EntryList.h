#pragma once

#include "app/shell/Button.h"
#include "app/shell/Label.h"
#include "platform/Uuid.h"

#include <QWidget>
#include <functional>
#include <map>
#include <vector>

class QVBoxLayout;

namespace tidewell {

/// Entries of the vault in one box, a row for each. A row stays the same while its entry does.
class EntryList final : public QWidget {
  public:
    struct Row {
        platform::Uuid id;
        QString name;
        QString detail;
        QString toolTip{}; ///< what has no room in the row
        Label::Color detailColor = &ThemeColors::text2;
        bool canUse = true; ///< whether its first button works

        bool operator==(const Row&) const = default;
    };

    struct Requests {
        std::function<void(const platform::Uuid&)> use;
        std::function<void(const platform::Uuid&)> edit;
        std::function<void(const platform::Uuid&)> remove;
    };

    /// The sign of all rows, and their first button.
    struct Look {
        Icon sign;
        Icon useSign;
        QString useName;
    };
    EntryList(Look look, Requests requests);

    void setRows(const std::vector<Row>& rows);
    void focusRow(const platform::Uuid& id);
    /// For a moment, in the place of the row's detail.
    void say(const platform::Uuid& id, const QString& text);

  protected:
    void paintEvent(QPaintEvent* event) override;
    /// Up, down, Home, End and the keys for pages lead from row to row.
    void keyPressEvent(QKeyEvent* event) override;
    /// Whoever comes to the page with the keyboard stands on its first row.
    void focusInEvent(QFocusEvent* event) override;

  private:
    class Entry;

    void showActions(const platform::Uuid& id, const QPoint& place);
    std::vector<Entry*> allEntries() const; ///< in their order

    const Look look_;
    const Requests requests_;
    QVBoxLayout* column_;
    std::map<platform::Uuid, Entry*> entries_;
};

} // namespace tidewell
