/*
 * Works out the cells and captions of the bill of materials. GetCell answers for quantity,
 * description and identifier by rules of their own and hands other keys to MakePropertyCell, which
 * compares the values of the line's parts. Headers and rows pick their columns by the same test,
 * IsShownColumn, and so stay aligned. That test rests on the captions, which come from the column
 * itself, fixed texts, the document's definitions or a catalogue that is filled on demand.
 */
#include "engine/bom/LitBOMInfo.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/bom/LitNumberedParts.h"
#include "engine/document/core/LitPropertyText.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitKPropertyManager.h"
#include "engine/document/managers/LitKUnitManager.h"
#include "engine/factories/LitPropertyCatalogue.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitCadPart.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitSameNumber.h"

#include "platform/Texts.h"

#include <algorithm>

namespace {

constexpr int TEXT_BOM_QUANTITY = 11444;
constexpr int TEXT_BOM_DESCRIPTION = 11445;

const CLitKAssyGroup* GetFirstPart(const CLitBOMItem* item) {
    if (!item || item->IsEmpty()) return nullptr;
    return dynamic_cast<CLitKAssyGroup*>(item->GetList().front());
}

// An object that isn't an assembly group counts as one, and so does each handle. With three groups
// of which two count, one other object and two handles, the result is 2 + 1 + 2 = 5.
std::size_t CountThings(const CLitBOMItem& item) {
    LitNumberedParts parts;
    const auto counts = [&parts](const CLitModifiable* object) {
        const auto* const group = dynamic_cast<const CLitKAssyGroup*>(object);
        return !group || parts.Counts(*group);
    };
    return std::size_t(std::ranges::count_if(item.GetList(), counts)) + item.GetHandles().size();
}

/// Flags and marks don't count: a copied part has the value of its source.
bool HasSameValue(const CLitProperty& first, const CLitProperty& other) {
    if (first.IsChanged() == other.IsChanged() && LitIsSameNumber(first, other)) return true;
    // The comparison works on a clone that takes its base data from the first property, so that a
    // difference there can't make equal values look unequal and the part's own property stays
    // untouched.
    const LitRef<CLitProperty> value = LitClone(other);
    value->CopyBase(first);
    return first.IsEqual(value.get());
}

/// The area or volume of what counts once. Only solids have one: a part has theirs together.
LitRef<CLitProperty> FindWholeSize(CLitKAssyGroup& object, std::int32_t id) {
    // An object that is neither a CAD part nor inside a numbered whole falls back to its own
    // property. Otherwise the sizes of the solids are added up, and the result is null if none has
    // one.
    CLitKAssyGroup* const part = LitIsCadPart(object) ? &object : LitNumberedParts::Find(object);
    if (!part) return FindShownProperty(object, id);
    LitRef<CLitPropNumerical<float>> whole;
    for (const CLitActor* const each : LitNumberedParts::ListSolids(*part)) {
        const LitRef<CLitProperty> property = FindShownProperty(*each, id);
        const auto* const size = dynamic_cast<const CLitPropNumerical<float>*>(property.get());
        if (!size) continue;
        if (!whole) {
            whole = LitClone(*size);
            continue;
        }
        // Solids of 2.0 and 3.5 give 5.5. The sum is marked as changed just when both operands
        // were, so one unmarked solid leaves the whole sum unmarked.
        const bool isKnown = whole->IsChanged() && size->IsChanged();
        whole->SetValue(whole->GetValue() + size->GetValue());
        whole->SetChanged(isKnown);
    }
    return whole;
}

/// What the parts that have the property agree on.
CLitBOMCell MakePropertyCell(const CLitBOMItem& item, const QString& key, bool commonRoot,
                             const CLitUnitManager* units) {
    const std::int32_t id = CLitPropIDServer::Instance().GetID(key);
    CLitBOMCell cell{{}, {}, key};
    const bool isSize = key == u"Actor.Prop.Area" || key == u"Actor.Prop.Volume";
    LitNumberedParts parts;
    LitRef<CLitProperty> first;
    for (CLitModifiable* const part : item.GetList()) {
        auto* const sized = isSize ? dynamic_cast<CLitKAssyGroup*>(part) : nullptr;
        // The size found for one part is that of its whole, so further parts of the same whole are
        // passed over.
        if (sized && !parts.Counts(*sized)) continue;
        const LitRef<CLitProperty> property =
            sized ? FindWholeSize(*sized, id) : FindShownProperty(*part, id);
        // A part that lacks the property doesn't count as a difference and can't empty the cell.
        if (!property) continue;
        if (!first) {
            first = property;
            cell = LitMakeBOMCell(first.get(), key, units);
            continue;
        }
        if (HasSameValue(*first, *property)) continue;
        const auto* const text = dynamic_cast<CLitPropString*>(property.get());
        const bool isChoice = dynamic_cast<CLitPropEnumString*>(property.get());
        // Texts of an enumeration are choices, so a shared beginning of two of them isn't shown as
        // a common root.
        if (!commonRoot || !text || isChoice) return {{}, {}, key};
        const QStringView root = cell.m_Text;
        // The text shrinks to the prefix shared so far: "M8x20" and "M8x35" leave "M8x", and a
        // further "M6" leaves "M". The length is worked out before truncating, while the view is
        // still valid.
        cell.m_Text.truncate(std::ranges::mismatch(root, text->GetValue()).in1 - root.begin());
    }
    return cell;
}

/// A column without a caption shows a property that the document doesn't have.
bool IsShownColumn(const CLitKBOMManager& bom, const CLitColumnTreePropSet& column) {
    return !column.GetName().isEmpty() && !bom.GetColumnLabel(column).isEmpty();
}

const CLitMetaPropertyDef* FindDocumentDefinition(const CLitVornic* core, const QString& name) {
    const CLitKPropertyManager* const definitions = core ? core->GetPropertyManager() : nullptr;
    return definitions ? definitions->FindDefinition(name) : nullptr;
}

} // namespace

