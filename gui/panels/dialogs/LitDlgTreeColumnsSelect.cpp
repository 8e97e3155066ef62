/*
 * Lets the user choose, order and caption a tree's columns on a draft, which Apply and OK copy
 * into the tree's own list. Settings go from one list to the other as XML, through the same
 * ReadXml that loads a layout file. The rows of the displayed list box lead: after entries are
 * added, removed or moved, ApplyColumns rebuilds the draft's columns from them. The available list
 * offers what the draft lacks, so it has to be filled after that.
 */
#include "gui/panels/dialogs/LitDlgTreeColumnsSelect.h"

#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitKDisplayDataManager.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/LitCommandIds.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropString.h"
#include "gui/controls/dialogs/LitFileDialog.h"
#include "gui/controls/frame/LitToolBar.h"
#include "gui/controls/inputs/LitSeparator.h"
#include "gui/panels/dialogs/LitPropSelectListBox.h"
#include "gui/panels/properties/rows/LitPropNumber.h"
#include "platform/Texts.h"
#include "platform/Xml.h"

#include <QComboBox>
#include <QDir>
#include <QGridLayout>
#include <QPushButton>

#include <algorithm>

namespace {

constexpr int COLUMNS_DIALOG = 14100;
constexpr int COLUMNS_TOOL_BAR = 14034;
constexpr QSize COLUMNS_DIALOG_SIZE(680, 440);
constexpr int MOVE_BUTTON_WIDTH = 44;

enum ColumnsText {
    TEXT_COLUMNS_NOT_LOADED = 10518,
    TEXT_COLUMN_PROPERTIES = 11392,
    TEXT_COLUMN_META_PROPERTIES = 11393,
    TEXT_ADD_COLUMN = 70047,
    TEXT_REMOVE_COLUMN = 70048,
    TEXT_TREE_CONFIG = 77930
};

// The values are the row numbers of the category box, so they must keep the order in which
// CreateLists adds its items.
enum ColumnCategory { STANDARD_COLUMNS, META_COLUMNS };

// Numbers are recognised by whether Read succeeds; the value itself isn't wanted, hence the null.
// Only the catalogue's properties are put to this test, not the meta definitions.
bool FitsInCell(const CLitProperty& property) {
    return dynamic_cast<const CLitPropString*>(&property) ||
           dynamic_cast<const CLitProp<bool>*>(&property) ||
           dynamic_cast<const CLitProp<QDateTime>*>(&property) ||
           dynamic_cast<const CLitPropColor*>(&property) || LitPropNumber::Read(property, nullptr);
}

// Definitions and catalogue properties both arrive as CLitProperty, so the cast decides whose
// GetLabelAndName is called.
QString GetEntryText(const CLitProperty& property) {
    const auto* const definition = dynamic_cast<const CLitMetaPropertyDef*>(&property);
    return definition ? definition->GetLabelAndName() : property.GetLabelAndName();
}

platform::XmlDocument WriteLayout(const CLitPropertySet& layout) {
    platform::XmlDocument document;
    layout.WriteXml(document.root().appendElement("Layout"));
    return document;
}

/// The settings that both have, as by saving and loading. False when that makes no difference.
bool CopyLayout(const CLitPropertySet& source, CLitPropertySet& target) {
    // The target is compared with its own former state, not with the source. A setting that the
    // target doesn't take over therefore doesn't count as a change.
    const QString former = WriteLayout(target).toText();
    target.ReadXml(WriteLayout(source).documentElement());
    return WriteLayout(target).toText() != former;
}

/// Empty when the user cancelled.
QString AskForLayoutFile(platform::FileTask task, QWidget* owner) {
    // The extension includes its dot: ".abc" would give the filter "*.abc" and, without the first
    // character, the default extension "abc".
    const QString extension = CLitColumnTreeList::EXTENSION.toString();
    CLitFileDialog dialog(
        {.task = task,
         .filter = QStringLiteral("%1|*%2|").arg(platform::text(TEXT_TREE_CONFIG), extension),
         .defaultExtension = extension.mid(1),
         .owner = owner});
    return dialog.DoModal() ? dialog.GetPathName() : QString();
}

} // namespace

