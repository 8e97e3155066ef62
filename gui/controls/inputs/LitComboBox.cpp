/*
 * Provides combo boxes whose rows can be captions, dividing lines or line patterns, and one that
 * remembers its entries. Data under roles of their own mark such rows; the delegate reads them for
 * the open list, and paintEvent reads the pattern for the closed box. Captions are disabled items,
 * and ValidateSelection leads away from them to the last valid choice. Opening the list or
 * pressing a key notes the current index, with which the next activation is compared before
 * m_onChoice is called. The history box is filled by LoadHistory, changed by AddToHistory and
 * stored by SaveHistory.
 */
#include "gui/controls/inputs/LitComboBox.h"

#include "gui/controls/frame/LitColors.h"
#include "gui/controls/frame/LitCommandIcon.h"
#include "platform/Profile.h"
#include "platform/RegistryList.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QScrollBar>
#include <QStandardItemModel>
#include <QStyledItemDelegate>
#include <QStylePainter>

#include <algorithm>

namespace {

// Kept apart from Qt::UserRole itself, which addItem and findData use for an item's own data.
enum ComboRole { COMBO_CAPTION = Qt::UserRole + 100, COMBO_PATTERN, COMBO_PATTERN_STEP };

constexpr int COMBO_MARGIN = 4;
constexpr int COMBO_ROW_PADDING = 6;
constexpr int COMBO_LINE_HEIGHT = 7;

bool IsReturnKey(const QKeyEvent& event) {
    return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
}

/// In what the item's picture and text leave of its place.
void DrawLinePattern(QPainter& painter, const QModelIndex& item, QRect place, const QSize& iconSize,
                     const QColor& colour) {
    const unsigned mask = item.data(COMBO_PATTERN).toUInt();
    // An item without a pattern has no such data, which reads as 0.
    if (!mask) return;
    // With a step of 0 the loop below would never end.
    const int step = std::max(1, item.data(COMBO_PATTERN_STEP).toInt());
    const int icon = item.data(Qt::DecorationRole).isValid() ? iconSize.width() + COMBO_MARGIN : 0;
    const int text = painter.fontMetrics().horizontalAdvance(item.data().toString());
    place.adjust(icon + text + 2 * COMBO_MARGIN, 0, -COMBO_MARGIN, 0);
    // The lowest bit comes first and the 16 bits repeat: a mask of 0x000F with a step of 2 gives 8
    // pixels of line, then 24 of gap. The last piece is cut at the right edge.
    for (int x = place.left(), bit = 0; x < place.right(); x += step, bit = (bit + 1) % 16)
        if (mask >> bit & 1)
            painter.fillRect(x, place.center().y(), std::min(step, place.right() - x), 2, colour);
}

class ComboDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& item) const override {
        QSize size = QStyledItemDelegate::sizeHint(option, item);
        // A caption without text is a bare dividing line and gets a lower row.
        const bool line = item.data(COMBO_CAPTION).toBool() && item.data().toString().isEmpty();
        size.setHeight(line ? COMBO_LINE_HEIGHT : size.height() + COMBO_ROW_PADDING);
        return size;
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& item) const override {
        if (item.data(COMBO_CAPTION).toBool()) return DrawCaption(*painter, option, item);
        QStyledItemDelegate::paint(painter, option, item);
        const bool selected = option.state & QStyle::State_Selected;
        DrawLinePattern(
            *painter, item, option.rect, option.decorationSize,
            option.palette.color(selected ? QPalette::HighlightedText : QPalette::Text));
    }

private:
    static void DrawCaption(QPainter& painter, const QStyleOptionViewItem& option,
                            const QModelIndex& item) {
        QFont font = option.font;
        font.setWeight(QFont::DemiBold);
        QRect place = option.rect.adjusted(COMBO_MARGIN, 0, -COMBO_MARGIN, 0);
        if (const QString text = item.data().toString(); !text.isEmpty()) {
            painter.save();
            painter.setFont(font);
            painter.setPen(GetHeadingColor());
            painter.drawText(place, Qt::AlignVCenter, text);
            // Measured before restore(), while the painter still has the heavier font, so the line
            // begins just behind the text.
            place.adjust(painter.fontMetrics().horizontalAdvance(text) + COMBO_MARGIN, 0, 0, 0);
            painter.restore();
        }
        // A long caption may leave no room, and the width must not become negative.
        painter.fillRect(place.left(), place.center().y(), std::max(0, place.width()), 1,
                         GetBarCaptionColor());
    }
};

} // namespace

void CLitDropDownBox::showPopup() {
    QComboBox::showPopup();
    // The filter is set at each opening; installing it again on the same window doesn't double it.
    view()->window()->installEventFilter(this);
}

