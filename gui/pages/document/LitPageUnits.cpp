/*
 * Shows and stores how lengths, angles, areas and volumes are displayed, for the open document or
 * for the default preferences. The outer page makes one inner page for each entry of QUANTITIES,
 * passes document and context on to it, and puts it in a tab. Loading reads a CLitUnit through the
 * entry's getter; saving writes it back through the setter, rescales the rounding step for lengths
 * and tells the observers. The outer page remembers the length's model unit, so that areas and
 * volumes that agree with it follow an edit. Document and context have to be set before values are
 * loaded or saved.
 */
#include "gui/pages/document/LitPageUnits.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "engine/storage/io/LitIOManager.h"
#include "gui/controls/dialogs/LitDialog.h"
#include "gui/controls/frame/LitTabWnd.h"
#include "gui/pages/LitPageRegistrar.h"
#include "platform/Texts.h"

#include <algorithm>
#include <utility>

namespace {

constexpr int UNITS_DIALOG = 14143, UNITS_CAPTION = 13587, UNITS_ICON = 14151;
constexpr int QUANTITY_DIALOG = 14152, QUANTITY_MARGIN = 12;
constexpr int MOST_DECIMALS = 6;

using UnitSettings = CLitUnitManagerPropSet;
// The length must stay first, because the outer page takes the front page as the one whose model
// unit the others follow. The angle alone sets m_bAngle, which gives it its own list of units and
// locks its model unit.
const CLitPageUnits::Quantity QUANTITIES[] = {
    {10007, &UnitSettings::GetLengthUnit, &UnitSettings::SetLengthUnit},
    {10008, &UnitSettings::GetAngleUnit, &UnitSettings::SetAngleUnit, true},
    {10034, &UnitSettings::GetAreaUnit, &UnitSettings::SetAreaUnit},
    {10035, &UnitSettings::GetVolumeUnit, &UnitSettings::SetVolumeUnit}};

const CLitPageRegistrar s_unitsPage(LitPropertiesPlace::Units, LitPageKey::Units,
                                    CLitPageRegistrar::Make<CLitPageUnitsSystem, LIT_PAGES_UNITS>);

/// Their values are their places.
LitPageRow::Items NumberItems(std::initializer_list<int> texts) {
    LitPageRow::Items items;
    // The value is the size before the push, so {10006, 10014, 10015} becomes 0, 1 and 2. As this
    // number ends up in m_nRange, reordering the texts would give units already stored another
    // meaning.
    for (const int text : texts)
        items.push_back({double(items.size()), platform::text(text)});
    return items;
}

} // namespace

CLitPageUnits::CLitPageUnits(const Quantity& quantity)
    : CLitPageVornic(QUANTITY_DIALOG, quantity.m_nCaption), m_quantity(quantity) {
    const Row::Items units =
        quantity.m_bAngle ? NumberItems({10006, 10014, 10015})
                          : NumberItems({10012, 10013, 10000, 10001, 10002, 10003, 10004, 10005});
    Row::Items decimals;
    for (int count = 0; count <= MOST_DECIMALS; ++count)
        decimals.push_back({double(count), QString::number(count)});
    // A separator's value is its character code, 46 for the dot, which SaveValues casts back to
    // char.
    AddRows({
        Row::Heading(ID_OUTPUT_HEADING),
        Row::Choice(ID_UNIT, {}, units).Labelled(GetPageTitle()),
        Row::Choice(ID_DECIMALS, {}, decimals),
        Row::Choice(ID_SEPARATOR, {}, {{'.', "."}, {',', ","}, {';', ";"}}),
        Row::Choice(ID_SHOW_NAME, {}, NumberItems({14082, 14083, 14084})),
        Row::Heading(ID_INPUT_HEADING),
        Row::Choice(ID_MODEL_UNIT, {}, units).EnabledIf([this] { return !m_quantity.m_bAngle; }),
    });
    setContentsMargins(QUANTITY_MARGIN, QUANTITY_MARGIN, QUANTITY_MARGIN, QUANTITY_MARGIN);
}

// The step to which saved geometry is rounded counts in the unit shown: it stays as long as it is,
// also when the model turns out to be in another unit.
static void KeepAccuracy(CLitIOManagerPropSet& settings, CLitUnit before, const CLitUnit& unit) {
    // Both units now share the new model unit, so only the shown unit differs between the two
    // conversions: a step of 0.5 shown in cm becomes 5 in mm. The parameter is a copy, and the
    // caller's unit stays as it was.
    before.SetRangeLitToSI(unit.GetRangeLitToSI());
    const double step = before.ConvertBack(settings.GetIOReduceAccuracyValue());
    settings.SetIOReduceAccuracyValue(float(unit.ConvertValue(step)));
}

// In the defaults context the preferences win even if a document is set. Loading and saving both
// do nothing on null.
CLitUnitManagerPropSet* CLitPageUnits::GetUnitSettings() const {
    if (GetContext() == LitPageContext::Defaults) return &CLitVornicPreferences::GetInstance();
    return GetContext() == LitPageContext::Document && GetVornic() ? GetVornic()->GetUnitManager()
                                                                   : nullptr;
}

void CLitPageUnits::LoadValues() {
    const CLitUnitManagerPropSet* const settings = GetUnitSettings();
    if (!settings) return;
    const CLitUnit unit = (settings->*m_quantity.m_get)();
    SetValue(ID_UNIT, double(unit.m_nRange));
    SetValue(ID_DECIMALS, double(unit.m_nPrecision));
    SetValue(ID_SEPARATOR, double(unit.m_cSeparator));
    SetValue(ID_SHOW_NAME, double(unit.m_nShowName));
    SetValue(ID_MODEL_UNIT, double(unit.GetRangeLitToSI()));
}

