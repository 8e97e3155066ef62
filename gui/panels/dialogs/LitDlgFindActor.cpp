/*
 * Lets the user describe a search for actors, and hands it to LitActorSearch. The stored settings
 * link the parts: the controls write the choices there, and Search reads scope and options from
 * there. A chosen property decides which operators are offered, and these with the typed text
 * decide whether the buttons are enabled. A switch of the document only requests new lists; Update
 * fills them, and Search calls it first so as not to work with old ones. Numbers become a small
 * range around what was typed, since the user sees them rounded.
 */
#include "gui/panels/dialogs/LitDlgFindActor.h"

#include "engine/bom/LitKBOMManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/settings/preferences/LitPreferences.h"
#include "Fennix/meta/LitMetaPropertyDef.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitVisitNumber.h"
#include "Fennix/values/LitTypedSigns.h"
#include "gui/controls/frame/LitGUISettings.h"
#include "gui/controls/frame/LitUIManager.h"
#include "gui/controls/inputs/LitComboBox.h"
#include "gui/controls/inputs/LitEdit.h"
#include "gui/controls/inputs/LitSeparator.h"
#include "gui/panels/dialogs/LitOperatorLists.h"
#include "gui/panels/properties/rows/LitPropNumber.h"
#include "gui/panels/trees/LitSelectionGroupsTreeCtrl.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace {

constexpr int FIND_DIALOG = 14162;
constexpr QPoint FIND_DIALOG_PLACE(200, 100);
constexpr int WIDEST_PROPERTY_LIST = 300;
constexpr int LEAST_SEARCH_CHARACTERS = 16;

enum FindText {
    TEXT_FIND_NONE = 10628,
    TEXT_FIND_PROPERTIES = 11392,
    TEXT_FIND_META_PROPERTIES = 11393,
    TEXT_FIND_IN_SELECTION = 14481,
    TEXT_FIND_IN_VISIBLE = 14485,
    TEXT_FIND_IN_ALL = 14486,
    TEXT_NOT_FOUND = 61858
};

/// Columns of the dialog's grid.
enum FindColumn { FIND_LABELS, FIND_CONDITION, FIND_ACTIONS, FIND_BUTTONS };

using Find = CLitDlgFindActor;
using FindSettings = CLitGUISettings;

/// A check box with its setting.
struct FindOption {
    int m_nId;
    // The setting is what counts: a toggled box writes it at once, and Search copies it into the
    // member below without asking the box.
    bool (FindSettings::*m_get)() const;
    void (FindSettings::*m_set)(const bool&);
    bool LitActorSearch::*m_pMember;
    int m_nRow;
    FindColumn m_eColumn;
    /// The box that goes off when this one goes on; 0 for none.
    int m_nExcludes = 0;
};

// The setting's name completes those of both accessors: OtherGhost gives GetFindObjectOtherGhost
// and SetFindObjectOtherGhost. What follows the member is the row, the column and, if there is
// one, the excluded box.
#define LIT_FIND_OPTION(id, setting, member, ...)                                                  \
    {                                                                                              \
        Find::id, &FindSettings::GetFindObject##setting, &FindSettings::SetFindObject##setting,    \
            &LitActorSearch::member, __VA_ARGS__                                                   \
    }
// CreateOptions and Search both go through this table, so an entry gives a box its place and its
// effect. Rows 0 to 3 of the condition column belong to the lists, and rows 0 and 4 of the action
// column to the headings. Boxes that exclude each other must each name the other.
constexpr FindOption FIND_OPTIONS[] = {
    LIT_FIND_OPTION(ID_MATCH_CASE, MatchCase, m_bMatchCase, 4, FIND_CONDITION),
    LIT_FIND_OPTION(ID_IGNORE_NODES, IgnoreNodes, m_bIgnoreNodes, 5, FIND_CONDITION,
                    Find::ID_IGNORE_LEAVES),
    LIT_FIND_OPTION(ID_IGNORE_LEAVES, IgnoreLeaves, m_bIgnoreLeaves, 6, FIND_CONDITION,
                    Find::ID_IGNORE_NODES),
    LIT_FIND_OPTION(ID_SELECT, Select, m_bSelect, 1, FIND_ACTIONS),
    LIT_FIND_OPTION(ID_SHOW, Show, m_bShow, 2, FIND_ACTIONS),
    LIT_FIND_OPTION(ID_ZOOM_FIT, ZoomFit, m_bZoomFit, 3, FIND_ACTIONS),
    LIT_FIND_OPTION(ID_GHOST, OtherGhost, m_bGhostOthers, 5, FIND_ACTIONS, Find::ID_HIDE),
    LIT_FIND_OPTION(ID_HIDE, OtherHide, m_bHideOthers, 6, FIND_ACTIONS, Find::ID_GHOST)};