CLitDlgTreeColumnsSelect::CLitDlgTreeColumnsSelect(QWidget* parent)
    : CLitDialog(COLUMNS_DIALOG, parent) {
    // The command handlers reach for m_pDisplayed only when they run, so they can be registered
    // here, before OnInitDialog creates the list.
    SetStateName(QStringLiteral("DlgTreeColumnsSelect"));
    AddToolBarCommands();
}

// Controls

void CLitDlgTreeColumnsSelect::OnInitDialog() {
    assert(m_pVornic && m_list);
    // CreateLists hands the draft's address to the displayed list box, so the draft has to exist
    // by then. It is created here and not in the constructor, where a subclass's CreateDraft
    // wouldn't be called yet.
    m_draft = CreateDraft();
    CopyLayout(*m_list, *m_draft);

    QWidget* const lists = CreateLists();
    m_pMultiColumns = NewControl<QCheckBox>(ID_MULTI_COLUMNS, GetText(ID_MULTI_COLUMNS));
    // The box starts ticked to match the lists, which start enabled. ShowDraft sets the real state
    // below; if that is off, the toggled signal disables the lists.
    m_pMultiColumns->setChecked(true);
    connect(m_pMultiColumns, &QCheckBox::toggled, this, [this, lists](bool on) {
        SetMultiColumn(*m_draft, on);
        lists->setEnabled(on);
    });

    auto* const layout = new QVBoxLayout(this);
    layout->addWidget(m_pMultiColumns);
    layout->addWidget(lists, 1);
    layout->addWidget(new CSeparator);
    layout->addLayout(CreateFileButtons());
    m_pMultiColumns->setVisible(!m_bTableLayout);
    m_pCommonRoot->setVisible(m_bTableLayout);
    resize(COLUMNS_DIALOG_SIZE);
    ShowDraft();
}

QWidget* CLitDlgTreeColumnsSelect::CreateButton(int id, const std::function<void()>& run) {
    auto* const button = NewControl<QPushButton>(id, GetText(id));
    // Push buttons in a dialog are auto-default, so Enter could press one of these instead of the
    // dialog's default button.
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, run);
    return button;
}

QWidget* CLitDlgTreeColumnsSelect::CreateLists() {
    m_pCategory = NewControl<QComboBox>(ID_CATEGORY);
    m_pCategory->addItems(
        {platform::text(TEXT_COLUMN_PROPERTIES), platform::text(TEXT_COLUMN_META_PROPERTIES)});
    // Connected only after the items are added: the first item changes the current index, and
    // FillAvailableList would then run while m_pAvailable is still null.
    connect(m_pCategory, &QComboBox::currentIndexChanged, this, [this] { FillAvailableList(); });

    m_pAvailable = NewControl<CLitPropSelectListBox>(ID_AVAILABLE);
    // Only this list is sorted. The row order of the displayed list is the order of the columns.
    m_pAvailable->setSortingEnabled(true);
    m_pDisplayed = NewControl<CLitPropSelectListBox>(ID_DISPLAYED);
    m_pDisplayed->SetEditable(m_bCanRename);
    // Captions edited in the list box thus go to the draft, not to the tree's list. The plain
    // pointer stays valid because OnLoad refills the draft and doesn't replace it.
    m_pDisplayed->m_pColumnList = m_draft.get();
    m_pDisplayed->m_pBOM = m_pVornic->GetBOMManager();
    connect(m_pDisplayed, &QListWidget::itemSelectionChanged, this, [this] { ShowCommonRoot(); });

    auto* const moves = new QVBoxLayout;
    moves->addStretch();
    // Each pass sets up one direction: a double-click in a list and the button for it run the same
    // move out of that list.
    for (CLitPropSelectListBox* const source : {m_pAvailable, m_pDisplayed}) {
        const bool adds = source == m_pAvailable;
        const auto move = [this, adds] { MoveEntries(adds); };
        source->setSelectionMode(QAbstractItemView::ExtendedSelection);
        connect(source, &QListWidget::doubleClicked, this, move);
        QWidget* const button = CreateButton(adds ? ID_ADD : ID_REMOVE, move);
        button->setFixedWidth(MOVE_BUTTON_WIDTH);
        button->setAccessibleName(platform::text(adds ? TEXT_ADD_COLUMN : TEXT_REMOVE_COLUMN));
        source->setAccessibleName(GetText(adds ? ID_AVAILABLE_LABEL : ID_DISPLAYED_LABEL));
        moves->addWidget(button);
    }
    moves->addStretch();

    auto* const tools = new CLitToolBar(GetCommands());
    tools->LoadToolBar(COLUMNS_TOOL_BAR);
    if (!m_bCanRename) tools->DeleteButton(COMMAND_RENAME_COLUMN);
    m_pCommonRoot = NewControl<QCheckBox>(ID_COMMON_ROOT, GetText(ID_COMMON_ROOT));
    // This is clicked rather than toggled because ShowCommonRoot also changes the box. Only the
    // user's clicks may write to the columns.
    connect(m_pCommonRoot, &QCheckBox::clicked, this, [this] { OnCommonRootClicked(); });

    auto* const lists = new QWidget;
    auto* const grid = new QGridLayout(lists);
    grid->setContentsMargins(0, 0, 0, 0);
    auto* const available = new QLabel(GetText(ID_AVAILABLE_LABEL));
    available->setBuddy(m_pCategory);
    grid->addWidget(available, 0, 0);
    grid->addWidget(m_pCategory, 1, 0);
    grid->addWidget(m_pAvailable, 2, 0);
    grid->addLayout(moves, 2, 1);
    grid->addWidget(new QLabel(GetText(ID_DISPLAYED_LABEL)), 0, 2);
    grid->addWidget(tools, 1, 2);
    grid->addWidget(m_pDisplayed, 2, 2);
    grid->addWidget(m_pCommonRoot, 3, 2);
    return lists;
}

