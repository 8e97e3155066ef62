/*
 * Writes an actor and what hangs below it as XML elements. SaveXML decides whether the actor is
 * written at all, and WriteElement then adds its attributes, properties and tracks before handing
 * each child to that child's own SaveXML, so the elements nest as the scene tree does. Geometry is
 * named in the IdentGeom attribute, and the helpers in between work out that name from the
 * geometry's record, the source file and the save options.
 */
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitActorFactory.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/geometry/mesh/LitGeometryQueries.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/storage/io/LitFileOrigins.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitIOManager.h"
#include "engine/storage/io/LitSaveContext.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropVect.h"
#include "Fennix/services/LitProgressBar.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglDrawable.h"
#include "sgl/nodes/sglGeode.h"

#include <QWidget>

namespace {

void WriteVector(const platform::XmlElement& parent, QStringView name, const sglVec3f& vector) {
    const auto property = LitMake<CLitPropVect>(name);
    property->SetValue(vector);
    property->WriteXml(parent);
}

// For readers that only want to know how large a part is.
void WriteMeshAttributes(const platform::XmlElement& parent, const CLitActor& actor) {
    const platform::XmlElement attributes = XmlAppendElement(parent, "MeshAttributes");
    const platform::XmlElement box = XmlAppendElement(attributes, "BBox");
    const CLitBBox bound = actor.GetDrawablesBound();
    WriteVector(box, u"Min", bound.min);
    WriteVector(box, u"Max", bound.max);
    LitGeometryCounts counts;
    CountGeometry(actor.GetGeometryGeode(), counts, true);
    XmlSetAttribute(XmlAppendElement(attributes, "NbTriangles"), "Value",
                    std::int32_t(counts.m_nTriangles));
}

} // namespace

void CLitActor::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    // Without a context special actors are written too; with one, only if it asks for annotations.
    if (!IsUpdateEnabled() || (context && !context->m_bAnnotations && IsSpecialActor())) return;
    WriteElement(parent, context);
}

// In its file; empty for a whole file.
QString CLitActor::GetStoredGeometry(const CLitUserData* record, bool plain) const {
    // The record must not be null. A plain save names the geometry even if the record covers a
    // whole file.
    const bool isWholeFile = record->m_bWholeFile && !plain && !GetSourceFile().isEmpty();
    return isWholeFile ? QString() : QString::fromStdString(record->m_strIdent);
}

// "Ref:Ext:file#identifier" for geometry of another file.
static QString AddSourceFile(const CLitActor& actor, const QString& identifier,
                             const QString& documentPath) {
    const CLitVornic* const core = actor.GetVornic();
    CLitIOManager* const io = core ? core->GetIOManager() : nullptr;
    // Without a source file, or a document to look up its reference, the identifier stays as it
    // is.
    if (!io || actor.GetSourceFile().isEmpty()) return identifier;
    const QString file = io->GetFileOrigins().GetReference(actor.GetSourceFile(), documentPath);
    return QStringLiteral("Ref:Ext:%1#%2").arg(file, identifier);
}

// Whatever else the written file holds, geometry that isn't there can only come from the file that
// it was in.
static QString GetAwaitedGeometry(const CLitActor& actor, const QString& documentPath) {
    const QString& reference = actor.GetExternalReference();
    if (actor.GetSourceFile().isEmpty()) return reference;
    // The old reference is split first, so that only its identifier goes behind the newly built
    // file part.
    if (reference.isEmpty() || LitIsPassingFile(actor.GetSourceFile())) return {};
    return AddSourceFile(actor, SplitGeometryReference(reference).m_identifier, documentPath);
}

// Returns an empty element when the actor itself isn't written, even if a group took its place.
platform::XmlElement CLitActor::WriteElement(const platform::XmlElement& parent,
                                             CLitSaveContext* context) {
    // The copy gives defaults to read when there is no context; the children still get the pointer
    // as it came.
    const CLitSaveContext options = context ? *context : CLitSaveContext();
    CLitSceneManager* const scene = m_pVornic ? m_pVornic->GetSceneManager() : nullptr;
    CLitProgressBar* const progress = m_pVornic ? m_pVornic->GetProgressBar() : nullptr;
    // Counted before the returns below, so hidden actors move the bar too. With 4 objects the
    // positions are 0, 0.25, 0.5 and 0.75.
    if (scene && progress && scene->m_nObjectsToSave > 0)
        progress->SetPos(double(scene->m_nObjectsSaved++) / scene->m_nObjectsToSave);

    if (options.m_bVisibleOnly && !IsDisplayed()) {
        // Shown descendants of a hidden actor still have to be written, so a group element stands
        // in for it.
        if (HasShownDescendant()) WriteGroupElement(parent, context, true);
        return {};
    }
    const auto* const record =
        m_geode ? dynamic_cast<const CLitUserData*>(m_geode->getUserData()) : nullptr;
    // A geode without a record has no identifier to write, so the actor is left out with its
    // children. An actor with no geode goes on and names the geometry it awaits.
    if (m_geode && !record) return {};

    const platform::XmlElement element = XmlAppendElement(parent, GetClassName());
    QString ident = GetName();
    // If the identifier mode is 0, a nameless actor gets an empty Ident.
    if (ident.isEmpty() && options.m_nIdentifierMode) {
        CLitIO::IdentifierTable none;
        ident = CLitIO::BuildNodeIdentifier(GetDisplayName(), none, CLitIO::LIT_IDENT_PRODUCT);
    }
    XmlSetAttribute(element, "Ident", ident);
    if (const CLitObjGlobalServer* const server =
            m_pVornic ? m_pVornic->GetObjGlobalServer() : nullptr)
        server->WriteFormerPaths(*this, element);
    WriteNeutralVisibility(element);
    if (IsGeometryStored()) {
        // Files listed in m_namedGeometry keep their reference even when the rest is embedded.
        const bool plain = (options.m_bEmbed || options.m_bPlainGeometry) &&
                           !options.m_namedGeometry.contains(GetSourceFile());
        QString geometry =
            record ? GetStoredGeometry(record, plain) : GetAwaitedGeometry(*this, options.m_path);
        // Awaited geometry already has its file part. For a record "G7" whose file is referred to
        // as "a", this gives "Ref:Ext:a#G7", or "Ref:Ext:a#" if it is the whole file; a plain save
        // leaves "G7".
        if (record && !plain) geometry = AddSourceFile(*this, geometry, options.m_path);
        XmlSetAttribute(element, "IdentGeom", geometry);
    }
    if (IsMesh()) WriteMeshAttributes(element, *this);
    WriteDynamicAnchors(element);
    SaveNeutral(element, context);
    SaveTracks(element, context);
    if (!IsSpecialActor())
        for (CLitAssyNode& child : GetChildren())
            child.SaveXML(element, context);
    return element;
}
