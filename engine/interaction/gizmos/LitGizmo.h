#pragma once

#include "engine/scene/anchors/LitSensor.h"
#include "engine/scene/tree/LitModifiable.h"

class CLitGizmoHandle;
class CLitKSelectionManager;
class CLitVornic;
struct LitMouse;

/// A handle over the selected objects by which the user turns or moves them. It belongs to no
/// assembly tree: the selection manager keeps it, draws it after the scene, picks it before the
/// scene, and sends it the mouse while it is the manipulator.
///
/// It keeps its size on the screen: its components are placed in units of that size.
class CLitGizmo : public CLitSensor, public CLitModifiable {
public:
    /// The manager isn't owned and may be null.
    explicit CLitGizmo(CLitKSelectionManager* manager);
    ~CLitGizmo() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitGizmo); }
    std::size_t GetMemoryUsage() const override {
        return CLitSensor::GetMemoryUsage() + CLitModifiable::GetMemoryUsage();
    }
    void SaveXML(const platform::XmlElement&, CLitSaveContext*) override {}

    /// Gives the gizmo the size in the world that its size on the screen has.
    virtual void UpdateScreenScale(CLitDC* dc);
    float GetScale() const { return m_fScale; }
    /// It turns the selection rather than moving it.
    virtual bool IsRotation() const = 0;

    void DrawContent(CLitDC* dc) override;
    bool HitTest(CLitDC* dc, const CLitAxis* ray) override;
    /// Makes the component that is hit the active sensor. Arrows come before all others.
    double PickDepth(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis* ray) override;
    /// Not after a pick that has found another component.
    bool IsSame(const CLitSensor* sensor) const override;
    /// The component that was last found under the pointer, or null.
    CLitGizmoHandle* GetActiveSensor() const { return m_activeSensor.get(); }
    void SetActiveSensor(CLitGizmoHandle* sensor);

    virtual bool IsDragging() const = 0;
    /// The first call begins a drag, the second one ends it and records its commands.
    virtual void OnMouseButton(const LitMouse& mouse) = 0;
    using CLitSensor::OnMouseMove;
    virtual void OnMouseMove(const LitMouse& mouse) = 0;
    /// Ends a drag without commands.
    virtual void CancelDrag() { RestoreLocations(); }
    /// Puts back what the preview of a drag has moved.
    void RestoreLocations();

    /// Made for a picked axis or curve: works on its Z axis and goes after its drag.
    bool m_bFeature = false;

protected:
    /// Called before the first drawing, and again when the scale has changed much.
    virtual void BuildComponents() {}
    void AddComponent(const LitRef<CLitGizmoHandle>& component);
    void ClearComponents();
    void UpdateFromAnchors() override { BuildComponents(); }
    void ComputeBound() override;

    /// Moves an object until RestoreLocations. The location is local; no key is set.
    void PreviewLocation(CLitDraw& object, const CLitLocation& location);
    /// Lets the tree and what observes it follow the moved objects.
    void PublishLocations() const;
    /// Null without a manager.
    CLitVornic* GetVornic() const;

    CLitKSelectionManager* const m_pSelectionManager;

private:
    std::vector<LitRef<CLitGizmoHandle>> m_components;
    LitRef<CLitGizmoHandle> m_activeSensor;
    bool m_bActiveChanged = false;
    /// In pixels of an ordinary screen.
    const std::uint32_t m_nSizeInPixels;
    float m_fScale = 1;
    std::map<LitRef<CLitDraw>, CLitLocation> m_savedLocations;
};

/// False for null.
inline bool IsGizmoSensor(const CLitSensor* sensor) {
    return dynamic_cast<const CLitGizmo*>(sensor);
}
