#pragma once

#include "Fennix/object/LitObject.h"
#include "Fennix/object/LitRef.h"

#include <cstdint>
#include <vector>

class CLitActor;
class CLitAnchor;
class CLitGLFrameBuffer;
class CLitRenderer;
class CLitSensor;
class CLitShaderProgram;
class QPoint;

/// Picking by identity colours: a pass draws each object in a flat colour that encodes its number
/// (red + 256 green + 65536 blue, from 1), so that one pixel tells what lies under a point. The
/// objects of the last pass are kept alive until the next one.
class CLitPickColors {
public:
    explicit CLitPickColors(CLitRenderer& renderer) : m_renderer(renderer) {}

    /// Draws actors, widgets and anchors into a buffer of the viewport's size with colour and
    /// depth, which the look-ups then read and which must live as long as they do.
    void Render(CLitGLFrameBuffer& buffer);
    void ClearPickIds() { m_objects.clear(); }

    /// Around the drawing of an actor; nothing outside of the pass.
    /// @{
    void PreDrawPickColor(CLitActor* actor);
    void EndPickingProgram();
    /// @}

    /// Look-ups; null for the background, outside of the buffer and before the first pass. Points
    /// count from the top.
    /// @{
    CLitObject* FindPickId(std::uint32_t id) const;
    CLitObject* ReadPickColorAt(const QPoint& point) const;
    CLitSensor* PickSensorAt(const QPoint& point) const;
    CLitAnchor* PickAnchorAt(const QPoint& point) const;
    /// @}

private:
    /// Null outside of the pass.
    CLitShaderProgram* BeginPickingProgram();
    void SetPickColor(CLitShaderProgram& program, CLitObject* object);
    static void SetPickingBackColor(CLitShaderProgram& program);
    void DrawAnchorPickIds(const std::vector<CLitActor*>& actors);

    CLitRenderer& m_renderer;
    CLitGLFrameBuffer* m_pBuffer = nullptr;
    std::vector<LitRef<CLitObject>> m_objects; // at their number less one
};
