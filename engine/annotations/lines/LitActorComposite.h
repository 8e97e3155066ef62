#pragma once

#include "engine/factories/LitDrawComponentFactory.h"
#include "engine/scene/drawn/LitPub.h"

/// A publication actor made of drawable components, which lie in its geode, list their properties
/// with the actor's and are written into its element.
class CLitActorComposite : public CLitPub, public CLitIComposite {
public:
    explicit CLitActorComposite(CLitVornic* core);
    ~CLitActorComposite() override;

    std::size_t GetObjectSize() const override { return sizeof(CLitActorComposite); }
    CLitActorComposite* Clone() const override;
    void CopyFrom(const CLitModifiable& source) override;

    /// Components, in the order in which they were added; one may be listed twice
    /// @{
    const std::vector<LitRef<CLitDrawComponent>>& GetComponents() const { return m_components; }
    /// Only lists it: the caller puts it into the geode. Null is ignored.
    void AddComponent(CLitDrawComponent* component) override;
    /// Its first entry; false when it has none.
    virtual bool RemoveComponent(CLitDrawComponent* component);
    virtual void ClearComponents();
    /// Material, geode, anchors, values and components as copies of the source's.
    virtual void RebuildComponents(const CLitActorComposite& source);
    /// @}

    /// Null also empties the list of components.
    void SetGeode(sglNode* node) override;
    /// Computed again whenever a component's own bound has changed.
    const CLitBBox& GetBound() override;
    double PickDepth(CLitDC* dc, const std::uint32_t* buffer, const CLitAxis* ray) override;
    /// The straight lines of the polyline components.
    void RecognizeFeatures() override;
    /// Components have no outline.
    void BuildRepresentation(std::int32_t) override {}
    void GetFramedComponents(std::vector<FramedComponent>& list) override;

    void GetModifiers(CLitModifierList& list, bool all) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    /// The actor's element with its components, for subclasses to add to; null when the actor isn't
    /// stored.
    virtual platform::XmlElement WriteXml(const platform::XmlElement& parent,
                                          CLitSaveContext* context);

private:
    std::vector<LitRef<CLitDrawComponent>> m_components;
    // What the cached bound was computed from.
    CLitBBox m_drawablesBound;
};
