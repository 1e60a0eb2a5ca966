#include "app/shell/QuickConnect.h"

#include "app/shell/AppTheme.h"
#include "app/shell/Tile.h"
#include "app/tools/HostRoute.h"

#include <QAbstractListModel>
#include <QKeyEvent>
#include <QStyledItemDelegate>
#include <QVBoxLayout>
#include <algorithm>

namespace tidewell {

namespace {

constexpr int inputHeight = 44;
constexpr int hitHeight = 40;
constexpr int mostHits = 8;
constexpr int margin = 8;

class HitPainter final : public QStyledItemDelegate {
  public:
    using QStyledItemDelegate::QStyledItemDelegate;

    static constexpr int addressRole = Qt::UserRole;
    static constexpr int colorRole = Qt::UserRole + 1;

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        const ThemeColors& colors = AppTheme::colors();
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(Qt::NoPen);
        if (option.state & QStyle::State_Selected) paintChosen(*painter, option.rect, size::radius);
        painter->setBrush(colors.server(index.data(colorRole).toString().toStdString()));
        painter->drawRoundedRect(QRect(option.rect.left() + 14, option.rect.top() + 14, 12, 12), 3, 3);

        QRect place = option.rect.adjusted(38, 0, -14, 0);
        painter->setFont(AppTheme::font(TextSize::small));
        painter->setPen(colors.text2);
        const QString address = painter->fontMetrics().elidedText(index.data(addressRole).toString(),
                                                                  Qt::ElideMiddle, place.width() / 2);
        painter->drawText(place, Qt::AlignVCenter | Qt::AlignRight, address);
        place.setRight(place.right() - painter->fontMetrics().horizontalAdvance(address) - 12);
        painter->setFont(AppTheme::font(TextSize::body));
        painter->setPen(colors.text1);
        painter->drawText(
            place, Qt::AlignVCenter,
            painter->fontMetrics().elidedText(index.data().toString(), Qt::ElideMiddle, place.width()));
        painter->restore();
    }
    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override { return {0, hitHeight}; }
};

} // namespace

class QuickConnect::Hits final : public QAbstractListModel {
  public:
    explicit Hits(std::vector<HostEntry> hosts) : search_(std::move(hosts)) {}

    void find(const QString& typed) {
        beginResetModel();
        hits_ = search_.hits(typed.trimmed().toStdString());
        endResetModel();
    }
    const HostEntry& host(const QModelIndex& index) const {
        return *hits_[static_cast<std::size_t>(index.row())];
    }

    int rowCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : static_cast<int>(hits_.size());
    }
    QVariant data(const QModelIndex& index, int role) const override {
        switch (role) {
        case Qt::DisplayRole: return QString::fromStdString(nameOf(host(index)));
        case Qt::AccessibleDescriptionRole:
        case HitPainter::addressRole: return QString::fromStdString(host(index).displayAddress());
        case HitPainter::colorRole: return QString::fromStdString(host(index).color);
        default: return {};
        }
    }

  private:
    HostSearch search_;
    std::vector<const HostEntry*> hits_;
};

QuickConnect::QuickConnect(std::vector<HostEntry> hosts, std::function<void(const HostEntry&)> connect)
    : connect_(std::move(connect)),
      hits_(new Hits(hostsByGroup(std::move(hosts)))),
      input_(new QLineEdit),
      list_(new QListView) {
    hits_->setParent(this);
    input_->setPlaceholderText(tr("Найти сервер"));
    input_->setAccessibleName(tr("Найти сервер"));
    input_->setFixedHeight(inputHeight);
    input_->installEventFilter(this);

    list_->setAccessibleName(tr("Серверы"));
    list_->setModel(hits_);
    list_->setItemDelegate(new HitPainter(list_));
    list_->setUniformItemSizes(true);
    list_->setFrameShape(QFrame::NoFrame);
    list_->setFocusPolicy(Qt::NoFocus);
    list_->viewport()->setAutoFillBackground(false);
    list_->setMouseTracking(true);
    list_->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(margin, margin, margin, margin + 4);
    column->setSpacing(margin);
    column->addWidget(input_);
    column->addWidget(list_, 1);

    const auto find = [this] {
        hits_->find(input_->text());
        choose(hits_->index(0));
        voice_.say(emptyText());
    };
    find();
    QObject::connect(input_, &QLineEdit::textChanged, this, find);
    QObject::connect(list_, &QListView::entered, this, [this](const QModelIndex& hit) { choose(hit); });
    QObject::connect(list_, &QListView::clicked, this, [this](const QModelIndex& hit) { open(hit); });
}

/// As high as its longest list, so that it stays while one types.
int QuickConnect::preferredHeight(int) const {
    return 3 * margin + 4 + inputHeight + mostHits * hitHeight;
}

void QuickConnect::choose(const QModelIndex& hit) {
    list_->setCurrentIndex(hit);
    QString chosen = " "; // without one, the field describes itself by its placeholder
    if (hit.isValid())
        chosen = hit.data().toString() + ", " + hit.data(Qt::AccessibleDescriptionRole).toString();
    // Readers pass over what they know, though the last letter may have cut it short.
    if (chosen == input_->accessibleDescription()) chosen += ' ';
    input_->setAccessibleDescription(chosen);
}

void QuickConnect::open(const QModelIndex& hit) {
    if (!hit.isValid()) return;
    const HostEntry host = hits_->host(hit);
    const auto connect = connect_;
    close();
    connect(host);
}

bool QuickConnect::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::KeyPress) return QWidget::eventFilter(watched, event);
    const int key = static_cast<QKeyEvent*>(event)->key();
    const int step = key == Qt::Key_Down       ? 1
                     : key == Qt::Key_Up       ? -1
                     : key == Qt::Key_PageDown ? mostHits
                     : key == Qt::Key_PageUp   ? -mostHits
                                               : 0;
    if (step == 0) return false;
    const int row = std::clamp(list_->currentIndex().row() + step, 0, std::max(0, hits_->rowCount() - 1));
    choose(hits_->index(row));
    return true;
}

void QuickConnect::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape) close();
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) open(list_->currentIndex());
}

void QuickConnect::paintEvent(QPaintEvent*) {
    const ThemeColors& colors = AppTheme::colors();
    QPainter painter(this);
    paintTile(painter, rect(), {colors.panel, colors.panel, colors.accent, 4, size::panelRadius});
    painter.setFont(AppTheme::font(TextSize::body));
    painter.setPen(colors.text2);
    painter.drawText(list_->geometry(), Qt::AlignCenter, emptyText());
}

QString QuickConnect::emptyText() const {
    if (hits_->rowCount() > 0) return {};
    return input_->text().trimmed().isEmpty() ? tr("Серверов пока нет") : tr("Ничего не найдено");
}

} // namespace tidewell