QLayout* CLitDlgTreeColumnsSelect::CreateFileButtons() {
    auto* const row = new QHBoxLayout;
    row->addWidget(CreateButton(ID_LOAD, [this] { OnLoad(); }));
    row->addWidget(CreateButton(ID_SAVE, [this] { OnSave(); }));
    row->addWidget(CreateButton(ID_SET_DEFAULT, [this] { OnSetAsDefault(); }));
    row->addWidget(CreateButtons(), 1);
    row->addWidget(CreateButton(ID_APPLY, [this] { OnApply(); }));
    return row;
}

void CLitDlgTreeColumnsSelect::AddToolBarCommands() {
    for (const int way : {-1, +1})
        AddCommand(
            way < 0 ? COMMAND_MOVE_COLUMN_UP : COMMAND_MOVE_COLUMN_DOWN,
            [this, way] { MoveColumn(way); },
            [this, way](CLitUICommand& state) {
                // QListWidget::item gives null outside the rows, which disables Up on the first
                // row and Down on the last. The test for >= 0 must come first: without a single
                // selection the row is -1, and Down would ask for row -1 + 1 = 0, which may well
                // exist.
                state.Enable(GetSelectedColumn() >= 0 &&
                             m_pDisplayed->item(GetSelectedColumn() + way));
            });
    AddCommand(
        COMMAND_RENAME_COLUMN, [this] { m_pDisplayed->BeginEdit(); },
        [this](CLitUICommand& state) { state.Enable(GetSelectedColumn() >= 0); });
}

// Lists

const CLitProperty* CLitDlgTreeColumnsSelect::FindProperty(const QString& key) const {
    // The key's form alone tells which of the two sources to ask.
    if (IsMetaPropertyName(key)) return m_pVornic->GetPropertyManager()->FindDefinition(key);
    return m_pVornic->GetBOMManager()->GetPropertyCatalogue().FindPropertyByName(key);
}

void CLitDlgTreeColumnsSelect::ShowDraft() {
    // If this changes the box, its handler writes the same value back to the draft and enables or
    // disables the lists.
    m_pMultiColumns->setChecked(IsMultiColumn(*m_draft));
    m_pDisplayed->clear();
    for (const CLitColumnTreePropSet* const column : m_draft->GetColumns()) {
        const QString key = column->GetName();
        // Documents that share a layout don't all have its properties.
        const CLitProperty* const property = FindProperty(key);
        // An unknown property is shown by its key, so its column survives ApplyColumns. A column
        // without a name gets no row and is left out there.
        if (!key.isEmpty())
            m_pDisplayed->AddProperty(key, property ? GetEntryText(*property) : key);
    }
    // This must come before FillAvailableList, which asks the draft which properties are taken.
    ApplyColumns();
    FillAvailableList();
    ShowCommonRoot();
}