#undef LIT_FIND_OPTION

bool IsSearchableType(const QString& type) {
    static const QStringList s_types = {"string", "int",   "uint",  "long",
                                        "ulong",  "float", "double"};
    return s_types.contains(type, Qt::CaseInsensitive);
}

/// A number as people type it, in the unit that the document shows.
struct SearchedNumber {
    // Already multiplied by the unit: if one cm counts 10, "2.5 cm" gives the value 25, the unit
    // 10 and the digits "2.5".
    double m_fValue = 0;
    /// How much one of the unit is that was typed.
    double m_fUnit = 1;
    // Kept as text, as the number no longer tells how many decimals were typed.
    QString m_digits;
};

std::optional<SearchedNumber> ReadSearchedNumber(const QString& typed, const CLitProperty& property,
                                                 const CLitVornic& core) {
    const QString text = WithUsualSigns(typed);
    QString sign;
    const std::optional<double> number = ScanNumber(text, LitNumberKind::Real, &sign);
    // The worth of a unit is found by reading one of it: for "2.5 cm" that is "1cm". Without a
    // sign the factor is 1.
    const std::optional<double> unit =
        sign.isEmpty() ? std::optional(1.0) : LitPropNumber::Parse(u'1' + sign, property, &core);
    // An unknown unit fails like an unreadable number. CanSearch relies on this to keep the
    // buttons disabled.
    if (!number || !unit) return {};
    // The sign stands at the end, so it is cut off there, and then the blank before it.
    return SearchedNumber{*number * *unit, *unit, text.trimmed().chopped(sign.size()).trimmed()};
}

/// The fewest with which one of the panes shows the property.
int GetShownDecimals(const CLitProperty& property, const CLitVornic& core) {
    // With 3 decimals in the preferences and 1 for the unit, the result is 1. A property that
    // isn't numerical keeps the preference.
    auto decimals = int(CLitPreferences::GetInstance().GetPropertiesValueNbOfDecimal());
    LitVisitNumber<CLitPropNumerical>(property, [&](const auto& number, auto) {
        const CLitUnit unit = core.GetUnitManager()->GetUnit(number.GetUnitType());
        decimals = std::min(decimals, int(unit.m_nPrecision));
    });
    return decimals;
}

/// Gives the search the value that the text says, in the unit that the document shows.
void SetSearchedValue(LitActorSearch& search, const CLitProperty& property, const QString& text,
                      const CLitVornic& core) {
    // The clone brings the property's name and type along, and leaves the offered one as it is.
    search.m_reference = LitClone(property);
    // A range from an earlier search would make MakeFilter treat a text as a number.
    search.m_upper = nullptr;
    if (auto* const string = dynamic_cast<CLitPropString*>(search.m_reference.get())) {
        string->SetValue(text);
        return;
    }
    // The test whether a property is there needs no value, so the text may be unreadable here.
    // Then 0 is used, with the unit 1.
    const auto [value, unit, typed] =
        ReadSearchedNumber(text, property, core).value_or(SearchedNumber());
    const std::optional<LitPropNumber> number = LitPropNumber::Read(property, &core);
    if (!number) return;
    search.m_upper = LitClone(property);
    // For whole numbers, 4 gives the range 4 to 4, while 2.5 gives 3 to 2, which no number equals.
    // "Above 2.5" then tests above 2, and so begins with 3.
    const auto setRange = [&](double from, double to) {
        LitPropNumber::Write(*search.m_reference, from, &core);
        LitPropNumber::Write(*search.m_upper, to, &core);
    };
    // Between two whole numbers there is none: the range is empty.
    if (number->m_bWhole) return setRange(std::ceil(value), std::floor(value));

    // In the unit that is shown, two decimals say what is meant, or those that the panes show. Very
    // small numbers have a power of ten there, and one less.
    const int least = unit == 1 ? std::clamp(GetShownDecimals(property, core), 0, 2) : 2;
    // In lower case, so that E and e both mark the power of ten.
    const QString written = typed.toLower();
    const QString digits = written.section(u'e', 0, 0);
    // Only negative powers count; without one, or with a positive one, this is 0. "1.5e-7" gives
    // -7.
    const int power = std::min(written.section(u'e', 1).toInt(), 0);
    // Point and comma both count as a decimal mark. If both are there, the last one does:
    // "1,234.5" has one decimal.
    const qsizetype mark = std::max(digits.lastIndexOf(u'.'), digits.lastIndexOf(u','));
    const auto typedDecimals = int(mark < 0 ? 0 : digits.size() - 1 - mark);
    // More typed decimals narrow the range, fewer don't widen it. With a least of 2, "2.5" counts
    // as 2 decimals and "2.125" as 3.
    const int decimals = std::max(typedDecimals, power < 0 ? least - 1 : least);
    // Half a step of the last decimal, in the typed unit. "2.5" gives 0.005, so 2.495 to 2.505.
    // "2.5 cm", with 10 for a cm, gives 0.05 around 25. "1.5e-7" has one decimal and gives 5e-9,
    // so 1.45e-7 to 1.55e-7.
    const double half = 0.5 * unit * std::pow(10, power - decimals);
    setRange(value - half, value + half);
}

} // namespace

