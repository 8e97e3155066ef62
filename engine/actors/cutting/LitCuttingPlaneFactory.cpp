/*
 * Reads cutting planes back from XML. CreateActor makes the plane along with its drawable, and
 * Resolve finds the objects that its lists name, so it must run once these can be found. The names
 * in ListActors become actors, groups or waiting handles of the plane; without that list the plane
 * is limited to its own document if this lies inside another, and otherwise stays unlimited.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/document/core/LitVornic.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/factories/LitAObjGlobalServer.h"
#include "engine/scene/group/LitNamesakes.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/forms/LitXml.h"
#include "sgl/geosets/sglDrawable.h"

namespace {

class CLitCuttingPlaneFactory : public CLitAnnotationFactory {
public:
    bool Resolve(const platform::XmlElement& element, CLitLoadContext& context) override {
        auto* const plane = dynamic_cast<CLitCuttingPlane*>(FindObject(element, context));
        if (!plane || !m_pVornic->GetObjGlobalServer()) return false;
        if (const platform::XmlElement list = XmlSelectNode(element, "ListActors")) {
            // Set even if the list is empty: such a plane cuts nothing, whereas the loop alone
            // would leave it without limits.
            plane->LimitToActors();
            LitNamesakes namesakes;
            for (const QString& identifier : XmlGetNodeText(list).split(u'#', Qt::SkipEmptyParts))
                AddCutActor(*plane, identifier, namesakes, context);
        } else if (CLitAssyGroup* const unit = FindUnit(context)) {
            // It cuts all of its own document, not the one around that.
            plane->AddGroup(*unit);
        }
        AddReplaced(*plane, XmlSelectNode(element, "ListReplaced"), false, context);
        AddReplaced(*plane, XmlSelectNode(element, "ListReplacedAtRest"), true, context);
        return true;
    }

protected:
    LitRef<CLitActor> CreateActor(CLitVornic& core) override {
        return CLitCuttingPlane::Create(core);
    }
    // The plane has it already.
    sglRef<sglDrawable> CreateDrawable(CLitActor&) override { return nullptr; }
    void Complete(CLitActor& plane, const platform::XmlElement&, CLitLoadContext&) override {
        if (CLitViewportManager* const manager = m_pVornic->GetViewportManager())
            manager->NoteName(CLitViewportManager::NameWord::LIT_CUTTING_PLANE,
                              plane.GetDisplayName());
    }

private:
    /// The group that stands for a document inside another one.
    CLitAssyGroup* FindUnit(const CLitLoadContext& context) const {
        const QString& unit = context.m_identifierPrefix;
        if (unit.isEmpty()) return nullptr;
        return dynamic_cast<CLitAssyGroup*>(m_pVornic->GetObjGlobalServer()->FindModifiable(unit));
    }
    void AddReplaced(CLitCuttingPlane& plane, const platform::XmlElement& list, bool atRest,
                     const CLitLoadContext& context) {
        if (!list) return;
        // An identifier that leads to no cutting plane is dropped here; unlike a cut actor, it
        // gets no handle to wait with.
        for (const QString& identifier : XmlGetNodeText(list).split(u'#', Qt::SkipEmptyParts))
            if (auto* const replaced = dynamic_cast<CLitCuttingPlane*>(
                    m_pVornic->GetObjGlobalServer()->FindNamed(identifier, &context)))
                plane.AddReplaced(*replaced, atRest);
    }
    void AddCutActor(CLitCuttingPlane& plane, const QString& identifier, LitNamesakes& namesakes,
                     const CLitLoadContext& context) {
        CLitObjGlobalServer& server = *m_pVornic->GetObjGlobalServer();
        CLitModifiable* const found = namesakes.GetNext(server.FindNamed(identifier, &context));
        // Actors come first because they can be groups, too. Added as a group, an actor wouldn't
        // be cut itself, since ContainsActor looks for groups only among its parents.
        if (auto* const actor = dynamic_cast<CLitActor*>(found)) return plane.AddActor(actor);
        if (auto* const group = dynamic_cast<CLitAssyGroup*>(found))
            return AddCutGroup(plane, *group, context);
        // The handle waits until GetActorSet finds its actor. Meanwhile the plane is limited
        // already and doesn't cut all.
        plane.AddActorHandle(server.GetNamedHandle(identifier, &context));
    }
    /// A group stands for its parts, the root for those that came with the plane.
    static void AddCutGroup(CLitCuttingPlane& plane, CLitAssyGroup& group,
                            const CLitLoadContext& context) {
        // A group below the root, or a root with nothing in m_others, is taken whole, including
        // parts that join it later.
        if (group.GetParent() || context.m_others.empty()) return plane.AddGroup(group);
        for (CLitAssyNode& node : group.GetChildren()) {
            CLitAssyGroup* const child = node.AsGroup();
            // With P in m_others, Q a part and R a special actor, just Q is added. As the root
            // itself isn't, children that join it later stay uncut.
            if (!child || child->IsSpecialActor() || context.m_others.contains(child)) continue;
            if (CLitActor* const actor = child->AsActor())
                plane.AddActor(actor);
            else
                plane.AddGroup(*child);
        }
    }
};

const LitFactoryRegistrar<CLitCuttingPlaneFactory> s_cuttingPlaneFactory{"CLitCuttingPlane"};

} // namespace
