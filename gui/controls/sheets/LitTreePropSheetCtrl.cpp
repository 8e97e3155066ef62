/*
 * Shows a list of page titles beside a scrolled stack of pages, and checks and saves those pages
 * together. Pages are added while there is no tree; Create() then reads the disabled keys, builds
 * the controls, loads the values and selects a page. List and stack follow each other: a chosen
 * item selects a pane, and a changed pane sets the current item. Panes, top-level items and m_keys
 * share one order, so an index into one is used for the others.
 */
#include "gui/controls/sheets/LitTreePropSheetCtrl.h"

#include "gui/controls/dialogs/LitDialog.h"
#include "gui/controls/inputs/LitComboBox.h"
#include "gui/controls/inputs/LitSeparator.h"
#include "gui/controls/inputs/LitStatic.h"
#include "gui/controls/sheets/LitPageData.h"
#include "platform/Texts.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>
#include <QScrollArea>
#include <QSignalBlocker>
#include <QSlider>
#include <QTreeWidget>

#include <algorithm>
#include <cassert>

namespace {

/// In the order of LitPageKey.
constexpr const char* PAGE_KEY_NAMES[] = {"security",
                                          "signature",
                                          "viewports",
                                          "viewports_background",
                                          "selection",
                                          "image_quality",
                                          "input",
                                          "feature_filter",
                                          "update",
                                          "output",
                                          "animation",
                                          "image_output",
                                          "history",
                                          "exchange",
                                          "project",
                                          "paper_output",
                                          "units",
                                          "advanced",
                                          "general",
                                          "camera",
                                          "navigation",
                                          "hardware_support",
                                          "application_paths",
                                          "data_paths",
                                          "profiles"};
// ReadDisabledKeys() turns positions in the table into keys, so a key without a name stops the
// build. Names in the wrong order go unnoticed.
static_assert(std::size(PAGE_KEY_NAMES) == int(LitPageKey::Profiles) + 1);

constexpr int TEXT_PROFILE = 10591;
constexpr int SHEET_HEADER_HEIGHT = 60, SHEET_HEADER_ICON = 32, SHEET_PROFILE_WIDTH = 180;
constexpr int SHEET_MARGIN = 14;
constexpr int TREE_ROW_PADDING = 8, TREE_INDENT = 8;
constexpr float TREE_TINT = 0.25f;

/// A control that the wheel would change.
bool HoldsValue(const QObject& control) {
    return qobject_cast<const QComboBox*>(&control) || qobject_cast<const QSlider*>(&control) ||
           qobject_cast<const QAbstractSpinBox*>(&control);
}

QWidget* MakeSheetLine() {
    auto* const line = new QFrame;
    line->setAutoFillBackground(true);
    line->setBackgroundRole(QPalette::Mid);
    // One pixel either way: a column makes a horizontal line of it and a row a vertical one, while
    // the neighbour with stretch takes the spare room.
    line->setMinimumSize(1, 1);
    return line;
}

} // namespace

CLitTreePropSheetCtrl::CLitTreePropSheetCtrl(QWidget* parent)
    : QFrame(parent), m_pPages(new CLitStackedDataWnd(this)) {
    m_pPages->m_onPageChanged = [this](int index) { OnPageChanged(index); };
    // The test that hides rows of the tree also keeps their pages out of checking and saving.
    m_pPages->m_isReachable = [this](int index) { return IsPageShown(index); };
}

// Left to the base class, the children would be deleted after members such as m_keys, which the
// callbacks use.
CLitTreePropSheetCtrl::~CLitTreePropSheetCtrl() {
    // Both call back while they are taken down.
    delete m_pTree;
    delete m_pPages;
}

void CLitTreePropSheetCtrl::SetTitle(int text) { m_strHeaderTitle = platform::text(text); }

