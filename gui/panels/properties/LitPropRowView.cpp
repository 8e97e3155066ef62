/*
 * Lays real widgets over the value cells of a two-column tree as the rows come into view. SetRows
 * stores the rows, and Arrange brings the model and the open groups in line with them; layout,
 * scrolling and dragging then end in RepositionRows, which moves the controls onto their cells.
 * m_bRestoring silences the reactions to changes made by code, and m_bPositioning holds placement
 * back while the layout is in flux.
 */
#include "gui/panels/properties/LitPropRowView.h"

#include "gui/controls/frame/LitColors.h"
#include "gui/panels/properties/LitPropRowModel.h"

#include <QHeaderView>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QStyledItemDelegate>

#include <algorithm>
#include <cmath>
#include <utility>

// Rows, layout and painting.

namespace {

constexpr int PROP_ROW_PADDING = 9;
constexpr int PROP_ROW_INDENT = 12;
constexpr int PROP_LEAST_COLUMN = 30;
/// Around a control; beside the names the column border can be grabbed.
constexpr QMargins PROP_CONTROL_MARGINS(3, 0, 1, 1);

class PropRowDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    // The text or the control decides, whichever needs more: a font height of 16 gives 16 + 9 =
    // 25, which a least height of 40 overrides.
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        return {PROP_LEAST_COLUMN, std::max(option.fontMetrics.height() + PROP_ROW_PADDING,
                                            LitPropRowModel::GetRow(index)->GetLeastHeight())};
    }
};

} // namespace

CLitPropRowView::CLitPropRowView(QWidget* parent)
    : QTreeView(parent), m_pModel(new LitPropRowModel(this)) {
    setModel(m_pModel);
    setItemDelegate(new PropRowDelegate(this));
    setHeaderHidden(true);
    header()->setMinimumSectionSize(PROP_LEAST_COLUMN);
    setIndentation(PROP_ROW_INDENT);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(NoEditTriggers);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setMouseTracking(true);

    // The state is kept in the row, so that the next Arrange can restore it; what Arrange itself
    // expands is only played back.
    const auto onToggled = [this](const QModelIndex& index) {
        if (m_bRestoring) return;
        CLitPropRow& group = *LitPropRowModel::GetRow(index);
        group.m_bExpanded = isExpanded(index);
        OnGroupToggled(group);
    };
    connect(this, &QTreeView::expanded, this, onToggled);
    connect(this, &QTreeView::collapsed, this, onToggled);
}

// Rows are shared and may outlive the list, so they must be told that it is gone.
CLitPropRowView::~CLitPropRowView() { RemoveAllRows(); }

void CLitPropRowView::SetRows(CLitPropRow::Rows rows) {
    const bool editing = IsEditing();
    const CLitPropRow::Rows former = std::exchange(m_rows, std::move(rows));
    // The new rows are in place before the former ones are let go; the local copy keeps those
    // alive until the model has been given the new order.
    for (const LitRef<CLitPropRow>& row : m_rows)
        row->SetOwnerList(this);
    const int position = verticalScrollBar()->value();
    Arrange();
    {
        // A control that goes passes the focus on, to another one.
        const QScopedValueRollback restoring(m_bRestoring, true);
        for (const LitRef<CLitPropRow>& row : former)
            row->SetOwnerList(nullptr);
        // Still under m_bRestoring, or event() would take this for the user's arrival and change
        // m_bAwaitsTyping.
        if (editing) setFocus();
    }
    verticalScrollBar()->setValue(position);
}

void CLitPropRowView::Arrange() {
    const QScopedValueRollback restoring(m_bRestoring, true);
    // No controls for rows that a collapsed group is about to hide.
    m_bPositioning = true;
    m_pModel->Arrange(m_rows, m_bAlphabetic);
    for (const CLitPropRow* const row : GetShownRows()) {
        if (!row->IsGroup()) continue;
        const QModelIndex index = FindRow(row);
        setFirstColumnSpanned(index.row(), index.parent(), true);
        setExpanded(index, row->m_bExpanded);
    }
    m_bPositioning = false;
    // Only now may controls be placed: with m_bPositioning still set, RepositionRows would return
    // at once during this layout.
    doItemsLayout();
}

const std::vector<CLitPropRow*>& CLitPropRowView::GetShownRows() const {
    return m_pModel->GetShownRows();
}

QModelIndex CLitPropRowView::FindRow(const CLitPropRow* row) const {
    return m_pModel->FindRow(row);
}

void CLitPropRowView::SetAlphabetic(bool on) {
    if (std::exchange(m_bAlphabetic, on) == on) return;
    // Kept as rows, because an index depends on the arrangement; a group has none in the flat list
    // and is dropped.
    const std::vector<CLitPropRow*> selected = GetSelectedRows();
    Arrange();
    RestoreSelection(selected);
    scrollToTop();
    OnViewModeChanged();
}

// Counts as the user's choice: m_bRestoring is not set here, so each group that changes is stored
// and reported by onToggled.
void CLitPropRowView::ExpandAll(bool expand) {
    for (const CLitPropRow* const row : GetShownRows())
        if (row->IsGroup()) setExpanded(FindRow(row), expand);
}

