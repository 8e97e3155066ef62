/*
 * Implements an unseen scene actor that marks a target point with a draggable anchor.
 * SetTargetPoint and running drags pass an anchor property to MoveAnchor, which stores it and
 * moves the actor to the anchor, while the end of a drag goes through ChangeProperty. When the
 * anchor has an owner, the target follows as that owner moves. The actor comes either from a
 * document, by way of the factory, or from MakeTargetObject, which also builds its node and picks
 * the first point.
 */
#include "engine/views/camera/LitTargetObject.h"

#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/factories/LitAnnotationFactory.h"
#include "engine/geometry/LitNewId.h"
#include "engine/geometry/math/LitPropFrame.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/drawn/LitDrawComponent.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/storage/readers/LitLoadContext.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"
#include "engine/views/navigation/LitNavigator.h"
#include "Fennix/property/LitModifier.h"
#include "sgl/base/LitUserData.h"
#include "sgl/nodes/sglGeode.h"

namespace {

/// Gives the target its bound and its place in the scene; it can't be seen.
class CLitDrawTargetObject : public CLitDrawComponent {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitDrawTargetObject); }
    CLitDrawTargetObject* Clone() const override {
        auto* const copy = new CLitDrawTargetObject;
        copy->CopyFrom(*this);
        return copy;
    }
    void GetModifiers(CLitModifierList&, bool) override {}
    bool isValid() const override { return false; }
    void computeBound() override {
        m_bound = sglBoxBound();
        m_bound.expandByPoint({-1, -1, -1});
        m_bound.expandByPoint({1, 1, 1});
        clearBoundDirty();
    }
};

/// The pivot moves along.
CLitLocation MoveTo(const CLitLocation& location, const sglVec3f& point) {
    // Shifts by the difference of the two origins: from (1, 0, 0) to the point (4, 2, 0) that is
    // (3, 2, 0).
    CLitLocation moved(location);
    moved.Translate(point - location.GetFrame().GetOrigin());
    return moved;
}

const QString DISPLAY_NAME = QStringLiteral("CLitTargetObjectName");

class CLitTargetObjectFactory : public CLitAnnotationFactory {
public:
    // What a product was focused on in its own document says nothing about this one.
    bool Create(const platform::XmlElement& element, LitCreatedObjects& created, bool attach,
                CLitLoadContext& context) override {
        // A parent group that has a parent itself means that the element belongs to a nested
        // product. It is then skipped, and the answer is false.
        const CLitAssyGroup* const parent = context.m_pParentGroup;
        return !(parent && parent->GetParent()) &&
               CLitAnnotationFactory::Create(element, created, attach, context);
    }

protected:
    LitRef<CLitActor> CreateActor(CLitVornic& core) override {
        // A scene has one target, so a second one from a document isn't made.
        if (CLitTargetObject::Find(core)) return nullptr;
        return LitMake<CLitTargetObject>(&core);
    }
    sglRef<sglDrawable> CreateDrawable(CLitActor&) override {
        return sglMake<CLitDrawTargetObject>();
    }
    void Prepare(CLitActor& actor, const platform::XmlElement&, CLitLoadContext&) override {
        actor.SetDisplayName(DISPLAY_NAME);
        GetVornic()->GetSceneManager()->SetTargetObject(static_cast<CLitTargetObject*>(&actor));
    }
};

const LitFactoryRegistrar<CLitTargetObjectFactory> s_targetFactory{"CLitTargetObject"};

LitRef<CLitPropAnchor> MakeHandleProperty(const CLitAnchor& anchor) {
    const auto property = LitMake<CLitPropAnchor>(anchor);
    property->SetVisible(false);
    return property;
}

} // namespace

CLitTargetObject::CLitTargetObject(CLitVornic* core) : CLitActor(core) {
    SetVisibilityState(LIT_INVISIBLE, false);
    m_nTreeFlags = 1;
    // Find searches the tree for this very name, so an actor under another name would be taken for
    // missing.
    SetName(NAME.toString());
    CreateTargetAnchor();
}

