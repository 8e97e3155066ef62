/*
 * Remembers how the surface of an actor looks, so that undo and redo can put it back. The
 * constructor records line width, texture layers and texture coordinates for each drawable, by
 * index, and for shared textured geometry also where it comes from. IsPresent compares this with
 * the actor, and Restore writes back what differs. Restore first returns the actor to the shared
 * geometry, since that replaces the drawables on which the rest is then set. If the number of
 * drawables has changed, only the path of the default map is restored.
 */
#include "engine/scene/actor/LitActorSurface.h"

#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/geometry/mesh/LitStatelets.h"
#include "engine/scene/actor/LitActorTextures.h"
#include "engine/scene/tree/LitObjGlobalServer.h"
#include "sgl/base/LitUserData.h"
#include "sgl/geosets/sglIndexedGeoSet.h"
#include "sgl/nodes/sglGeode.h"
#include "sgl/state/sglLineWidth.h"
#include "sgl/state/sglMaterial.h"

#include <algorithm>
#include <tuple>
#include <typeinfo>

// The tuples hold references, so comparing copies no names or matrices.
static bool IsSameLayer(const sglMaterial::TextureLayer& a, const sglMaterial::TextureLayer& b) {
    const auto tie = [](const sglMaterial::TextureLayer& layer) {
        return std::tie(layer.name, layer.mapping, layer.matrix, layer.alphaTest, layer.mode,
                        layer.wrap, layer.transparent);
    };
    return tie(a) == tie(b);
}

// The state of one drawable at the time of recording. Holding references keeps the recorded
// objects alive, so a later comparison of pointers can't take a new object at the same address for
// the old one.
struct CLitActor::Surface::Face {
    explicit Face(const sglRef<sglDrawable>& drawable)
        : m_drawable(drawable),
          m_material(FindMaterial(*drawable)),
          m_width(FindStatelet<sglLineWidth>(*drawable)),
          m_texCoords(drawable->getStateSet(0)->getTexCoords()) {
        // Only indexed sets have these indices; for others the member stays empty.
        if (const auto* const indexed = dynamic_cast<const sglIndexedGeoSet*>(drawable.get()))
            m_texCoordIndices = indexed->getTexCoordIndices();
    }

    bool HasWidth(const sglDrawable& drawable) const {
        // Compares pointers. Two nulls are equal, too: no line width then and none now.
        return FindStatelet<sglLineWidth>(drawable) == m_width.get();
    }
    void RestoreWidth(sglDrawable& drawable) const {
        if (HasWidth(drawable)) return;
        // A null width means that the drawable had none, so one added since has to go.
        if (m_width)
            ReplaceStatelet(drawable, m_width);
        else
            RemoveStatelets(drawable, sglStateletType::LineWidth);
    }

    // The rest of the material may follow the render mode, which no undo takes back.
    bool HasLayers(const sglDrawable& drawable) const {
        // Also true where there is nothing to restore or nowhere to put it: no recorded material,
        // one without textures, or no material on the drawable now. Different materials are
        // compared by their layers.
        const sglMaterial* const present = FindMaterial(drawable);
        return !m_material || !m_material->getTextureCount() || !present || present == m_material ||
               std::ranges::equal(present->textureLayers, m_material->textureLayers, IsSameLayer);
    }
    void RestoreLayers(sglDrawable& drawable) const {
        if (HasLayers(drawable)) return;
        // A new material is built from the present one and only its layers are exchanged. The
        // present one isn't edited, because other drawables may use it. It can't be null here, as
        // HasLayers would have answered true.
        const auto material = sglMake<sglMaterial>();
        CopySglMaterial(*FindMaterial(drawable), *material);
        std::ranges::copy(m_material->textureLayers, std::begin(material->textureLayers));
        ReplaceStatelet(drawable, material);
    }