void CLitDlgTreeColumnsSelect::FillAvailableList() {
    std::vector<CLitProperty*> properties;
    if (m_pCategory->currentIndex() == META_COLUMNS) {
        for (const auto& [name, definition] : m_pVornic->GetPropertyManager()->GetDefinitions())
            properties.push_back(definition.get());
    } else {
        m_pVornic->GetBOMManager()->GetPropertyCatalogue().GetProperties(properties);
        // Catalogue properties must be ones that are saved and that a cell can show. Meta
        // definitions skip this filter and need only be visible.
        std::erase_if(properties, [](const CLitProperty* property) {
            return !property->ShouldSave() || !FitsInCell(*property);
        });
    }
    m_pAvailable->clear();
    for (const CLitProperty* const property : properties)
        if (property->IsVisible() && !m_draft->FindColumn(property->GetName()))
            m_pAvailable->AddProperty(property->GetName(), GetEntryText(*property));
}

void CLitDlgTreeColumnsSelect::ApplyColumns() {
    CLitColumnTreeList::List columns;
    for (int index = 0; index < m_pDisplayed->count(); ++index) {
        const QString key = m_pDisplayed->GetKey(index);
        // A column that the draft already has is used again, so its caption and common root
        // setting survive a move. Only a new key gets a fresh column.
        CLitColumnTreePropSet* const known = m_draft->FindColumn(key);
        columns.AddUnique(LitMake<CLitColumnTreePropPropertySet>(
            known ? LitRef(known) : LitMake<CLitColumnTreePropSet>(key)));
    }
    m_draft->SetColumnList(columns);
}

void CLitDlgTreeColumnsSelect::MoveEntries(bool toDisplayed) {
    CLitPropSelectListBox& source = toDisplayed ? *m_pAvailable : *m_pDisplayed;
    QModelIndexList chosen = source.selectionModel()->selectedRows();
    if (chosen.isEmpty()) return;
    // Ascending order is needed for the row arithmetic below, and it keeps the entries in sequence
    // when they are appended to the displayed list.
    std::sort(chosen.begin(), chosen.end());
    for (int taken = 0; const QModelIndex& index : chosen) {
        // Each entry taken moves the later ones up by one. For the chosen rows 2, 5 and 6 the
        // calls take rows 2, 4 and 4.
        QListWidgetItem* const entry = source.takeItem(index.row() - taken++);
        // After takeItem the list no longer owns the entry, so it must be given to the other list
        // or deleted.
        toDisplayed ? m_pDisplayed->addItem(entry) : delete entry;
    }
    ApplyColumns();
    // Removed entries come back through this refill, and only if they belong to the category
    // shown. Added ones have already left the available list.
    if (!toDisplayed) FillAvailableList();
    // Selects the row that followed the first one taken, or the last row. When rows 2 and 3 of
    // four are taken, that is min(2, 1) = 1; an emptied list gives -1, no row.
    source.setCurrentRow(std::min(chosen.front().row(), source.count() - 1),
                         QItemSelectionModel::ClearAndSelect);
    source.setFocus();
}

int CLitDlgTreeColumnsSelect::GetSelectedColumn() const {
    const QModelIndexList chosen = m_pDisplayed->selectionModel()->selectedRows();
    return chosen.size() == 1 ? chosen.front().row() : -1;
}

void CLitDlgTreeColumnsSelect::MoveColumn(int way) {
    // An open caption edit must end before its item is taken out of the list.
    m_pDisplayed->EndEdit(true);
    const int row = GetSelectedColumn();
    // Needs one selected row with a neighbour on that side, which the command's state ensures. The
    // target counts in the list without the entry: in A, B, C, moving A down takes row 0 and
    // inserts at 1, giving B, A, C.
    m_pDisplayed->insertItem(row + way, m_pDisplayed->takeItem(row));
    m_pDisplayed->setCurrentRow(row + way, QItemSelectionModel::ClearAndSelect);
    ApplyColumns();
}