void CLitTreePropSheetCtrl::AddPage(std::unique_ptr<CLitPageData> page, LitPageKey key) {
    // CreateTree() makes the items once, so a later page would have none.
    assert(!m_pTree);
    if (!page) return;
    // The page holds this callback itself, so the captured pointer stays valid as long as the
    // callback exists.
    page->m_onEdited = [this, edited = page.get()] { OnPageEdited(*edited); };
    // Stored together with the pane, so that m_keys[i] belongs to pane i. A null page has returned
    // before and adds neither.
    m_keys.push_back(key);
    m_pPages->AddPane(page.release());
}

CLitPageData* CLitTreePropSheetCtrl::FindPage(LitPageKey key) const {
    // Of several pages with one key the first is found. An unknown key gives the number of keys as
    // index, one past the last: 3 when there are 3 pages.
    const auto index = std::ranges::find(m_keys, key) - m_keys.begin();
    // The cast relies on every pane having come through AddPage().
    return static_cast<CLitPageData*>(m_pPages->GetPane(int(index)));
}

void CLitTreePropSheetCtrl::Create() {
    assert(!m_pTree);
    AddPages();
    // Has to precede CreateHeader(), which looks up whether profiles are disabled.
    ReadDisabledKeys();
    if (m_bShowFrame) setFrameShape(QFrame::StyledPanel);

    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    if (m_bShowHeader) {
        column->addWidget(CreateHeader());
        column->addWidget(MakeSheetLine());
    }
    auto* const row = new QHBoxLayout;
    column->addLayout(row, 1);
    row->addWidget(CreateTree());
    row->addWidget(MakeSheetLine());
    row->addLayout(CreatePageArea(), 1);
    if (!m_bShowFrame) column->addWidget(MakeSheetLine());

    OnPagesAdded();
    m_pPages->LoadAllValues();
    const auto* const dialog = dynamic_cast<CLitDialog*>(parentWidget());
    if (m_bRememberActivePage && dialog && !dialog->GetStateName().isEmpty())
        m_pPages->RememberPage(dialog->GetStateName(), QStringLiteral("ActivePage"));
    // With 5 pages a saved -1 gives 0 and a saved 9 gives 4. Without pages the result is -1;
    // std::clamp would be undefined there, its upper bound lying below the lower one.
    SelectPageAt(std::min(std::max(m_pPages->GetSavedIndex(), 0), m_pPages->GetCount() - 1));
    // Comes after the selection, since the page restored may be a hidden one, which this replaces.
    RebuildTree();
}

QWidget* CLitTreePropSheetCtrl::CreateHeader() {
    auto* const header = new QWidget;
    header->setFixedHeight(SHEET_HEADER_HEIGHT);
    header->setAutoFillBackground(true);
    header->setBackgroundRole(QPalette::Base);
    auto* const title = new CLitGradientStatic(SHEET_HEADER_ICON);
    title->SetGradient(false);
    title->SetIcon(m_headerIcon);
    title->SetText(m_strHeaderTitle);
    auto* const row = new QHBoxLayout(header);
    row->setContentsMargins(0, 0, SHEET_MARGIN, 0);
    row->setSpacing(SHEET_MARGIN / 2);
    row->addWidget(title, 1);
    if (!m_bShowProfileSelector) return header;

    m_pProfileCombo = NewControl<CLitComboBox>(ID_PROFILES);
    m_pProfileCombo->setFocusPolicy(Qt::StrongFocus);
    m_pProfileCombo->setMinimumWidth(SHEET_PROFILE_WIDTH);
    m_pProfileCombo->setEnabled(!m_disabledKeys.contains(LitPageKey::Profiles));
    m_pProfileCombo->m_onChoice = [this](int) { OnProfileChanged(); };
    auto* const label = new CLitStatic(platform::text(TEXT_PROFILE));
    FollowControl(*label, *m_pProfileCombo);
    label->setBuddy(m_pProfileCombo);
    row->addWidget(label);
    row->addWidget(m_pProfileCombo);
    FillProfiles();
    return header;
}

