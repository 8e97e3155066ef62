#pragma once

#include "engine/scene/anchors/LitSensor.h"
#include "Fennix/values/LitColor.h"

#include <QString>

#include <span>

/// What a drag of a handle does. Arrows move along their axis, rings turn about it.
enum LitGizmoHandleId : std::int32_t {
    LIT_HANDLE_X = 0,
    LIT_HANDLE_Y = 1,
    LIT_HANDLE_Z = 2,
    LIT_HANDLE_XY = 3,
    LIT_HANDLE_ZX = 4,
    LIT_HANDLE_YZ = 5,
    /// Free rotation.
    LIT_HANDLE_CENTER = 6
};

/// A visible part of a gizmo, in units of the gizmo's size. The gizmo sets OpenGL up for it.
class CLitGizmoHandle : public CLitSensor {
public:
    CLitGizmoHandle(LitGizmoHandleId id, const CLitFrame& frame);

    const LitGizmoHandleId m_nHandle;
    /// Of the axis that it stands for.
    CLitColor m_color;
    /// Of its surfaces.
    CLitColor m_fillColor;

protected:
    /// Stronger while the pointer is on it.
    CLitColor GetFillColor(const CLitDC& dc) const;
    /// The viewer sees it from the side to which the gizmo's third axis points.
    bool IsFacing() const;
    /// In its colour from the front, white from behind.
    void DrawTwoSidedSector(const CLitDC& dc, const sglVec3f& center,
                            std::span<const sglVec3f> rim) const;
};

/// An arrow along its z axis.
class CLitSensAxis : public CLitGizmoHandle {
public:
    using CLitGizmoHandle::CLitGizmoHandle;
    std::size_t GetObjectSize() const override { return sizeof(CLitSensAxis); }

    void SetLabel(const QString& text) { m_label = text; }
    void DrawContent(CLitDC* dc) override;

    /// Where the head begins.
    float m_fConePosition = 0.7f;

private:
    void ComputeBound() override;
    void DrawArrowHead(int layer) const;

    QString m_label;
};

/// A quarter of an ellipse in its plane z = 0, or a small disc.
class CLitSensPlane : public CLitGizmoHandle {
public:
    using CLitGizmoHandle::CLitGizmoHandle;
    std::size_t GetObjectSize() const override { return sizeof(CLitSensPlane); }

    /// In either order.
    void SetRadii(float a, float b);
    void DrawContent(CLitDC* dc) override;

    bool m_bDisc = false;

private:
    void ComputeBound() override;
    sglVec3f GetCenter() const;
    sglVec3f GetRimPoint(int degrees, float xFactor, float yFactor) const;
    std::vector<sglVec3f> GetRim(float factor) const;

    float m_fSmallRadius = 0.5f, m_fLargeRadius = 0.5f;
};

/// A ring around its z axis, with a graduated quarter.
class CLitSensRot : public CLitGizmoHandle {
public:
    static constexpr float RADIUS = 0.6f;

    using CLitGizmoHandle::CLitGizmoHandle;
    std::size_t GetObjectSize() const override { return sizeof(CLitSensRot); }

    void DrawContent(CLitDC* dc) override;

    /// The coloured axis marker follows its z axis instead of its y axis.
    bool m_bMarkerAlongZ = false;

private:
    void ComputeBound() override;
    void DrawQuarter(const CLitDC& dc) const;
    static void DrawRing(const CLitDC& dc);
};

/// The ball in the middle of the rings.
class CLitSensRotCenter : public CLitGizmoHandle {
public:
    CLitSensRotCenter() : CLitGizmoHandle(LIT_HANDLE_CENTER, {}) {}
    std::size_t GetObjectSize() const override { return sizeof(CLitSensRotCenter); }

    void DrawContent(CLitDC* dc) override;

private:
    void ComputeBound() override;
};