    // The drawable, or a copy that a redo has made of it.
    bool Fits(const sglDrawable& drawable) const {
        const auto* const former = dynamic_cast<const sglGeoSet*>(m_drawable.get());
        if (former == &drawable) return true;
        // Equal types make the static_cast below valid.
        if (!former || typeid(*former) != typeid(drawable)) return false;
        const auto& set = static_cast<const sglGeoSet&>(drawable);
        // Equal counts are what the recorded coordinates and indices need to match the corners and
        // vertices of a copy.
        return geoset::CountCorners(set) == geoset::CountCorners(*former) &&
               geoset::CountVertices(set) == geoset::CountVertices(*former);
    }

    // A drawable of another shape counts as having its coordinates, which keeps RestoreTexCoords
    // from giving it arrays of the wrong length. The test compares the holders of the arrays, not
    // the numbers in them.
    bool HasTexCoords(sglDrawable& drawable) const {
        const auto isSame = [](const sglTexCoordPtr& a, const sglTexCoordPtr& b) {
            return a.getHolder() == b.getHolder();
        };
        return !Fits(drawable) ||
               std::ranges::equal(drawable.getStateSet(0)->getTexCoords(), m_texCoords, isSame);
    }
    void RestoreTexCoords(sglDrawable& drawable) const {
        if (HasTexCoords(drawable)) return;
        drawable.setTexCoords(m_texCoords);
        // The indices point into the coordinates, so the two have to be restored together.
        if (auto* const indexed = dynamic_cast<sglIndexedGeoSet*>(&drawable))
            indexed->setTexCoordIndices(m_texCoordIndices.getHolder(),
                                        geoset::GetOffset(m_texCoordIndices),
                                        m_texCoordIndices.getStride());
    }

    // ShareAgain puts this very drawable back, and Fits measures others against it.
    sglRef<sglDrawable> m_drawable;
    // These may be null.
    sglRef<sglMaterial> m_material;
    sglRef<sglLineWidth> m_width;
    sglTexCoordList m_texCoords;
    sglIndexPtr m_texCoordIndices;
};

/// Where shared geometry comes from.
struct CLitActor::Surface::Source {
    /// A group, at or above the actor, that stands for another file.
    struct Instance {
        LitRef<CLitAssyGroup> m_group;
        QString m_reference;
        QString m_path;
    };

    std::string m_strIdent, m_strIdent2;
    QString m_reference;
    /// Under which the geometry is registered.
    QString m_file;
    std::vector<Instance> m_instances;
};

CLitActor::Surface::Surface(CLitActor& actor)
    : m_actor(actor), m_faces(actor.m_drawables.begin(), actor.m_drawables.end()) {
    if (actor.m_textures) m_defaultMapPath = actor.m_textures->m_defaultMapPath;
    // Without textured, shared geometry m_source stays null, and IsShared then answers true, so
    // ShareAgain does nothing.
    if (!actor.HasTexturedGeometry() || actor.IsGeometryUnique()) return;
    // The cast can't fail: IsGeometryUnique answers true for an actor without such a record.
    const auto& record = dynamic_cast<const CLitUserData&>(*actor.m_geode->getUserData());
    const QString& reference = actor.GetSourceFile();
    const CLitObjGlobalServer* const server = actor.GetObjectServer();
    // If there is no server, or it knows no file for the geode, the actor's source file is used.
    const std::optional<QString> file =
        server ? server->FindFileOfGeode(actor.GetGeometryGeode()) : std::nullopt;
    m_source.reset(
        new Source{record.m_strIdent, record.m_strIdent2, reference, file.value_or(reference), {}});
    // Goes from the actor itself up to the root and keeps the groups that stand for another file.
    for (CLitAssyGroup* group = &actor; group; group = group->GetParent())
        if (!group->GetInstanceOfPath().isEmpty())
            m_source->m_instances.push_back(
                {group, group->GetInstanceOfPath(), group->GetAbsoluteInstanceOfPath()});
}

// Defined here, where Face and Source are complete, as destroying the members requires.
CLitActor::Surface::~Surface() = default;