// Runs the ordinary constructor first, so that the copy has its name, flags and anchor before the
// other's state is copied in.
CLitTargetObject::CLitTargetObject(const CLitTargetObject& other)
    : CLitTargetObject(other.GetVornic()) {
    CopyFrom(other);
}

CLitTargetObject::~CLitTargetObject() = default;

CLitTargetObject* CLitTargetObject::Find(const CLitVornic& core) {
    CLitSceneManager* const scene = core.GetSceneManager();
    CLitKAssyRoot* const root = scene ? scene->GetAssyRoot() : nullptr;
    return root ? dynamic_cast<CLitTargetObject*>(root->FindByName(NAME.toString())) : nullptr;
}

void CLitTargetObject::CreateTargetAnchor() {
    const auto anchor = LitMake<CLitAnchor3D>();
    // Assigns only the frame part of the anchor; the qualified operator leaves its other fields
    // alone.
    anchor->CLitFrame::operator=(GetLocalFrame());
    anchor->m_nId = ANCHOR;
    anchor->m_nShape = LIT_ANCHOR_PICK_TARGET;
    anchor->m_bDraggable = true;
    RemoveAnchor(anchor.get());
    AddAnchor(anchor.get());
}

// Placing it

void CLitTargetObject::SetTargetPoint(const sglVec3f& point) {
    // Makes sure of the anchor that is dereferenced below. The point is meant in world
    // coordinates, since the anchor gives up its owner.
    if (!FindAnchor(ANCHOR)) CreateTargetAnchor();
    const LitRef<CLitPropAnchor> property = MakeHandleProperty(*FindAnchor(ANCHOR));
    CLitAnchor3D anchor(property->GetValue());
    anchor.SetOrigin(point);
    anchor.SetOwner(nullptr);
    property->SetValue(anchor);
    MoveAnchor(property.get());
}

void CLitTargetObject::SetTargetPointAuto(const sglVec3f& point) {
    // Points proposed automatically count only while automatic mode is on; SetTargetPoint itself
    // doesn't ask.
    if (!m_bAutoMode) return;
    SetTargetPoint(point);
    AddNeutralProperty(CLitPropAnchor::GetIDOf(ANCHOR));
}

void CLitTargetObject::SetAutoMode(CLitProp<bool>* property) {
    if (property) m_bAutoMode = property->GetValue();
}

void CLitTargetObject::MoveAnchor(CLitPropAnchor* property) {
    CLitAnchor* const anchor = property ? FindAnchor(property->GetValue().m_nId) : nullptr;
    if (!anchor) return;
    *anchor = property->GetValue();
    // The assignment may have brought another owner, so the set of observed owners is renewed.
    m_observed.ObserveOwners(*this);
    // The owner is brought up to date first, because the world frame of the anchor, read below,
    // depends on it.
    if (auto* const owner = dynamic_cast<CLitAssyNode*>(anchor->GetOwner())) owner->UpdateNow();
    const auto location = LitMake<CLitPropLocation>(GetLocationId());
    location->SetValue(MoveTo(GetLocalLocation(), anchor->GetWorldFrame().GetOrigin()));
    SetLocation(location.get());
}

// Rides on the part that it was dropped on.
void CLitTargetObject::OnLocationChanged(CLitKAssyGroup*, CLitPropLocation*) {
    // The anchor is stored relative to its owner, so its world origin has already moved along.
    // Only the actor still has to be brought there.
    const CLitAnchor* const anchor = FindAnchor(ANCHOR);
    if (!anchor) return;
    SetWorldLocation(MoveTo(GetWorldLocation(), anchor->GetWorldFrame().GetOrigin()));
    UpdateNow();
}

// Drags of the handle