void CLitDlgTreeColumnsSelect::ShowCommonRoot() {
    const QModelIndexList chosen = m_pDisplayed->selectionModel()->selectedRows();
    // The box is enabled only if something is selected and each selected property allows a common
    // root.
    bool possible = !chosen.isEmpty();
    int ticked = 0;
    for (const QModelIndex& index : chosen) {
        const QString key = index.data(Qt::UserRole).toString();
        possible = possible && CanUseCommonRoot(m_pVornic, FindProperty(key));
        ticked += m_draft->GetColumnCommonRoot(key);
    }
    m_pCommonRoot->setEnabled(possible);
    m_pCommonRoot->setCheckState(!possible || ticked == 0  ? Qt::Unchecked
                                 : ticked == chosen.size() ? Qt::Checked
                                                           : Qt::PartiallyChecked);
    m_pCommonRoot->setTristate(false);
}

void CLitDlgTreeColumnsSelect::OnCommonRootClicked() {
    // FindColumn isn't checked for null here: ApplyColumns has given the draft a column for each
    // displayed row.
    for (const QModelIndex& index : m_pDisplayed->selectionModel()->selectedRows())
        m_draft->FindColumn(m_pDisplayed->GetKey(index.row()))
            ->SetCommonRoot(m_pCommonRoot->isChecked());
    ShowCommonRoot();
}

// Applying, and files

void CLitDlgTreeColumnsSelect::OnApply() {
    // MakeItemText writes captions into the draft, so an edit that ended after the copy would miss
    // it.
    m_pDisplayed->EndEdit(true);
    // The document keeps the columns, though there is no step to undo.
    if (CopyLayout(*m_draft, *m_list)) m_pVornic->GetCommandManager()->SetModified();
    // Only a list that is also a dispatcher has observers to tell. They are told even when the
    // copy changed nothing.
    if (auto* const owner = dynamic_cast<CLitDispatcher<CLitIObsTreePropSet>*>(m_list.get()))
        owner->Send(&CLitIObsTreePropSet::OnTreeColumnsChanged, owner, m_list.get());
}

void CLitDlgTreeColumnsSelect::OnOK() {
    OnApply();
    CLitDialog::OnOK();
}

void CLitDlgTreeColumnsSelect::OnLoad() {
    const QString path = AskForLayoutFile(platform::FileTask::Open, this);
    if (path.isEmpty()) return;
    platform::XmlDocument document;
    // When the file can't be read or has no root element, the draft stays as it was.
    if (!document.load(path) || !document.documentElement())
        return platform::tell(platform::text(TEXT_COLUMNS_NOT_LOADED));
    // The rows must be shown anew at once, since the next ApplyColumns would rebuild the draft
    // from the old ones.
    m_draft->ReadXml(document.documentElement());
    ShowDraft();
}

void CLitDlgTreeColumnsSelect::OnSave() {
    const QString path = AskForLayoutFile(platform::FileTask::Save, this);
    // The draft is what gets saved, including changes that haven't been applied to the tree.
    if (!path.isEmpty()) m_draft->SaveToXmlFile(path);
}

void CLitDlgTreeColumnsSelect::OnSetAsDefault() {
    // The tree's list names the file, while the contents come from the draft.
    const QString path = m_list->GetDefaultFiles().value(0);
    // Makes the missing folders of the path, parents included; existing ones do no harm.
    QDir().mkpath(QFileInfo(path).path());
    m_draft->SaveToXmlFile(path);
}

// The assembly tree's

CLitDlgAssemblyTreeColumnsSelect::CLitDlgAssemblyTreeColumnsSelect(CLitVornic& core,
                                                                   QWidget* parent)
    : CLitDlgTreeColumnsSelect(parent) {
    SetVornic(&core);
    SetColumnList(core.GetDisplayDataManager());
}

// The draft has to be of this type: it must hold the multi-column setting for the XML copy to
// carry it, and the casts below count on it.
LitRef<CLitColumnTreeList> CLitDlgAssemblyTreeColumnsSelect::CreateDraft() const {
    return LitMake<CLitKDisplayDataManager>();
}

bool CLitDlgAssemblyTreeColumnsSelect::IsMultiColumn(const CLitColumnTreeList& draft) const {
    // The cast holds because the base class passes only its draft, which CreateDraft made.
    return static_cast<const CLitKDisplayDataManager&>(draft).GetMultiColumn();
}

void CLitDlgAssemblyTreeColumnsSelect::SetMultiColumn(CLitColumnTreeList& draft, bool on) const {
    static_cast<CLitKDisplayDataManager&>(draft).SetMultiColumn(on);
}