void CLitPageUnits::SaveValues() {
    CLitUnitManagerPropSet* const settings = GetUnitSettings();
    if (!settings) return;
    const CLitUnit before = (settings->*m_quantity.m_get)();
    // Starting from the stored unit keeps what the page doesn't show, such as m_nType, which is
    // tested below.
    CLitUnit unit = before;
    unit.m_nRange = GetValue(ID_UNIT).toInt();
    unit.m_nPrecision = GetValue(ID_DECIMALS).toInt();
    unit.m_cSeparator = char(GetValue(ID_SEPARATOR).toInt());
    unit.m_nShowName = GetValue(ID_SHOW_NAME).toInt();
    unit.SetRangeLitToSI(GetValue(ID_MODEL_UNIT).toInt());
    // The model's unit is compared on its own, so that a change of it alone counts too. The flag
    // is set before the early return, because the outer page asks for it after each save.
    m_bChangedUnit = unit != before || unit.GetRangeLitToSI() != before.GetRangeLitToSI();
    if (!m_bChangedUnit) return;
    (settings->*m_quantity.m_set)(unit);
    if (unit.m_nType == CLitUnit::LIT_UNIT_LENGTH) {
        if (GetContext() == LitPageContext::Defaults)
            KeepAccuracy(CLitVornicPreferences::GetInstance(), before, unit);
        else
            KeepAccuracy(*GetVornic()->GetIOManager(), before, unit);
    }
    // Settings that aren't a unit manager fail the cast and are skipped. The notice follows the
    // setter, so an observer that asks the manager finds the new unit.
    if (auto* const manager = dynamic_cast<CLitUnitManager*>(settings))
        manager->Send(&CLitIObsUnit::OnUnitChanged, manager, &unit);
}

// When the length goes from 0 to 2, an area at 0 becomes 2, while one that the user has set to 1
// stays. The length's own page is called as well, but already holds the new value and doesn't
// match.
void CLitPageUnits::FollowModelUnit(const QVariant& former, const QVariant& unit) {
    if (!m_quantity.m_bAngle && GetValue(ID_MODEL_UNIT) == former) SetValue(ID_MODEL_UNIT, unit);
}

CLitPageUnitsSystem::CLitPageUnitsSystem() : CLitPageVornic(UNITS_DIALOG, UNITS_CAPTION) {
    SetPageIconId(UNITS_ICON);
    for (const CLitPageUnits::Quantity& quantity : QUANTITIES) {
        CLitPageUnits* const page = m_quantities.emplace_back(new CLitPageUnits(quantity));
        // The Qt parent deletes the page; the vector only points to it.
        page->setParent(this);
        page->m_onEdited = [this] { OnQuantityEdited(); };
    }
    AddRows({Row::Custom(ID_TABS, [this] { return CreateTabs(); }).Grows()});
}

QWidget* CLitPageUnitsSystem::CreateTabs() {
    auto* const tabs = new CLitTabWnd(this);
    tabs->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    const auto* const dialog = dynamic_cast<CLitDialog*>(window());
    // The place to remember is set before the tabs are added, and the selection is restored after
    // them, when there are pages to select.
    if (dialog && !dialog->GetStateName().isEmpty())
        tabs->GetStackedWnd().RememberPage(dialog->GetStateName(), QStringLiteral("ActiveTab"));
    for (CLitPageUnits* const page : m_quantities)
        tabs->AddWindowPage(page);
    tabs->RestoreSelection();
    return tabs;
}

void CLitPageUnitsSystem::OnQuantityEdited() {
    const QVariant unit = m_quantities.front()->GetValue(CLitPageUnits::ID_MODEL_UNIT);
    // The new unit is stored before the pages are told. Should their SetValue report an edit in
    // turn, former and new are equal by then and no second round starts.
    if (const QVariant former = std::exchange(m_modelUnit, unit); former != unit)
        for (CLitPageUnits* const page : m_quantities)
            page->FollowModelUnit(former, unit);
    OnEdited();
}

void CLitPageUnitsSystem::SetVornic(CLitVornic* core) {
    CLitPageVornic::SetVornic(core);
    for (CLitPageUnits* const page : m_quantities)
        page->SetVornic(core);
}

void CLitPageUnitsSystem::SetContext(LitPageContext context) {
    CLitPageVornic::SetContext(context);
    for (CLitPageUnits* const page : m_quantities)
        page->SetContext(context);
}

void CLitPageUnitsSystem::LoadValues() {
    for (CLitPageUnits* const page : m_quantities)
        page->LoadValues();
    // Taken after loading, so that the first edit is compared with the loaded unit and not with an
    // empty value.
    m_modelUnit = m_quantities.front()->GetValue(CLitPageUnits::ID_MODEL_UNIT);
}

void CLitPageUnitsSystem::SaveValues() {
    for (CLitPageUnits* const page : m_quantities)
        page->SaveValues();
    // Refreshing waits until each page has saved, so the annotations are redone once and with the
    // new units together.
    if (GetVornic() && std::ranges::any_of(m_quantities, &CLitPageUnits::HasChangedUnit))
        GetVornic()->GetSceneManager()->RefreshUnitAnnotations();
}