CLitDlgFindActor::CLitDlgFindActor(QWidget* frame) : CLitDialog(FIND_DIALOG, frame) {
    // Belongs to its frame, not to those who hold it for a moment.
    CLitObject::AddRef();
    m_nInitialFocusId = ID_TEXT;
}

// Controls

void CLitDlgFindActor::OnInitDialog() {
    auto* const grid = new QGridLayout(this);
    grid->setHorizontalSpacing(14);
    grid->setColumnStretch(FIND_CONDITION, 1);
    CreateCondition(*grid);
    CreateOptions(*grid);
    CreateSearchButtons(*grid);
    // An empty row below takes the spare height, so the controls stay together at the top.
    grid->setRowStretch(grid->rowCount(), 1);
}

void CLitDlgFindActor::CreateCondition(QGridLayout& grid) {
    // The handlers below run long after this method has returned. They capture the shared settings
    // object that this reference stands for, not a local one.
    CLitGUISettings& settings = CLitGUISettings::Instance();
    m_pText = NewControl<CLitHistoryCombo>(ID_TEXT);
    m_pText->setEditable(true);
    // Enter mustn't add entries by itself: Search puts the text into the history.
    m_pText->setInsertPolicy(QComboBox::NoInsert);
    // Completion could replace what is typed with an older entry.
    m_pText->setCompleter(nullptr);
    m_pText->LoadHistory(QStringLiteral("GuiSettings\\HistoryFolder"),
                         QStringLiteral("FindObjects"));
    connect(m_pText, &QComboBox::editTextChanged, this, [this] { EnableButtons(); });

    m_pProperties = NewControl<CLitComboBox>(ID_PROPERTY);
    m_pProperties->m_onChoice = [this, &settings](int) {
        // Stored before the operators are filled again, as another type of property can have other
        // operators.
        settings.SetFindObjectProperty(m_pProperties->currentData().toString());
        FillOperators();
    };
    m_pOperators = NewControl<CLitComboBox>(ID_OPERATOR);
    m_pOperators->setMaxVisibleItems(LIT_OPERATOR_PROPERTYFOUND + 2);
    m_pOperators->m_onChoice = [this, &settings](int) {
        settings.SetFindObjectOperator(m_pOperators->currentData().toInt());
        EnableButtons();
    };

    auto* const scope = NewControl<QComboBox>(ID_SCOPE);
    // The index is what the settings store and what the search takes as its scope. So the order
    // must stay that of LitActorSearch::Scope: visible 0, selection 1, all 2.
    for (const int text : {TEXT_FIND_IN_VISIBLE, TEXT_FIND_IN_SELECTION, TEXT_FIND_IN_ALL})
        scope->addItem(platform::text(text));
    // A stored number outside the list is brought to its nearer end: 7 selects the last entry.
    // This comes before the connection, so filling the list doesn't write the setting.
    scope->setCurrentIndex(std::clamp(settings.GetFindObjectApplyTo(), 0, scope->count() - 1));
    connect(scope, &QComboBox::currentIndexChanged,
            [&settings](int index) { settings.SetFindObjectApplyTo(index); });

    const std::pair<int, QComboBox*> rows[] = {{ID_TEXT_LABEL, m_pText},
                                               {ID_PROPERTY_LABEL, m_pProperties},
                                               {ID_OPERATOR_LABEL, m_pOperators},
                                               {ID_SCOPE_LABEL, scope}};
    for (int row = 0; const auto& [label, list] : rows) {
        list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        list->setMinimumContentsLength(LEAST_SEARCH_CHARACTERS);
        auto* const caption = new QLabel(GetText(label));
        caption->setBuddy(list);
        grid.addWidget(caption, row, FIND_LABELS);
        grid.addWidget(list, row++, FIND_CONDITION);
    }
}