// Selection

CLitPropRow* CLitPropRowView::GetCurrentRow() const {
    return LitPropRowModel::GetRow(currentIndex());
}

void CLitPropRowView::SetCurrentRow(const CLitPropRow* row) {
    selectionModel()->setCurrentIndex(FindRow(row), QItemSelectionModel::ClearAndSelect |
                                                        QItemSelectionModel::Rows);
}

std::vector<CLitPropRow*> CLitPropRowView::GetSelectedRows() const {
    std::vector<CLitPropRow*> rows;
    for (const QModelIndex& index : selectionModel()->selectedRows())
        rows.push_back(LitPropRowModel::GetRow(index));
    return rows;
}

void CLitPropRowView::RestoreSelection(const std::vector<CLitPropRow*>& rows, bool editing) {
    const QScopedValueRollback restoring(m_bRestoring, true);
    setAutoScroll(false);
    // A single row replaces the selection and becomes current; several are only added to it.
    if (rows.size() == 1) SetCurrentRow(rows.front());
    for (const CLitPropRow* const row : rows)
        selectionModel()->select(FindRow(row),
                                 QItemSelectionModel::Select | QItemSelectionModel::Rows);
    setAutoScroll(true);
    if (editing && rows.size() == 1) rows.front()->BeginEdit();
}

void CLitPropRowView::selectionChanged(const QItemSelection& selected,
                                       const QItemSelection& deselected) {
    QTreeView::selectionChanged(selected, deselected);
    // A selection that only shrinks is not reported.
    if (!m_bRestoring && !selected.isEmpty()) OnSelectionChanged();
}

// Layout

void CLitPropRowView::SetNameWidth(int pixels) {
    const int width = viewport()->width();
    // Narrower, the bounds of the clamp would cross. With a width of 400 a wish for 390 becomes
    // 370, a share of 0.925.
    if (width <= 2 * PROP_LEAST_COLUMN) return;
    m_fNameShare = double(std::clamp(pixels, PROP_LEAST_COLUMN, width - PROP_LEAST_COLUMN)) / width;
    RepositionRows();
    viewport()->update();
}

void CLitPropRowView::updateGeometries() {
    QTreeView::updateGeometries();
    verticalScrollBar()->setSingleStep(fontMetrics().height() + PROP_ROW_PADDING);
    RepositionRows();
}

void CLitPropRowView::scrollContentsBy(int dx, int dy) {
    QTreeView::scrollContentsBy(dx, dy);
    RepositionRows();
}

void CLitPropRowView::RepositionRows() {
    // The flag keeps a layout caused from below from starting this anew halfway; a hidden list is
    // placed when event() sees it shown.
    if (m_bPositioning || !isVisible()) return;
    const QScopedValueRollback positioning(m_bPositioning, true);
    const int width = viewport()->width();
    // A share of 0.5 in 401 pixels gives lround(200.5) = 201 for the names; the values take the
    // remaining 200, so that both fill the width exactly.
    const int names = int(std::lround(m_fNameShare * width));
    setColumnWidth(LitPropRowModel::NAME_COLUMN, names);
    setColumnWidth(LitPropRowModel::VALUE_COLUMN, width - names);

    for (CLitPropRow* const row : GetShownRows()) {
        // Three cases: a cell in view asks for its control, one scrolled out only moves a control
        // it already has, and one in a collapsed group has an invalid rectangle, which hides the
        // control.
        const QRect cell = visualRect(m_pModel->FindRow(row, LitPropRowModel::VALUE_COLUMN));
        const bool inView = cell.intersects(viewport()->rect());
        QWidget* const control = inView ? row->NeedControl() : row->GetControl();
        if (!control) continue;
        if (cell.isValid())
            control->setGeometry(QStyle::visualRect(layoutDirection(), cell,
                                                    cell.marginsRemoved(PROP_CONTROL_MARGINS)));
        control->setVisible(cell.isValid());
    }
}

void CLitPropRowView::drawRow(QPainter* painter, const QStyleOptionViewItem& option,
                              const QModelIndex& index) const {
    const QRect line(0, option.rect.top(), viewport()->width(), option.rect.height());
    const int border = columnWidth(LitPropRowModel::NAME_COLUMN);
    const bool group = LitPropRowModel::GetRow(index)->IsGroup();
    // Before the base class paints, so that the text stays on top; the value side of other rows is
    // painted over afterwards.
    if (group) painter->fillRect(line, GetDialogBackgroundColor());
    QTreeView::drawRow(painter, option, index);
    if (!group) {
        // Only the name shows that the row is selected.
        const QRect value = line.adjusted(border, 0, 0, 0);
        painter->fillRect(QStyle::visualRect(layoutDirection(), line, value), palette().base());
        const QRect edge(border, line.top(), 1, line.height());
        painter->fillRect(QStyle::visualRect(layoutDirection(), line, edge), GetGridLineColor());
    }
    painter->fillRect(0, line.bottom(), line.width(), 1, GetGridLineColor());
}