QWidget* CLitTreePropSheetCtrl::CreateTree() {
    m_pTree = NewControl<QTreeWidget>(ID_TREE);
    m_pTree->setHeaderHidden(true);
    m_pTree->setIndentation(TREE_INDENT);
    m_pTree->setFrameShape(QFrame::NoFrame);
    m_pTree->setIconSize(m_sImageSize);
    // The pictures would vanish in the full accent colour.
    QPalette tinted = m_pTree->palette();
    QColor accent = tinted.color(QPalette::Active, QPalette::Highlight);
    accent.setAlphaF(TREE_TINT);
    // Without a colour group this sets all of them, so the selection looks the same when the tree
    // loses the focus.
    tinted.setColor(QPalette::Highlight, accent);
    // The usual highlighted text is meant for the full accent colour and could be unreadable on
    // the tint.
    tinted.setColor(QPalette::HighlightedText, tinted.color(QPalette::Text));
    m_pTree->setPalette(tinted);
    const int height = std::max(m_sImageSize.height(), fontMetrics().height()) + TREE_ROW_PADDING;
    int width = m_nTreeWidth;
    for (const CLitPageData* const page : m_pPages->GetDataPages()) {
        auto* const item = new QTreeWidgetItem(m_pTree, {page->GetPageTitle()});
        item->setIcon(0, page->GetPageIcon().isNull() ? QApplication::windowIcon()
                                                      : page->GetPageIcon());
        item->setSizeHint(0, {0, height});
        const int text = fontMetrics().horizontalAdvance(page->GetPageTitle());
        // A title of 100 pixels beside a picture of 32 needs 8 + 32 + 100 + 16 = 156. The widest
        // row counts, but the width never falls below m_nTreeWidth.
        width = std::max(width, TREE_INDENT + m_sImageSize.width() + text + 2 * TREE_ROW_PADDING);
    }
    m_pTree->setFixedWidth(width);
    // Connected once the items are in, so filling the tree selects no page. The item is null when
    // none is current.
    connect(m_pTree, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* item) {
        if (item) SelectPageAt(m_pTree->indexOfTopLevelItem(item));
    });
    return m_pTree;
}

QLayout* CLitTreePropSheetCtrl::CreatePageArea() {
    auto* const column = new QVBoxLayout;
    if (m_bShowPageCaption) column->addWidget(m_pPageCaption = new CLitGradientStatic);
    auto* const area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    area->setWidgetResizable(true);
    m_pPages->setContentsMargins(SHEET_MARGIN, SHEET_MARGIN, SHEET_MARGIN, SHEET_MARGIN);
    // Makes the area's viewport the parent of the pages, on which MakeRoom() relies.
    area->setWidget(m_pPages);
    column->addWidget(area, 1);
    return column;
}

void CLitTreePropSheetCtrl::ReadDisabledKeys() {
    // "Units;CAMERA" disables both pages. Names have to match as a whole: blanks around them
    // aren't removed, and unknown names have no effect.
    const QStringList names = GetDisabledPageKeys().toLower().split(u';');
    for (int key = 0; key < int(std::size(PAGE_KEY_NAMES)); ++key)
        if (names.contains(QLatin1String(PAGE_KEY_NAMES[key])))
            m_disabledKeys.insert(LitPageKey(key));
}

bool CLitTreePropSheetCtrl::IsPageDisabled(const CLitPageData& page) const {
    const int index = m_pPages->FindPane(&page);
    // The index is checked first, as a page from elsewhere has no entry in m_keys.
    return index != CLitStackedWnd::NO_PAGE && m_disabledKeys.contains(m_keys[index]);
}

bool CLitTreePropSheetCtrl::Apply() {
    if (!m_pPages->ValidateAll()) return false;
    m_pPages->SaveAll();
    return true;
}