bool CLitDropDownBox::event(QEvent* event) {
    if (event->type() == QEvent::ShortcutOverride) {
        const auto& key = static_cast<const QKeyEvent&>(*event);
        // Accepting the override claims Alt+Down for opening the list, even where a shortcut has
        // the same keys.
        if (key.key() == Qt::Key_Down && key.modifiers() & Qt::AltModifier) {
            event->accept();
            return true;
        }
    }
    return QComboBox::event(event);
}

// The open list closes before the toolkit looks for a shortcut of the same key.
bool CLitDropDownBox::eventFilter(QObject* object, QEvent* event) {
    // A hidden window that still gets this event has just been closed by the key. Accepting it
    // keeps an Escape that closed the list from running a shortcut on Escape as well.
    if (event->type() == QEvent::ShortcutOverride && object->isWidgetType() &&
        !static_cast<QWidget*>(object)->isVisible()) {
        event->accept();
        return true;
    }
    return QComboBox::eventFilter(object, event);
}

CLitComboBox::CLitComboBox(QWidget* parent) : CLitDropDownBox(parent) {
    setItemDelegate(new ComboDelegate(this));
    connect(this, &QComboBox::currentIndexChanged, this, [this](int index) {
        // No selection counts as valid too. A disabled item that becomes current leaves the former
        // index in place, for ValidateSelection to return to.
        if (index < 0 || IsItemSelectable(index)) m_nLastValid = index;
    });
    connect(this, &QComboBox::activated, this, [this](int index) {
        // The noted index is used up here, so an activation with no popup or key before it, as by
        // the wheel, counts as a change.
        const bool changed = std::exchange(m_nSelAtDropDown, -1) != index;
        // This may move the selection off a caption, which is why currentIndex() is reported below
        // and not the index that came with the signal.
        ValidateSelection();
        if (changed && m_onChoice) m_onChoice(currentIndex());
    });
}

void CLitComboBox::SetItemCaption(int index, bool caption) {
    setItemData(index, caption, COMBO_CAPTION);
    SetItemSelectable(index, !caption);
}

void CLitComboBox::SetItemSelectable(int index, bool selectable) {
    // Relies on the QStandardItemModel that QComboBox makes for itself. An index out of range has
    // no item, and nothing happens.
    if (QStandardItem* const item = static_cast<QStandardItemModel*>(model())->item(index))
        item->setEnabled(selectable);
}

bool CLitComboBox::IsItemSelectable(int index) const {
    // The first test makes -1 and indexes past the end count as not selectable, on which
    // ValidateSelection relies.
    return model()->hasIndex(index, 0) && model()->index(index, 0).flags() & Qt::ItemIsEnabled;
}

void CLitComboBox::SetItemLinePattern(int index, std::uint16_t mask, int step) {
    setItemData(index, unsigned(mask), COMBO_PATTERN);
    setItemData(index, step, COMBO_PATTERN_STEP);
}

void CLitComboBox::SetItemImage(int index, int picture) {
    setItemIcon(index, GetCommandIcon(picture));
}

int CLitComboBox::AddCaption(const QString& text) {
    addItem(text);
    SetItemCaption(count() - 1);
    return count() - 1;
}

bool CLitComboBox::SelectByItemData(const QVariant& data) {
    const int index = findData(data);
    if (index >= 0) setCurrentIndex(index);
    return index >= 0;
}

// True when the selection could stay, and also when there is none.
bool CLitComboBox::ValidateSelection() {
    if (currentIndex() < 0 || IsItemSelectable(currentIndex())) return true;
    // The last valid item is tested again, as it may have been disabled or removed since. Failing
    // that, the search runs from the top: with captions at 0 and 1 it ends at 2. If no item can be
    // selected, the selection becomes empty.
    int index = IsItemSelectable(m_nLastValid) ? m_nLastValid : 0;
    while (index < count() && !IsItemSelectable(index))
        ++index;
    setCurrentIndex(index < count() ? index : -1);
    return false;
}

void CLitComboBox::FitDroppedWidth(int maximum) {
    const int needed = view()->sizeHintForColumn(0) + 2 * COMBO_MARGIN +
                       view()->verticalScrollBar()->sizeHint().width();
    // The list only ever grows. With 300 needed and a maximum of 200 it becomes at least 200 wide,
    // and the rows get their full text as tool tips.
    view()->setMinimumWidth(std::max(view()->minimumWidth(), std::min(needed, maximum)));
    if (needed <= maximum) return;
    // The tag keeps a tip on one line but makes it rich text, so the item's own text has to be
    // escaped.
    for (int index = 0; index < count(); ++index)
        setItemData(index, QStringLiteral("<nobr>%1</nobr>").arg(itemText(index).toHtmlEscaped()),
                    Qt::ToolTipRole);
}

