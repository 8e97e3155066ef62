#pragma once

#include "engine/actors/shapes/LitDomain.h"
#include "engine/scene/drawn/LitActorMesh.h"
#include "engine/scene/drawn/LitDrawHack.h"

template <class Owner>
class LitPropertyTable;

/// The dot that stands for a primitive without a type.
class CLitDrawDomainPoint : public CLitDrawHack {
public:
    CLitDrawDomainPoint();

    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;
};

/// A part whose mesh is generated from a few dimensions: line, square, disc, box, sphere, cylinder
/// or cone. Documents store the dimensions, not the mesh.
class CLitActorPrim : public CLitActorMesh {
public:
    explicit CLitActorPrim(CLitVornic* core) : CLitActorMesh(core) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitActorPrim); }
    CLitActorPrim* Clone() const override;
    void CopyFrom(const CLitModifiable& source) override;
    std::uint32_t GetKinds() const override { return LIT_KIND_MESH | LIT_KIND_PRIMITIVE; }

    /// Who chooses another type also gets dimensions that suit it, derived from the present ones. A
    /// type that comes from the animation, a view or a file only gets those that nobody has set.
    void SetDomainType(std::uint32_t type);
    void SetDimension(CLitDomain::Dimension dimension, float value);
    /// Gives the dimensions their stored values, which a type set before or after them has hidden.
    void ResetDimensions();
    /// Replaces the mesh and keeps its look: the document's offset of flat shapes may be another.
    void RebuildGeometry();

    void GetModifiers(CLitModifierList& list, bool all) override;
    LitRef<CLitIModifier> MakeModifierForId(std::int32_t id, bool all) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;

private:
    static const LitPropertyTable<CLitActorPrim>& GetProperties();

    void ChooseDimensions();
    /// Those that the present type lacks, from those that are set.
    void DeriveDimensions();

    CLitDomain m_domain;
    /// Multiplies the document's offset of flat shapes, from the next rebuild on.
    float m_fOffsetLevel = 1;
    /// Those that nobody has set.
    std::vector<CLitDomain::Dimension> m_derivedDimensions;
};
