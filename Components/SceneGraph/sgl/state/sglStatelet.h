#pragma once

#include "sgl/base/sglObject.h"

#include <iosfwd>
#include <string>

class sglStateCache;

/// Index of each class of statelet in every table that has an entry a kind of state.
namespace sglStateletType {
enum Number : int {
    AlphaTest,
    AntiAliasLine,
    AntiAliasPoint,
    AntiAliasPolygon,
    MSCoverage,
    Blending,
    ColorMask,
    CullMode,
    DepthMask,
    DepthRange,
    DepthSort,
    DepthTest,
    Dithering,
    Fog,
    FrontFace,
    Highlight,
    Lighting,
    LineStipple,
    LineWidth,
    LogicOp,
    Material,
    OcclusionCull,
    PNTriangles,
    PointSize,
    PointParameters,
    PointSprite,
    PolyBackStyle,
    PolyFrontStyle,
    PolygonOffset,
    PolygonStipple,
    ShadeModel,
    Transform,
    Transparency,
    CGVertexProgram,
    CGFragmentProgram,
    ShaderProgram,
    VBODataArray,
    VBOIndexArray,
    TexEnv,
    TexGen,
    Texture,
    TextureMatrix,

    /// With one texture unit; each further unit adds `PerTextureUnit`, in the order from TexEnv on.
    CountWithOneUnit,
    PerTextureUnit = 4
};
}

/// One piece of OpenGL state. Any number of drawables, scenes and views share a statelet.
///
/// Two statelets of one type with the same index, other than `UniqueIndex`, stand for the same
/// OpenGL state, so that the state cache compares no values. Every setter keeps the index right.
class sglStatelet : public sglObject {
public:
    /// Index of a value that has no number of its own: equal to no other statelet.
    static constexpr int UniqueIndex = -1;

    void print(std::ostream& stream, const std::string& indent) const override;

    virtual int getType() const { return m_type; }
    /// 0 for the type's default value. Ask for the type first: a wrapper learns both there.
    int getIndex() const { return m_index; }

    /// Brings the current OpenGL context to this state.
    virtual void apply(sglStateCache& cache) const = 0;

    /// True for the types whose statelets can have the unique index.
    virtual bool hasUniqueValues() const = 0;

protected:
    explicit sglStatelet(int type, int index = 0) : m_index(index), m_type(type) {}

    mutable int m_index;

private:
    const int m_type;
};
