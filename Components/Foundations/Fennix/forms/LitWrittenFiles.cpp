/*
 * Finds the file that goes along with a property by its dynamic type; null fails both casts and so
 * gives an empty text.
 */
#include "Fennix/forms/LitWrittenFiles.h"

#include "Fennix/property/LitPropLink.h"
#include "Fennix/property/LitPropString.h"

QString GetFileAlong(const CLitProperty* value) {
    if (const auto* const path = dynamic_cast<const CLitPropPath*>(value)) return path->GetValue();
    const auto* const link = dynamic_cast<const CLitProp<CLitLink>*>(value);
    return link && link->GetValue().m_bResourcePack ? GetLinkedFile(link->GetValue()) : QString();
}