void CLitTreePropSheetCtrl::SetPagesShown(LitPageKey key, bool shown) {
    if (shown)
        m_hiddenKeys.erase(key);
    else
        m_hiddenKeys.insert(key);
    // Before Create() it is enough to note the key, since Create() ends by rebuilding the tree.
    if (m_pTree) RebuildTree();
}

void CLitTreePropSheetCtrl::RebuildTree() {
    {
        // Keeps currentItemChanged from selecting pages while rows are hidden. The block ends
        // before the page is changed below, when the tree has to follow again.
        const QSignalBlocker quiet(m_pTree);
        for (int index = 0; index < m_pPages->GetCount(); ++index)
            m_pTree->topLevelItem(index)->setHidden(!IsPageShown(index));
    }
    const int active = m_pPages->GetCurrentIndex();
    // An active page that is still shown stays, whatever happens to the others.
    if (active != CLitStackedWnd::NO_PAGE && IsPageShown(active)) return;
    m_pPages->ShowPane(CLitStackedWnd::NO_PAGE);
    m_pPages->ShowFirst();
}

void CLitTreePropSheetCtrl::OnPageChanged(int index) {
    m_pTree->setCurrentItem(m_pTree->topLevelItem(index));
    // Relies on a data page being active whenever the stack reports a change.
    const CLitPageData& page = *m_pPages->GetActivePage();
    // Controls that were made after the dialog's buttons come before them all the same.
    QWidget* previous = m_pTree;
    for (QWidget* const control : page.findChildren<QWidget*>()) {
        // Tab and click still give the focus, but the wheel no longer does. Otherwise scrolling
        // over a control could focus it and then change its value.
        if (control->focusPolicy() == Qt::WheelFocus) control->setFocusPolicy(Qt::StrongFocus);
        // Links the controls in a chain, the tree to A and then A to B: exchange() hands out the
        // former control and keeps the new one. setTabOrder() needs both in one window, and a
        // control with a proxy leaves the focus to that.
        if (control->focusPolicy() & Qt::TabFocus && control->window() == window() &&
            !control->focusProxy())
            setTabOrder(std::exchange(previous, control), control);
    }
    // Until then showEvent() sees to it.
    if (isVisible()) MakeRoom();
    if (!m_pPageCaption) return;
    m_pPageCaption->SetIcon(page.GetPageIcon());
    m_pPageCaption->SetText(page.GetPageTitle());
}

void CLitTreePropSheetCtrl::MakeRoom() {
    // The parent is the viewport. If the pages need 700 pixels and it has 620, the window grows by
    // 80. It is never narrowed here, and missing height is left to scrolling.
    const int missing = m_pPages->minimumSizeHint().width() - m_pPages->parentWidget()->width();
    if (missing > 0) window()->resize(window()->width() + missing, window()->height());
}

void CLitTreePropSheetCtrl::showEvent(QShowEvent*) {
    // The filter sees the events of the whole application, so it is installed just while this
    // control is shown.
    qApp->installEventFilter(this);
    MakeRoom();
}

void CLitTreePropSheetCtrl::hideEvent(QHideEvent*) { qApp->removeEventFilter(this); }

bool CLitTreePropSheetCtrl::eventFilter(QObject* receiver, QEvent* event) {
    // Key events reach objects that aren't widgets too, so the type is checked before the cast. An
    // open drop-down list is a window of its own and keeps its keys.
    if ((event->type() != QEvent::KeyPress && event->type() != QEvent::Wheel) ||
        !receiver->isWidgetType() || static_cast<QWidget*>(receiver)->window() != window())
        return false;
    if (event->type() == QEvent::KeyPress)
        return m_pPages->HandleNavigationKey(static_cast<QKeyEvent&>(*event));
    // A control that has the focus may be changed by the wheel; over others the page is to scroll.
    if (static_cast<QWidget*>(receiver)->hasFocus() || !HoldsValue(*receiver)) return false;
    // Returning true keeps the event from the control, and Qt passes an ignored wheel event on to
    // the parent, so it can reach the scroll area.
    event->ignore();
    return true;
}