void CLitDlgFindActor::CreateOptions(QGridLayout& grid) {
    grid.addWidget(new CStaticSeparator(GetText(ID_MATCHING)), 0, FIND_ACTIONS);
    grid.addWidget(new CStaticSeparator(GetText(ID_NON_MATCHING)), 4, FIND_ACTIONS);
    for (const FindOption& option : FIND_OPTIONS) {
        auto* const box = NewControl<QCheckBox>(option.m_nId, GetText(option.m_nId));
        // Set before the connection, so that loading the setting neither stores it again nor
        // switches off another box.
        box->setChecked((CLitGUISettings::Instance().*option.m_get)());
        // The entry may be captured by reference, as the table lives as long as the program.
        connect(box, &QCheckBox::toggled, this, [this, &option](bool on) {
            (CLitGUISettings::Instance().*option.m_set)(on);
            // Switching off the other box runs its own handler, which stores that setting too. It
            // ends there, since a box that goes off excludes nothing.
            if (on && option.m_nExcludes)
                FindControl<QCheckBox>(*this, option.m_nExcludes)->setChecked(false);
        });
        grid.addWidget(box, option.m_nRow, option.m_eColumn);
    }
}

void CLitDlgFindActor::CreateSearchButtons(QGridLayout& grid) {
    using enum LitActorSearch::Way;
    int row = 0;
    for (const auto& [id, way] :
         {std::pair(ID_NEXT, NEXT), {ID_PREVIOUS, PREVIOUS}, {ID_SEARCH_ALL, ALL}}) {
        auto* const button = NewControl<QPushButton>(id, GetText(id));
        connect(button, &QPushButton::clicked, this, [this, way = way] { Search(way); });
        grid.addWidget(button, row++, FIND_BUTTONS);
        // Enter in the dialog searches for the next match.
        button->setDefault(id == ID_NEXT);
    }
}

void CLitDlgFindActor::showEvent(QShowEvent* event) {
    // Qt sets the attribute once the window has been moved, so this place is for the first time
    // only. Later the dialog comes up where it was left.
    if (!testAttribute(Qt::WA_Moved)) move(parentWidget()->mapToGlobal(FIND_DIALOG_PLACE));
    CLitDialog::showEvent(event);
    // The next text that is typed replaces the old one.
    m_pText->lineEdit()->selectAll();
}

// Lists

void CLitDlgFindActor::OnVornicSwitch(bool after, CLitVornic* core) {
    // Between the two calls of a switch there is no document, and CanSearch returns false.
    m_pVornic = after ? core : nullptr;
    // The search holds references to objects of the former document, and a scope that means
    // nothing in the next one.
    m_search = {};
    if (after)
        core->GetPropertyManager()->AddObserver(this);
    else
        core->GetPropertyManager()->RemoveObserver(this);
    RequestLists();
}

void CLitDlgFindActor::Update(std::uint32_t) {
    if (!IsUpdateWanted()) return;
    // Cleared before filling, so that a request made meanwhile isn't lost.
    SetUpdateMask(0);
    // The properties come first: the operators depend on which one is chosen.
    FillProperties();
    FillOperators();
}

void CLitDlgFindActor::AddPropertyItem(const LitRef<CLitProperty>& property) {
    // The list shows just what the set has accepted, so GetChosenProperty can find an entry's
    // property by its name.
    if (m_offered->AddProperty(property))
        m_pProperties->addItem(property->GetLabelAndName(), property->GetName());
}

void CLitDlgFindActor::FillProperties() {
    m_pProperties->clear();
    m_offered->RemoveAll();
    if (!m_pVornic) return;

    m_pProperties->AddCaption(platform::text(TEXT_FIND_PROPERTIES));
    const CLitPropertySet& catalogue = m_pVornic->GetBOMManager()->GetPropertyCatalogue();
    // A property that the catalogue doesn't have, or that is hidden or not saved, is left out.
    for (const char16_t* const key : {u"Actor.Name", u"Actor.ToolTip", u"Actor.BomId"})
        if (CLitProperty* const property = catalogue.FindPropertyByName(key);
            property && property->IsVisible() && property->ShouldSave())
            AddPropertyItem(property);

    m_pProperties->AddCaption(platform::text(TEXT_FIND_META_PROPERTIES));
    const auto& definitions = m_pVornic->GetPropertyManager()->GetDefinitions();
    for (const auto& [name, definition] : definitions)
        if (definition->IsVisible() && IsSearchableType(definition->GetType()))
            AddPropertyItem(definition->CreateProperty());
    if (definitions.empty()) {
        m_pProperties->addItem(u'(' + platform::text(TEXT_FIND_NONE) + u')');
        // The entry only says that there are none, so it can't be chosen.
        m_pProperties->SetItemSelectable(m_pProperties->count() - 1, false);
    }

    m_pProperties->FitDroppedWidth(WIDEST_PROPERTY_LIST);
    // The stored property may not exist in this document. Index 0 is a caption and no property, so
    // the selection is validated afterwards.
    if (!m_pProperties->SelectByItemData(CLitGUISettings::Instance().GetFindObjectProperty()))
        m_pProperties->setCurrentIndex(0);
    m_pProperties->ValidateSelection();
}

