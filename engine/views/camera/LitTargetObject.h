#pragma once

#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitObservedGroups.h"
#include "engine/scene/tree/LitTreeCtrlViz.h"

/// The point that the depth of field focuses on, one a document. Its handle snaps to the surface
/// under the pointer and rides on that part from then on.
class CLitTargetObject : public CLitActor, public CLitTreeCtrlViz {
public:
    static constexpr std::int32_t ANCHOR = 1001;
    static constexpr QStringView NAME = u"CLitTargetObjectId";

    explicit CLitTargetObject(CLitVornic* core);
    CLitTargetObject(const CLitTargetObject& other);
    ~CLitTargetObject() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitTargetObject); }
    CLitTargetObject* Clone() const override { return new CLitTargetObject(*this); }
    std::uint32_t GetKinds() const override { return LIT_KIND_TARGET; }
    bool IsSpecialActor() const override { return true; }
    bool CanRemove() const override { return false; }
    float GetPickBias() const override { return 10000.0f; }

    /// The document's target object; null while it has none.
    static CLitTargetObject* Find(const CLitVornic& core);

    /// In the world. Only drags of the handle are edits.
    void SetTargetPoint(const sglVec3f& point);
    /// The same, if the target follows the points that the camera turns around. It stays there.
    void SetTargetPointAuto(const sglVec3f& point);
    void SetAutoMode(CLitProp<bool>* property);

    /// A new handle at the target's place.
    void CreateTargetAnchor();
    void MoveAnchor(CLitPropAnchor* property) override;
    bool OnAnchorDragStart(CLitAnchor* anchor) override { return anchor != nullptr; }
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    using CLitActor::OnLocationChanged;
    void OnLocationChanged(CLitKAssyGroup* group, CLitPropLocation* location) override;

    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    void AppendAnchorModifiers(CLitModifierList& list) override;

private:
    void AttachTargetToPick(CLitAnchor& anchor) const;

    /// Until a document says otherwise: nobody else moves a handle that can't be seen.
    bool m_bAutoMode = true;
    LitObservedGroups m_observed{*this};
};

/// A new target object in the middle of the document's parts, already in tree and scene.
LitRef<CLitTargetObject> MakeTargetObject(CLitVornic& core);
