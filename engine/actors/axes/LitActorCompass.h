#pragma once

#include "engine/actors/axes/LitDrawCompass.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitICompass.h"

class CLitNavigator;
class CLitPropAction;
class CLitPropPath;

/// The orientation indicator in the corner of each viewport; a click on one of its planes looks
/// along that plane's normal. Every document has one. The scene manager holds it; it stands in no
/// tree and isn't saved: navigators and views keep its settings.
class CLitActorCompass : public CLitActor, public CLitICompass {
public:
    /// The handle that shows while the compass is selected, in pixels.
    static constexpr std::int32_t ANCHOR = 1000;

    explicit CLitActorCompass(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitActorCompass); }
    /// A new compass of the same document.
    CLitActorCompass* Clone() const override { return new CLitActorCompass(GetVornic()); }
    std::uint32_t GetKinds() const override { return LIT_KIND_COMPASS | LIT_KIND_2D_OVERLAY; }
    bool CanRemove() const override { return false; }
    bool IsInSceneBound() const override { return false; }

    const CLitDrawCompass& GetDrawCompass() const { return m_figure; }

    using CLitActor::HitTest;
    Handle HitTest(const QPoint& point, const CLitViewport& viewport) const override;
    bool Hover(const std::optional<QPoint>& point, CLitViewport& viewport) override;
    void DrawHover(const CLitViewport& viewport) const override;

    /// Properties
    /// @{
    void ReadProperty(CLitProperty& property) const override;
    void ApplyProperty(const CLitProperty& property) override;
    void KeepVisibility(bool shown) override;
    /// Has the settings that the compass has at rest kept as those of a document.
    void KeepNeutralValues();
    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> FindModifier(std::int32_t id, bool all) override;
    /// A geometry or model file in place of the planes; empty brings them back.
    void SetGeomPath(const QString& path);
    void Reset(CLitPropAction* action);
    void CollectFileReferences(std::set<QString>& files) const override;
    /// @}

    /// Dragging by the handle
    /// @{
    void DrawAnchors(CLitDC* dc) override;
    void SetPositionFromAnchor(const CLitAnchor& anchor);
    bool OnAnchorDragStart(CLitAnchor* anchor) override;
    void OnAnchorDrag(CLitAnchor* anchor) override;
    void OnAnchorDragEnd(CLitAnchor* anchor) override;
    void AbortAnchorDrag() override;
    /// @}

private:
    void SetSetting(CLitProperty* property);
    CLitNavigator* GetNavigator() const;
    void Keep(const CLitProperty& setting);
    sglRef<sglNode> LoadGeometry(const QString& file) const;

    CLitDrawCompass m_figure;
    QString m_strGeomPath;
    /// From the web.
    bool m_bAwaitsGeometry = false;
    sglVec3f m_vDragStart;

    Handle m_eHover = NOTHING;
    /// Where the pointer came onto that plane.
    QPoint m_hoverPoint;
    std::int32_t m_nHoverViewport = -1; // by its serial number
};
