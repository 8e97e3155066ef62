#pragma once

#include "engine/annotations/lines/LitActorComposite.h"
#include "engine/document/scenemanager/LitIAssociatedGeometry.h"
#include "engine/scene/tree/LitTreeCtrlViz.h"

template <class Owner>
class LitPropertyTable;

/// A composite whose components all show the actor's colour, black at first. Polylines keep their
/// own opacity.
class CLitActorCompositeColored : public CLitActorComposite {
public:
    explicit CLitActorCompositeColored(CLitVornic* core);

    void AddComponent(CLitDrawComponent* component) override;

    CLitMaterial& GetMaterial(CLitMaterial& material, bool force = false) const override;
    using CLitActorComposite::GetMaterial;
    /// Only takes the colour; the components stay as they are.
    void UpdateRenderStates(const CLitMaterial& material, unsigned frontFace = 0) override;
    void SetColor(CLitPropColor* property) override;
    using CLitActorComposite::SetAlpha;
    void SetAlpha(CLitPropUChar* property) override;

protected:
    CLitColor GetColor() const;

private:
    void Paint(const CLitColor& color);
};

/// Curves along which parts meet, computed when the document was written.
class CLitActorCompositeIntersect : public CLitActorCompositeColored {
public:
    explicit CLitActorCompositeIntersect(CLitVornic* core);

    std::size_t GetObjectSize() const override { return sizeof(CLitActorCompositeIntersect); }
    CLitActorCompositeIntersect* Clone() const override;
    std::uint32_t GetKinds() const override {
        return CLitPub::GetKinds() | LIT_KIND_COMPOSITE_INTERSECT;
    }

    void AddComponent(CLitDrawComponent* component) override;
    bool IsStayOnTop() const override { return m_bStayOnTop; }
    void SetStayOnTop(bool on);
    /// In millimetres of the sheet.
    float GetLineWidth() const { return m_fLineWidth; }
    void SetLineWidth(float width);

    void GetModifiers(CLitModifierList& list, bool all) override;

private:
    bool m_bStayOnTop = true;
    float m_fLineWidth = 0.5f;
};

/// One item of product manufacturing information, such as a dimension, a datum or a note. The faces
/// that it refers to light up with it, and a click on them picks it.
class CLitActorCompositePmi : public CLitActorCompositeColored,
                              public CLitTreeCtrlViz,
                              public CLitIAssociatedGeometry {
public:
    explicit CLitActorCompositePmi(CLitVornic* core);
    ~CLitActorCompositePmi() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitActorCompositePmi); }
    CLitActorCompositePmi* Clone() const override;
    std::uint32_t GetKinds() const override { return CLitPub::GetKinds() | LIT_KIND_PMI; }
    float GetPickBias() const override { return -0.0005f; }

    /// In the actor's coordinates; copies share it.
    sglGeode* GetAssociatedGeometry() const override { return m_associatedGeometry.get(); }
    void SetAssociatedGeometry(sglGeode* geode);

    void DrawContent(CLitDC* dc) override;
    void GetModifiers(CLitModifierList& list, bool all) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;

protected:
    void ComputeBound() override;

private:
    static const LitPropertyTable<CLitActorCompositePmi>& GetProperties();

    /// For information only: an item of "ActorComposite.PmiType".
    std::uint32_t m_ePmiType = 0;
    sglRef<sglGeode> m_associatedGeometry;
};