QString CLitKBOMManager::GetItemBomId(const CLitBOMItem* item) {
    const CLitKAssyGroup* const part = GetFirstPart(item);
    return part ? part->GetBomId() : QString();
}

QString CLitKBOMManager::GetItemDescription(const CLitBOMItem* item) const {
    const CLitKAssyGroup* const part = GetFirstPart(item);
    return part ? GetLineDescription(*part) : QString();
}

QString CLitKBOMManager::GetLineDescription(const CLitKAssyGroup& firstPart) const {
    const QString name = GetBOMInfo().GetGroupOfLine(firstPart).m_name;
    if (!name.isEmpty()) return name;
    // Without a given name, a part that belongs to a numbered whole is described by the name of
    // that whole, and another part by its own.
    const CLitKAssyGroup* const whole = LitNumberedParts::Find(firstPart);
    return whole ? LitNumberedParts::GetNameOfWhole(*whole)
                 : LitNumberedParts::GetNameOf(firstPart);
}

CLitBOMCell CLitKBOMManager::GetCell(const CLitBOMItem* item, const QString& key,
                                     bool commonRoot) const {
    // A null line has the quantity 1. The three keys handled first cope with null themselves, and
    // other keys get an empty cell.
    if (key == LIT_BOM_QUANTITY) return {QString::number(item ? CountThings(*item) : 1), {}, key};
    if (key == LIT_BOM_DESCRIPTION) return {GetItemDescription(item), {}, key};
    if (key == LIT_BOM_ID) return {GetItemBomId(item), {}, key};
    if (!item) return {{}, {}, key};
    return MakePropertyCell(*item, key, commonRoot,
                            m_pVornic ? m_pVornic->GetUnitManager() : nullptr);
}

void CLitKBOMManager::FillHeaderCells(CLitListBOMCell& cells) const {
    for (const CLitColumnTreePropSet* const column : GetColumns())
        if (IsShownColumn(*this, *column))
            cells.push_back({GetColumnLabel(*column), {}, column->GetName()});
}

void CLitKBOMManager::FillRowCells(const CLitBOMItem* item, CLitListBOMCell& cells) const {
    for (const CLitColumnTreePropSet* const column : GetColumns())
        if (IsShownColumn(*this, *column))
            cells.push_back(GetCell(item, column->GetName(), column->GetCommonRoot()));
}

QString CLitKBOMManager::GetColumnLabel(const CLitColumnTreePropSet& column) const {
    const QString label = column.GetLabel();
    return label.isEmpty() ? GetKeyLabel(column.GetName()) : label;
}

QString CLitKBOMManager::GetColumnLabel(QStringView key) const {
    const CLitColumnTreePropSet* const column = FindColumn(key);
    return column ? GetColumnLabel(*column) : QString();
}

QString CLitKBOMManager::GetKeyLabel(const QString& key) const {
    if (key == LIT_BOM_QUANTITY) return platform::text(TEXT_BOM_QUANTITY);
    if (key == LIT_BOM_DESCRIPTION) return platform::text(TEXT_BOM_DESCRIPTION);
    // Such a property has a caption just where the document defines it. Without a definition the
    // caption is empty, and IsShownColumn then hides the column.
    if (IsMetaPropertyName(key)) {
        const CLitMetaPropertyDef* const definition = FindDocumentDefinition(m_pVornic, key);
        return definition ? definition->GetLabel(platform::textLanguage()) : QString();
    }
    const CLitProperty* const property = GetPropertyCatalogue().FindPropertyByName(key);
    return property ? property->GetLabel() : QString();
}

// Callers get a reference to a set that is created once and kept. An empty set is filled again at
// the next call, so asking too early does no lasting harm.
const CLitPropertySet& CLitKBOMManager::GetPropertyCatalogue() const {
    if (!m_pPropertyCatalogue) m_pPropertyCatalogue = LitMake<CLitPropertySet>();
    // It stays empty until the core has its object server.
    if (m_pPropertyCatalogue->GetCount() == 0)
        FillActorPropertyCatalogue(m_pPropertyCatalogue.get(), m_pVornic);
    return *m_pPropertyCatalogue;
}

bool CanUseCommonRoot(const CLitVornic* core, const CLitProperty* property) {
    if (!property) return false;
    const QString& key = property->GetName();
    if (key == LIT_BOM_DESCRIPTION || key == LIT_BOM_QUANTITY || key == LIT_BOM_ID) return false;
    // Ordinary properties are judged by their class, those with a document definition by the type
    // named there, in which case doesn't matter: "string" passes like "String". Without a core
    // there is no definition, and the answer is false.
    if (!IsMetaPropertyName(key)) return dynamic_cast<const CLitPropString*>(property);
    const CLitMetaPropertyDef* const definition = FindDocumentDefinition(core, key);
    return definition && definition->GetType().compare(u"String", Qt::CaseInsensitive) == 0;
}