void CLitTargetObject::AttachTargetToPick(CLitAnchor& anchor) const {
    const CLitViewport* const viewport = m_pVornic ? m_pVornic->GetPointerViewport() : nullptr;
    const auto cursor = viewport ? viewport->GetCursorPos() : std::nullopt;
    // Without a cursor position the anchor stays as it is, owner included.
    if (!cursor) return;
    // Read before the owner is taken away, so that the anchor stays in place when it becomes free.
    // With Alt down it remains free.
    const sglVec3f place = anchor.GetWorldFrame().GetOrigin();
    anchor.SetOwner(nullptr);
    anchor.SetOrigin(place);
    if (viewport->IsAltDown()) return;
    std::vector<CLitActor*> picked;
    viewport->GetPickCandidates(*cursor, picked);
    // The target must not be attached to itself, or it would follow its own movement. Special
    // actors can't carry it either.
    std::erase_if(picked, [this](const CLitActor* actor) {
        return actor == this || actor->IsSpecialActor();
    });
    sglVec3f point;
    // With nothing under the cursor, or no point to be read there, the anchor stays free at its
    // former place.
    if (picked.empty() || !viewport->ReadPointAtPixel(*cursor, point)) return;
    anchor.SetOwner(picked.front());
    // The point is turned into the owner's coordinates: for an unrotated owner at (5, 0, 0), a hit
    // at (7, 1, 0) is stored as (2, 1, 0).
    anchor.SetOrigin(picked.front()->GetWorldFrame().PointToLocal(point));
}

void CLitTargetObject::OnAnchorDrag(CLitAnchor* anchor) {
    if (!anchor) return;
    AttachTargetToPick(*anchor);
    MoveAnchor(MakeHandleProperty(*anchor).get());
}

void CLitTargetObject::OnAnchorDragEnd(CLitAnchor* anchor) {
    if (!m_pVornic || !anchor) return;
    AttachTargetToPick(*anchor);
    // The drop is a change of a property, unlike the steps of the drag, which move the anchor
    // directly.
    ChangeProperty(MakeHandleProperty(*anchor), true);
}

// Properties

void CLitTargetObject::AppendAnchorModifiers(CLitModifierList& list) {
    AppendAnchorModifierList(list, false);
}

void CLitTargetObject::GetModifiers(CLitModifierList& list, bool /*all*/) {
    AppendAnchorModifiers(list);
    const auto automatic = LitMake<CLitProp<bool>>(u"TargetDOF.AutoMode");
    automatic->SetAnimatable(false);
    automatic->SetVisible(false);
    automatic->SetValue(m_bAutoMode);
    list.push_back(LitBind<&CLitTargetObject::SetAutoMode>(this, automatic));
}

LitRef<CLitIModifier> CLitTargetObject::FindModifier(std::int32_t id, bool all) {
    return CLitModifiable::FindModifier(id, all);
}

// Needs a document with a scene manager. A missing root or viewport manager is tolerated: the
// target then isn't put in the tree, or isn't given a first point.
LitRef<CLitTargetObject> MakeTargetObject(CLitVornic& core) {
    CLitSceneManager& scene = *core.GetSceneManager();
    const auto target = LitMake<CLitTargetObject>(&core);
    target->SetDisplayName(DISPLAY_NAME);
    const auto record = sglMake<CLitUserData>();
    record->m_strIdent = NewIdString().toStdString();
    record->m_bPersistent = false;
    const auto geode = sglMake<sglGeode>();
    geode->setName(DISPLAY_NAME.toStdString());
    geode->addGeometry(sglMake<CLitDrawTargetObject>().get());
    geode->setUserData(record.get());
    target->SetGeode(geode.get());
    if (CLitKAssyRoot* const root = scene.GetAssyRoot()) root->AddChild(target.get());
    scene.AddActor(target.get());
    if (const CLitViewportManager* const viewports = core.GetViewportManager()) {
        const CLitViewport* const viewport = core.GetCurrentViewport();
        const CLitNavigator* const navigator = viewport ? viewport->GetNavigator() : nullptr;
        const std::optional<sglVec3f> pivot = navigator ? navigator->GetLastPivot() : std::nullopt;
        // The last pivot of the navigator is preferred; without one the target starts in the
        // middle of the mesh box, at x = 2 for a box from -2 to 6.
        target->SetTargetPoint(pivot ? *pivot : viewports->ComputeMeshBox().GetCenter());
    }
    // A picture may be waiting for it.
    target->UpdateNow();
    // Taken after the first point has been set, so that the neutral set holds that place.
    target->CaptureNeutralSet();
    // Not by its command, which would let a tool at work select it.
    scene.Send(&CLitIObsSceneManager::OnActorsAdded, &scene, LitActorList{target.get()});
    return target;
}
