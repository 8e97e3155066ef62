/*
 * Compares two actors property by property, by the identifiers that the source lists, and joins
 * the names of those that differ; an empty result means that no difference was found.
 */
#pragma once

#include "engine/scene/actor/LitActor.h"
#include "Fennix/property/LitPropertySet.h"

#include <QRegularExpression>

/// Names of the properties whose values differ, but for those that pasting changes or that are
/// computed anew.
inline std::string ListPastedDifferences(const CLitActor& source, const CLitActor& copy) {
    std::vector<CLitProperty*> values;
    const LitRef<CLitPropertySet> set = source.CreatePropertySet();
    set->GetProperties(values);
    // Matched anywhere in a name unless anchored: Length counts just at the start, Anchor in the
    // middle too.
    const QRegularExpression changed("Anchor|^Length|Text.Position|"
                                     "Actor.(Name|ToolTip|Location|Prop)|Callout2D|Widget.(Top|"
                                     "Left|Depth)");
    QStringList names;
    for (const CLitProperty* const listed : values) {
        const LitRef<CLitProperty> value = source.GetPropertyById(listed->GetID());
        const LitRef<CLitProperty> other = copy.GetPropertyById(listed->GetID());
        // Properties that aren't saved are passed over; one that only the copy has isn't noticed,
        // as the list comes from the source.
        if (value && value->ShouldSave() && !value->GetName().contains(changed) &&
            !value->IsEqual(other.get()))
            names << value->GetName();
    }
    return names.join(u' ').toStdString();
}