std::size_t CLitActor::Surface::GetMemoryUsage() const {
    // An estimate: what the faces refer to, the texts and the list of instances aren't counted.
    return m_faces.capacity() * sizeof(Face) + (m_source ? sizeof(Source) : 0);
}

// Follows the order of Restore and answers false at the first difference. The path comes before
// the count of faces because it is restored even when the geometry is gone.
bool CLitActor::Surface::IsPresent() const {
    if (m_actor.m_textures && m_actor.m_textures->m_defaultMapPath != m_defaultMapPath)
        return false;
    // The geometry has been unloaded since.
    if (m_faces.size() != m_actor.m_drawables.size()) return true;
    if (!IsShared()) return false;
    for (std::size_t i = 0; i < m_faces.size(); ++i) {
        sglDrawable& drawable = *m_actor.m_drawables[i];
        if (!m_faces[i].HasWidth(drawable) || !m_faces[i].HasLayers(drawable) ||
            !m_faces[i].HasTexCoords(drawable))
            return false;
    }
    return true;
}

void CLitActor::Surface::Restore() {
    if (m_actor.m_textures) m_actor.m_textures->m_defaultMapPath = m_defaultMapPath;
    // The geometry has been unloaded since.
    if (m_faces.size() != m_actor.m_drawables.size()) return;
    // Has to come before the loop, which would otherwise set up drawables that are about to be
    // replaced.
    ShareAgain();
    for (std::size_t i = 0; i < m_faces.size(); ++i) {
        sglDrawable& drawable = *m_actor.m_drawables[i];
        m_faces[i].RestoreWidth(drawable);
        m_faces[i].RestoreLayers(drawable);
        m_faces[i].RestoreTexCoords(drawable);
    }
    // Comes last, when the drawables and their layers are those that stay.
    if (m_actor.HasTexturedGeometry()) m_actor.ApplyTexture(m_actor.GetShownTexture());
}

/// Also when it never was.
bool CLitActor::Surface::IsShared() const {
    sglGeode* const geode = m_source ? m_actor.GetGeometryGeode() : nullptr;
    const auto* const record = geode ? dynamic_cast<CLitUserData*>(geode->getUserData()) : nullptr;
    // Without a source, a geode or a record there is nothing to return to, which counts as shared.
    return !record || record->m_strIdent == m_source->m_strIdent;
}

void CLitActor::Surface::ShareAgain() const {
    // Past this line the source, the geode and the record are known to exist, so they aren't
    // tested again. Restore has made sure that faces and drawables are equal in number.
    if (IsShared()) return;
    sglGeode* const geode = m_actor.GetGeometryGeode();
    auto* const record = dynamic_cast<CLitUserData*>(geode->getUserData());

    LitDrawableList shared;
    for (std::size_t i = 0; i < m_faces.size(); ++i) {
        shared.push_back(m_faces[i].m_drawable);
        // The shared drawables take over the present statelets, so the look of the moment survives
        // the exchange. Restore then sets back only width and layers.
        shared.back()->setStatelets(0, GetStatelets(*m_actor.m_drawables[i]));
    }
    m_actor.ReplaceDrawables(shared);
    CLitObjGlobalServer* const server = m_actor.GetObjectServer();
    // As in RenameGeometry, the geode is unregistered while its record still has the ident it was
    // registered under.
    if (server) server->UnregisterGeode(geode);
    record->m_strIdent = m_source->m_strIdent;
    record->m_strIdent2 = m_source->m_strIdent2;
    m_actor.SetSourceFile(m_source->m_reference);
    if (server) server->RegisterGeode(geode, m_source->m_file);
    // The groups get back their reference and path, but keep their present state of being resolved
    // and loaded.
    for (const auto& [group, reference, path] : m_source->m_instances)
        group->SetInstance(reference, path, group->IsInstanceResolved(), group->IsInstanceLoaded());
}
