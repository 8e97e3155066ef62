#pragma once

#include "engine/scene/anchors/LitDraw.h"

#include <map>
#include <set>
#include <vector>

#include <QPoint>

class CLitAnchor;
class CLitAxis;
class CLitKAssyGroup;
class CLitPropertyMap;
class CLitViewport;

/// What the pointer can meet: tells whether it is hit and how deep, reacts to presses, drags and
/// clicks, and keeps the anchors that annotations attach to. Points are pixels of the viewport.
class CLitSensor : public CLitDraw {
public:
    CLitSensor();
    ~CLitSensor() override;

    std::size_t GetMemoryUsage() const override;

    /// Picking. The caller has set up the pick matrix and given OpenGL the selection buffer.
    /// @{
    /// Depth of the first hit, or -1. OpenGL's matrix is that of the sensor's own coordinates, as
    /// is the pointer's ray, which may be null.
    virtual double PickDepth(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis* ray);
    virtual bool HitTest(CLitDC* dc, const CLitAxis* ray);
    /// The same from world coordinates.
    /// @{
    double PickDepthInFrame(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis* ray);
    bool HitTestInFrame(CLitDC* dc, const CLitAxis* ray);
    /// @}
    /// For sensors that are picked by their place on the screen; 0 for a miss.
    virtual double GetScreenPickDepth(int /*x*/, int /*y*/) { return 0.0; }
    /// Added to the depth: positive behind other objects, negative before them.
    virtual float GetPickBias() const { return 0.0f; }
    virtual float GetCurrentPickBias() const { return GetPickBias(); }
    virtual bool IsPickable() const { return m_bPickable; }
    void SetPickable(bool on) { m_bPickable = on; }
    virtual bool IsScreenPicked() const { return m_bScreenPicked; }
    void SetScreenPicked(bool on) { m_bScreenPicked = on; }
    virtual bool IsSame(const CLitSensor* sensor) const { return sensor == this; }
    /// @}

    /// Pointer
    /// @{
    /// True when the sensor joins the drag.
    virtual bool OnMouseDown(CLitViewport*, const QPoint& /*point*/) { return false; }
    virtual void OnMouseMove(CLitViewport*, const QPoint& /*press*/, const QPoint& /*current*/) {}
    /// Adds what the drag has changed to the map.
    virtual void OnMouseUp(CLitViewport*, const QPoint& /*press*/, const QPoint& /*release*/,
                           CLitPropertyMap*) {}
    virtual void OnClick(CLitViewport*, const QPoint& /*press*/) {}
    virtual void SetHoverCursor();
    /// Parts that count as objects of their own while the pointer moves over them; -1 for none.
    /// @{
    virtual bool HasHoverZones() const { return false; }
    virtual std::int32_t GetHoverZone() const { return -1; }
    /// @}
    /// True when the sensor had a link to follow.
    virtual bool FollowLink() { return false; }
    /// @}

    /// Anchors, by id; each held by one reference
    /// @{
    /// False for null and when the id is taken.
    virtual bool AddAnchor(CLitAnchor* anchor);
    /// Removes the one of the same id; false when there is none.
    virtual bool RemoveAnchor(CLitAnchor* anchor);
    /// True when at least one was added.
    bool AddAnchors(const std::vector<CLitAnchor*>& anchors);
    void RemoveAllAnchors();
    CLitAnchor* FindAnchor(std::int32_t id) const;
    std::size_t GetAnchorCount() const { return m_anchors ? m_anchors->size() : 0; }
    const std::map<std::int32_t, LitRef<CLitAnchor>>& GetAnchorMap() const;
    /// Appends them in the order of their ids.
    void GetAnchors(std::vector<CLitAnchor*>& list) const;
    void CollectAnchors(std::set<CLitAnchor*>& set) const;
    /// Turns the origin of a 2D anchor that belongs to this object into pixels of a viewport of
    /// that size; false when such origins are pixels already. Panels and texts with many points
    /// have anchors in coordinates of their own.
    virtual bool PlaceAnchor2D(sglVec3f& /*origin*/, int /*width*/, int /*height*/) const {
        return false;
    }
    /// One of the object's anchors has been attached to the group. Annotations that place
    /// themselves by their anchors begin to observe it (LitObservedGroups).
    virtual void FollowAnchorOwner(CLitKAssyGroup& /*owner*/) {}
    /// The draggable ones; none while Alt is held.
    virtual void DrawAnchors(CLitDC* dc);
    /// Drags of a handle: the sensor gets a copy of the anchor, moved under the pointer.
    /// @{
    virtual bool OnAnchorDragStart(CLitAnchor*) { return false; }
    virtual void OnAnchorDrag(CLitAnchor*) {}
    virtual void OnAnchorDragEnd(CLitAnchor*) {}
    /// Instead of the end.
    virtual void AbortAnchorDrag() {}
    /// @}
    /// @}

private:
    bool Select(CLitDC* dc);

    // Few sensors have any.
    std::unique_ptr<std::map<std::int32_t, LitRef<CLitAnchor>>> m_anchors;
    bool m_bPickable = true;
    bool m_bScreenPicked = false;
};
