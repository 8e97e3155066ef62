#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "engine/paper/lens/LitDigRenderer.h"

#include <optional>
#include <utility>

class CLitCamera;
class LitLensView;

/// Cuts the scene by a plane that the depth pushes through all that lies in the lens, and marks the
/// cut in red. The plane faces the camera; with locked actors it stays in the scene.
class CLitDigClipPlane : public CLitDigRenderer {
public:
    using CLitDigRenderer::CLitDigRenderer;

    /// A camera's place, and how far from it the plane goes.
    struct Direction {
        CLitFrame m_frame;
        double m_dFar = 0, m_dNear = 0;
    };

    /// Before the lens shows these actors.
    void FitTo(const LitLensView& view, const Actors& actors);
    void LockDirection(const CLitCamera& camera) { m_locked = GetPresentDirection(camera); }
    void SetPlaneFromFrame(const Direction& direction) { m_locked = direction; }
    /// The locked one while there are locked actors, else the camera's.
    Direction GetDirection(const CLitCamera& camera) const;
    /// The origin lies on the plane; z points away from the viewer, into what is kept.
    CLitFrame GetCutFrame(const CLitCamera& camera) const;
    /// The plane, as large as the scene, translucent.
    void DrawCutPlaneBox(CLitRenderer& renderer) const;

    void BeginPick(CLitRenderer& renderer) override;
    void EndPick(CLitRenderer& renderer) override;

    void GetModifiers(CLitModifierList& list, bool all) override;

protected:
    void Render(CLitRenderer& renderer, sglView& view, const Actors& actors) override;

private:
    Direction GetPresentDirection(const CLitCamera& camera) const;
    void EnablePlane(CLitRenderer& renderer) const;
    void DrawSectionBand(CLitRenderer& renderer) const;

    Direction m_locked;
    /// The least and the greatest distance of what the lens shows. Empty where there is nothing.
    std::optional<std::pair<double, double>> m_depths;
};