const CLitProperty* CLitDlgFindActor::GetChosenProperty() const {
    const QString key = m_pProperties->currentData().toString();
    // Entries without a property have no key. The result belongs to m_offered, and is good only
    // until the lists are filled again.
    return key.isEmpty() ? nullptr : m_offered->FindPropertyByName(key);
}

void CLitDlgFindActor::FillOperators() {
    m_pOperators->clear();
    if (const CLitProperty* const property = GetChosenProperty()) {
        // The stored operator is passed along, so it can stay chosen when the property changes.
        m_pOperators->setCurrentIndex(
            FillOperatorCombo(*m_pOperators, CLitOperatorsByType::GetOperators(*property),
                              CLitGUISettings::Instance().GetFindObjectOperator()));
        m_pOperators->ValidateSelection();
    }
    // Needed without a property too, as the list of operators is empty then.
    EnableButtons();
}

// Searching

void CLitDlgFindActor::EnableButtons() {
    for (const int id : {ID_NEXT, ID_PREVIOUS, ID_SEARCH_ALL})
        FindControl(*this, id)->setEnabled(CanSearch());
}

bool CLitDlgFindActor::CanSearch() {
    // The controls that are read below exist only once the dialog has been created.
    Create();
    if (!m_pVornic) return false;
    // Whether a property is there can be tested without a value, so an empty text will do.
    if (CLitGUISettings::Instance().GetFindObjectOperator() == LIT_OPERATOR_PROPERTYFOUND)
        return true;
    const QString text = GetTypedLine(*m_pText->lineEdit());
    const CLitProperty* const property = GetChosenProperty();
    // Without a property any text is enough here; Search itself stops when none is chosen.
    const bool isText = !property || dynamic_cast<const CLitPropString*>(property);
    return isText ? !text.isEmpty() : bool(ReadSearchedNumber(text, *property, *m_pVornic));
}

void CLitDlgFindActor::Search(LitActorSearch::Way way) {
    const CLitUIManager* const frame = CLitUIManager::FindAbove(this);
    auto* const tree =
        frame ? dynamic_cast<CLitSelectionGroupsTreeCtrl*>(frame->m_pAssemblyTree) : nullptr;
    // A search that is still running isn't entered again, as both would use the same m_search.
    if (!tree || m_bSearching || !CanSearch()) return;
    const QScopedValueRollback searching(m_bSearching, true);
    // Must come before the property is fetched: filling the lists empties m_offered, which the
    // pointer comes from.
    Update(0);
    const CLitProperty* const property = GetChosenProperty();
    if (!property) return;

    const QString text = GetTypedLine(*m_pText->lineEdit());
    // The history gets the text without outer blanks, but the search first takes it as it was
    // typed. So the field is set to the full text again below.
    m_pText->AddToHistory(text.trimmed());
    m_pText->SaveHistory();
    m_pText->setEditText(text);

    const CLitGUISettings& settings = CLitGUISettings::Instance();
    // Only the condition is set anew. The same m_search is used for each click, so its remembered
    // scope lets the next step go on from the last.
    m_search.m_nOperator = m_pOperators->currentData().toInt();
    m_search.m_nScope = settings.GetFindObjectApplyTo();
    for (const FindOption& option : FIND_OPTIONS)
        m_search.*option.m_pMember = (settings.*option.m_get)();
    const auto finds = [&](const QString& searched) {
        SetSearchedValue(m_search, *property, searched, *m_pVornic);
        return m_search.Run(*tree, way);
    };
    if (finds(text)) return;
    // A blank at the end is easily copied along, and not seen. The next step goes on without it.
    if (const QString bare = text.trimmed(); bare != text && !bare.isEmpty()) {
        // The field changes even if this search fails too, so the next click begins with the
        // shorter text.
        m_pText->setEditText(bare);
        if (finds(bare)) return;
    }
    // A search for the mere presence of a property can have no text; the message then names the
    // property.
    const QString sought = text.isEmpty() ? property->GetLabel() : text.trimmed();
    platform::tell(platform::text(TEXT_NOT_FOUND, {sought}), platform::PromptIcon::Information);
}
