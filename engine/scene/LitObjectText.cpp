/*
 * Looks up a property by its key and turns its value into text, with units only for float
 * quantities.
 */
#include "engine/scene/LitObjectText.h"

#include "engine/document/LitPropertyText.h"
#include "engine/scene/LitModifiable.h"
#include "Fennix/LitPropIDServer.h"
#include "Fennix/LitPropNumerical.h"
#include "Fennix/LitUnitManager.h"

QString GetPropertyValueText(const CLitModifiable& object, QStringView key,
                             const CLitUnitManager* units) {
    const LitRef<CLitProperty> property =
        object.GetPropertyById(CLitPropIDServer::Instance().GetID(key));
    // A missing property casts to null as well, and so takes the path without units.
    const bool quantity = dynamic_cast<const CLitPropNumerical<float>*>(property.get());
    return quantity && units ? units->FormatFloatProperty(property.get(), true)
                             : GetPropertyDisplayText(property.get());
}
