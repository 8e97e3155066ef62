#pragma once

#include "engine/scene/drawn/LitDrawComponent.h"
#include "Fennix/values/LitColor.h"

/// How the indices of a group make triangles.
enum LitSurfaceGroupType : std::uint32_t {
    LIT_SURFACE_TRIANGLES = 0,
    LIT_SURFACE_STRIP = 1,
    LIT_SURFACE_FAN = 2
};

/// The geometry of a surface as documents hold it.
struct LitSurfaceData {
    /// Counts, types and indices fit each other and the points.
    bool IsConsistent() const;
    /// Three indices a triangle. Groups of an unknown type have none.
    std::vector<std::uint32_t> Triangulate() const;

    std::vector<sglVec3f> m_vPoints;
    /// How many indices each group has. Without groups the points are one line strip.
    std::vector<std::uint32_t> m_vTriangles;
    std::vector<std::uint32_t> m_vIndices;
    /// LitSurfaceGroupType of each group.
    std::vector<std::uint32_t> m_vTypes;
};

/// A filled area of an annotation: unlit, in its actor's colour and over everything else.
class CLitDrawSurface : public CLitDrawComponent {
public:
    CLitDrawSurface();

    std::size_t GetObjectSize() const override { return sizeof(CLitDrawSurface); }
    /// Red, until its actor gives it a colour.
    CLitDrawSurface* Clone() const override;
    void GetModifiers(CLitModifierList& list, bool all) override;

    const LitSurfaceData& GetData() const { return m_data; }
    /// Inconsistent data leaves the surface empty.
    void SetData(LitSurfaceData data);
    void SetColor(const CLitColor& color) { m_color = color; }

    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    void ReadXml(const platform::XmlElement& element) override;

    bool sortsLast() const override { return true; }
    void computeBound() override;
    void drawImpl(const sglTexCoordList& texCoords) override;
    /// The edges that only one triangle has, in the camera's coordinates.
    void Vectorize(Segments& segments, const CLitFrame& frame, CLitDC* dc) override;

private:
    LitSurfaceData m_data;
    std::vector<std::uint32_t> m_corners;
    CLitColor m_color{255, 0, 0, 255};
};
