#pragma once

#include "engine/scene/actor/LitActor.h"
#include "engine/scene/drawn/LitDragTransaction.h"
#include "engine/scene/tree/LitTreeCtrlViz.h"
#include "engine/viewport/LitICoordinateSystem.h"

#include <array>

class CLitDrawCS;
class CLitLine;
template <class Owner>
class LitPropertyTable;

/// A named frame in the scene. The document's active one is what coordinates are measured in. The
/// user places it by its properties, or drags its origin onto a part.
class CLitCS : public CLitActor, public CLitTreeCtrlViz, public CLitICoordinateSystem {
public:
    /// The handle at the origin; never saved.
    static constexpr std::int32_t ORIGIN_ANCHOR = 1001;

    explicit CLitCS(CLitVornic* core);
    ~CLitCS() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitCS); }
    CLitCS* Clone() const override;
    void CopyFrom(const CLitModifiable& source) override;
    std::uint32_t GetKinds() const override {
        return LIT_KIND_ANNOTATION | LIT_KIND_COORDINATE_SYSTEM;
    }

    /// Null without a geode, or when that holds something else.
    CLitDrawCS* GetDrawCS() const;
    void SetGeode(sglNode* node) override;
    void SetDisplayName(const QString& name) override;
    void SetLocation(CLitPropLocation* property) override;
    void ApplyPendingChanges() override;
    /// The three axes, to snap to and measure on.
    void GetRecognizedFeatures(std::vector<LitRef<CLitObject>>& list) override;
    /// Its drawable has render states of its own.
    void UpdateRenderStates(const CLitMaterial&, unsigned = 0) override {}

    void Activate() override;
    void SetCurrent(bool on) override;
    /// "CoordinateSystem.Enabled": activates it, or leaves the document without an active one.
    void SetEnabled(bool on);

    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    void AppendAnchorModifiers(CLitModifierList&) override {}

    /// Dragging the origin. It snaps to the corners of parts and stands upright on their faces,
    /// unless Alt is held.
    /// @{
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override;
    /// @}

protected:
    /// Creates the handle, or moves it to the present frame.
    virtual void CreateOriginAnchor();
    /// Sets "Actor.Location" by a command that stays out of the history; the pivot moves along.
    void ChangeFrame(const CLitFrame& frame);

    LitDragTransaction m_drag{*this};

private:
    static constexpr QStringView TYPED_ANGLES = u"CoordinateSystem.Angles";

    void StoreCurrent(bool on);
    static const LitPropertyTable<CLitCS>& GetProperties();
    static void AddPlacementRows(LitPropertyTable<CLitCS>& table);
    void SetOriginCoordinate(int axis, float value);
    /// As they were typed, as long as it still stands like that.
    sglVec3f GetRotationAngles() const;
    void SetRotationAngle(int axis, float radians);
    CLitLocation ComputeDragLocation(const CLitAnchor& handle) const;

    std::array<LitRef<CLitLine>, 3> m_axisLines;
    CLitLocation m_dragStart;
    /// About x, y and z, in radians. Other angles may give the same rotation.
    sglVec3f m_typedAngles;
    bool m_bEnabled = false;
};