void CLitComboBox::SetFlat(bool flat) {
    m_bFlat = flat;
    // Makes the box repaint when the pointer enters or leaves, which the flat look in paintEvent
    // depends on.
    setAttribute(Qt::WA_Hover);
    update();
}

void CLitComboBox::showPopup() {
    m_nSelAtDropDown = currentIndex();
    CLitDropDownBox::showPopup();
}

void CLitComboBox::keyPressEvent(QKeyEvent* event) {
    // Noted before the base class handles the key, since that may already change the selection and
    // emit activated.
    m_nSelAtDropDown = currentIndex();
    if (IsReturnKey(*event) && m_onCommit) m_onCommit();
    QComboBox::keyPressEvent(event);
}

void CLitComboBox::paintEvent(QPaintEvent*) {
    QStyleOptionComboBox option;
    initStyleOption(&option);
    QStylePainter painter(this);
    painter.setPen(palette().color(QPalette::Text));
    const auto getPlace = [&](QStyle::SubControl part) {
        return style()->subControlRect(QStyle::CC_ComboBox, &option, part, this);
    };
    // Taken before option.rect may be widened, so the line pattern keeps its place in both looks.
    const QRect field = getPlace(QStyle::SC_ComboBoxEditField);
    if (m_bFlat && !hasFocus() && !underMouse()) {
        painter.fillRect(rect(), palette().base());
        // The text takes the place of the arrow.
        const int arrow = getPlace(QStyle::SC_ComboBoxArrow).width();
        // At a width of 100 with an arrow of 20 the label is laid out for 120, which puts the
        // undrawn arrow outside and leaves its room to the text.
        option.rect =
            QStyle::visualRect(layoutDirection(), rect(), rect().adjusted(0, 0, arrow, 0));
    } else {
        painter.drawComplexControl(QStyle::CC_ComboBox, option);
    }
    const int icon = option.currentIcon.isNull() ? 0 : option.iconSize.width() + COMBO_MARGIN;
    // getPlace refers to the option itself, so a rectangle widened above counts here too.
    option.currentText =
        option.fontMetrics.elidedText(option.currentText, Qt::ElideRight,
                                      getPlace(QStyle::SC_ComboBoxEditField).width() - icon - 2);
    painter.drawControl(QStyle::CE_ComboBoxLabel, option);
    // Without a selection the index is invalid, its mask reads as 0 and nothing is drawn.
    DrawLinePattern(painter, model()->index(currentIndex(), 0), field, iconSize(),
                    palette().color(QPalette::Text));
}

static platform::RegistryList GetHistory(const QString& section, const QString& prefix) {
    return {platform::applicationProfile().subkey(section), prefix, 0,
            CLitHistoryCombo::MAX_ENTRIES};
}

void CLitHistoryCombo::LoadHistory(const QString& section, const QString& prefix) {
    // Kept for SaveHistory, which does nothing while the section is empty.
    m_section = section;
    m_prefix = prefix;
    clear();
    addItems(GetHistory(section, prefix).load());
}

void CLitHistoryCombo::SaveHistory() {
    if (m_section.isEmpty()) return;
    const platform::RegistryList history = GetHistory(m_section, m_prefix);
    QStringList entries;
    for (int index = 0; index < count(); ++index)
        entries << itemText(index);
    // Stored entries that the box doesn't have are kept behind its own while there is room: a, b
    // in the box and b, c in the store give a, b, c in both.
    for (const QString& entry : history.load())
        if (entries.size() < MAX_ENTRIES && !entries.contains(entry)) {
            entries << entry;
            addItem(entry);
        }
    history.save(entries);
}

void CLitHistoryCombo::AddToHistory(const QString& text) {
    if (text.isEmpty()) return;
    // Taking out an equal entry first keeps duplicates away: adding c to a, b, c gives c, a, b.
    // For a new text the index is -1, and nothing is removed.
    removeItem(findText(text));
    insertItem(0, text);
    // The newest entry is at the top, so those dropped from the end are the oldest.
    while (count() > MAX_ENTRIES)
        removeItem(MAX_ENTRIES);
    setCurrentIndex(0);
}

void CLitHistoryCombo::keyPressEvent(QKeyEvent* event) {
    // The commit runs before the base class handles the key.
    if (IsReturnKey(*event) && m_onCommit) m_onCommit();
    QComboBox::keyPressEvent(event);
}
