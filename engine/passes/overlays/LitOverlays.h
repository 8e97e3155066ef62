#pragma once

#include "engine/passes/overlays/LitPickColors.h"
#include "engine/render/renderer/LitIRenderPasses.h"

#include <QString>

#include <optional>
#include <unordered_set>
#include <vector>

class CLitDraw;
class CLitTexture;
class LitOverlayPainter;

/// The passes that a renderer lays over its scene: widgets, messages, the hover highlight and the
/// look of the selection. Every renderer has one. All operations need the render context current,
/// draw into the target that is bound and leave the GL state as they found it.
///
/// No pass changes an actor's colour. It sets the GL colour and the pass kind of the drawing
/// context, which tells drawables to set none of their own.
class CLitOverlays : public LitIOverlays {
public:
    explicit CLitOverlays(CLitRenderer& renderer);
    ~CLitOverlays() override;
    static CLitOverlays& Of(const CLitRenderer& renderer);

    void DrawWidgetLayer(int layer) override;
    void DrawStatsOverlay() override;
    QString GetMessage() const override;
    void DrawTextAnnotations() override;

    /// Highlights
    /// @{
    void DrawSelectionHighlight(const std::vector<CLitObject*>& objects, bool front) override;
    void DrawObjectHighlight(CLitObject* object) override;
    /// Translucent, over everything: for the handles of gizmos.
    void DrawYellowHighlight(CLitDraw& object);
    void DrawGlow(const LitHighlight& highlight) override;
    /// @}

    void DrawSelectedObjects(const std::vector<CLitObject*>& objects, bool boxes) override;
    /// Lit from the viewer, over everything and uncut, in the order of the list.
    void DrawObjectsOnTop(const std::vector<CLitDraw*>& objects);
    void DrawInterferences(sglView& view, const std::vector<CLitActor*>& actors) override;

    /// No pass colours these actors until others are given: the picture is drawn without them.
    void LeaveOut(const std::vector<CLitActor*>& actors) {
        m_leftOut = {actors.begin(), actors.end()};
    }
    bool IsLeftOut(const CLitActor& actor) const { return m_leftOut.contains(&actor); }

    void DrawPickingBuffer() override;
    CLitPickColors& GetPickColors() { return m_pickColors; }

private:
    /// Its shape, over everything, with what the actor holds.
    static void DrawHighlightedActor(const LitOverlayPainter& painter, CLitActor& actor);
    void DrawPivot();
    void DrawLogo();
    void LoadLogo(const QString& path);

    CLitRenderer& m_renderer; // owns this
    CLitPickColors m_pickColors;
    /// Only compared.
    std::unordered_set<const CLitActor*> m_leftOut;
    LitRef<CLitTexture> m_logo;
    /// The path that was tried last, also when it gave no picture.
    std::optional<QString> m_logoPath;
};
