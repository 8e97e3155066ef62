/*
 * Writes a group and, through the children's own SaveXML, everything below it as nested XML
 * elements. A group that refers to another document ends after its own attributes and tracks.
 */
#include "engine/scene/LitKAssyGroup.h"
#include "engine/storage/LitSaveContext.h"
#include "Fennix/LitXml.h"

void CLitKAssyGroup::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    // A hidden group with a shown descendant is still written, because the descendant's element
    // needs it as a parent.
    if (context && context->m_bVisibleOnly && !IsDisplayed() && !HasShownDescendant()) return;
    WriteGroupElement(parent, context, false);
}

void CLitKAssyGroup::WriteGroupElement(const platform::XmlElement& parent, CLitSaveContext* context,
                                       bool plain) {
    // Documents know the classes that don't depend on one.
    QString name = plain ? QStringLiteral("CLitKAssyGroup") : GetClassName();
    // Takes out the K at index 4, so CLitKAssyGroup is stored as CLitAssyGroup.
    if (name.startsWith(QLatin1String("CLitKAssy"))) name.remove(4, 1);
    const platform::XmlElement element = XmlAppendElement(parent, name);
    XmlSetAttribute(element, "Ident", GetName());
    WriteNeutralVisibility(element);

    // An instance of another document is stored by its reference alone.
    const bool embeds = !context || context->m_bEmbed;
    // Without a context everything is embedded, so a reference needs a context that turns
    // embedding off.
    const bool isReference = m_pVornic && !plain && !embeds && !GetInstanceOfPath().isEmpty();
    if (!m_pVornic || isReference) {
        const QString path = GetSavedInstancePath(context);
        if (!path.isEmpty()) XmlSetAttribute(element, "IsInstanceOf", path);
    }
    XmlSetAttribute(element, "NodeType", m_nNodeType);
    SaveNeutral(element, context);
    SaveTracks(element, context);
    if (isReference) return;
    for (CLitAssyNode& child : GetChildren())
        child.SaveXML(element, context);
}

QString CLitKAssyGroup::GetSavedInstancePath(const CLitSaveContext*) const {
    return GetInstanceOfPath();
}
