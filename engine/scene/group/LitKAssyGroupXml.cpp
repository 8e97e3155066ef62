#include "engine/document/core/LitVornic.h"
#include "engine/document/managers/LitLoadOnDemandManager.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/group/LitKAssyGroup.h"
#include "engine/scene/group/LitLinkedDocuments.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitPresentState.h"
#include "engine/storage/io/LitSaveContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/net/LitURI.h"

#include <QDir>

namespace {

// The file that references of the group and its children are relative to; empty for the document.
QString GetInstanceBasePath(const CLitAssyGroup* group) {
    if (!group) return {};
    if (QString resolved = group->GetAbsoluteInstanceOfPath(); !resolved.isEmpty()) return resolved;
    const QString base = GetInstanceBasePath(group->GetParent());
    const QString reference = group->GetInstanceOfPath();
    return reference.isEmpty() ? base : CLitURI(base).Combine(CLitURI(reference));
}

/// Who inserts a product gives its full path. What lies with the document is named by the way
/// there, so that both can be moved together; empty for all else.
QString FindWayToInserted(const CLitAssyGroup& group, const QString& document) {
    const QString path = group.GetAbsoluteInstanceOfPath();
    if (!group.IsInstanceResolved() || group.GetInstanceOfPath() != path) return {};
    const QString file = LitGetRealPath(path), folder = LitGetRealPath(CLitIO::GetFolder(document));
    return LitIsInFolder(file, folder) ? QDir(folder).relativeFilePath(file) : QString();
}

} // namespace

void CLitKAssyGroup::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    if (context && context->m_bVisibleOnly && !IsDisplayed() && !HasShownDescendant()) return;
    WriteGroupElement(parent, context, false);
}

void CLitKAssyGroup::WriteGroupElement(const platform::XmlElement& parent, CLitSaveContext* context,
                                       bool plain) {
    // Documents know the classes that don't depend on one.
    QString name = plain ? QStringLiteral("CLitKAssyGroup") : GetClassName();
    if (name.startsWith(QLatin1String("CLitKAssy"))) name.remove(4, 1);
    const platform::XmlElement element = XmlAppendElement(parent, name);
    XmlSetAttribute(element, "Ident", GetName());
    if (const CLitObjGlobalServer* const server =
            m_pVornic ? m_pVornic->GetObjGlobalServer() : nullptr)
        server->WriteFormerPaths(*this, element);
    WriteNeutralVisibility(element);

    // An instance of another document is stored by its reference alone.
    const bool embeds = !context || context->m_bEmbed;
    const bool isReference = m_pVornic && !plain && !embeds && !GetInstanceOfPath().isEmpty();
    if (!m_pVornic || isReference) {
        const QString path = GetSavedInstancePath(context);
        if (!path.isEmpty()) XmlSetAttribute(element, "IsInstanceOf", path);
        if (const QString way = context ? LitFindWayToProduct(context->m_path, path) : QString();
            !way.isEmpty())
            XmlSetAttribute(element, "Way", way);
    }
    XmlSetAttribute(element, "NodeType", m_nNodeType);
    SaveNeutral(element, context);
    SaveTracks(element, context);
    if (isReference) {
        if (const CLitLoadOnDemandManager* const demand = m_pVornic->GetLoadOnDemandManager())
            demand->GetEditedProducts().WriteXml(*this, element);
        return;
    }
    // Nothing else says any more what a product has said of the group.
    if (const platform::XmlElement neutral = element.child("Neutral")) {
        platform::XmlElement values;
        for (const auto& [id, value] : GetMetaProperties()) {
            if (HasNeutralProperty(id) || GetTrack(id)) continue;
            if (!values) values = neutral.appendElement(LIT_OF_PRODUCT).appendElement("Neutral");
            value->WriteXml(values);
        }
    }
    for (CLitAssyNode& child : GetChildren())
        child.SaveXML(element, context);
}

QString CLitKAssyGroup::GetSavedInstancePath(const CLitSaveContext* context) const {
    const QString reference = GetInstanceOfPath();
    if (reference.isEmpty() || !m_pVornic || !context || !context->m_bRelativeReferences ||
        context->m_path.isEmpty())
        return reference;

    const CLitURI target(context->m_path);
    const bool isFull = !CLitURI(reference).IsRelative();
    QString path = GetAbsoluteInstanceOfPath();
    if (HasChildren() || !IsInstanceLoaded()) {
        if (const QString way = FindWayToInserted(*this, context->m_path); !way.isEmpty())
            return way;
        // What was found in a data path will be found there again.
        if (isFull || IsInstanceResolved()) return reference;
    } else {
        if (isFull || !context->m_bReferencesFromDocument) return reference;
        QString base = GetInstanceBasePath(GetParent());
        if (base.isEmpty()) base = context->m_referenceBase;
        path = base.isEmpty() ? QString() : CLitURI(base).Combine(CLitURI(reference));
    }
    return path.isEmpty() ? reference : CLitURI(path).MakeRelative(target);
}
