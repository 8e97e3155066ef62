/*
 * Chooses the kind of row that edits a property by testing the property's dynamic type, and
 * returns a function that makes such a row. The first test that matches wins, so their order is
 * part of the logic. The property isn't kept or changed, and the row comes from the builder
 * without it.
 */
#include "gui/panels/properties/rows/LitPropRowBuilders.h"

#include "engine/views/navigation/LitPropVertical.h"
#include "Fennix/property/LitPropAction.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropDateTime.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropEnumString.h"
#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropLogFont.h"
#include "gui/panels/properties/rows/LitPropItemButtons.h"
#include "gui/panels/properties/rows/LitPropItemDialogs.h"
#include "gui/panels/properties/rows/LitPropItemEdit.h"
#include "gui/panels/properties/rows/LitPropItemEnum.h"
#include "gui/panels/properties/rows/LitPropNumber.h"

namespace {

// Each instance has the signature of LitPropRowBuilder, so its address can be returned.
template <class Item>
LitRef<CLitPropItem> BuildRow() {
    return LitMake<Item>();
}

// Also true for types derived from Property.
template <class Property>
bool IsA(const CLitProperty& property) {
    return dynamic_cast<const Property*>(&property);
}

} // namespace

// Derived types come before their bases.
LitPropRowBuilder FindRowBuilder(const CLitProperty& property) {
    if (IsA<CLitPropVertical>(property)) return BuildRow<CLitPropItemVertical>;
    if (IsA<CLitPropEnum>(property)) return BuildRow<CLitPropItemEnum>;
    // No document is needed: the unit changes the numbers that are shown, not whether there is a
    // range.
    if (const auto number = LitPropNumber::Read(property, nullptr))
        return number->m_range ? BuildRow<CLitPropItemSliderEdit> : BuildRow<CLitPropItemEdit>;
    if (IsA<CLitPropColor>(property)) return BuildRow<CLitColorProp2>;
    if (IsA<CLitPropLogFont>(property)) return BuildRow<CLitPropItemFont>;
    if (IsA<CLitPropPath>(property)) return BuildRow<CLitPropItemFile>;
    if (IsA<CLitProp<CLitLink>>(property)) return BuildRow<CLitPropItemLink>;
    if (IsA<CLitPropEnumString>(property)) return BuildRow<CLitPropItemEnumString>;
    if (const auto* const text = dynamic_cast<const CLitPropString*>(&property)) {
        // Text on a single line shares the edit row with numbers that have no range.
        if (!text->IsMultiLine()) return BuildRow<CLitPropItemEdit>;
        return text->IsLinkedText() ? BuildRow<CLitPropItemMultiLinkedText>
                                    : BuildRow<CLitPropItemMultiString>;
    }
    if (IsA<CLitPropAction>(property)) return BuildRow<CLitPropItemAction>;
    if (IsA<CLitProp<bool>>(property)) return BuildRow<CLitPropItemBool>;
    if (IsA<CLitProp<QDateTime>>(property)) return BuildRow<CLitPropItemTime>;
    // No test matched, so callers must check for null before they call the builder.
    return nullptr;
}
