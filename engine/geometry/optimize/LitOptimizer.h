#pragma once

#include "Fennix/object/LitObject.h"
#include "sgl/base/sglBoxBound.h"
#include "sgl/base/sglRef.h"
#include "sgl/sglMatrix.h"

#include <QString>

#include <vector>

class sglDrawable;
class sglGeode;
class sglGeoSet;
class sglGroup;
class sglMonoIndexedTriangleStripSet;
class sglNode;

/// Rewrites geometry: joins sets that look alike, so that fewer and larger ones are drawn, and
/// changes sets as a whole. It keeps nothing between calls; null arguments are ignored.
class CLitOptimizer : public CLitObject {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitOptimizer); }

    /// A new group with one geode that holds everything below the node, in world coordinates, and
    /// before it a geode for each one that had points. Null when there is no geometry; the node
    /// stays as it is.
    sglRef<sglGroup> MergeSubtree(sglNode* node, const QString& name);
    /// Joins the sets of each geode below a group, and puts the group's largest children first.
    virtual void Optimize(sglNode* node);
    void OptimizeGeode(sglGeode* geode);

    /// Sets as a whole. They get new arrays: other sets that read the old ones stay as they are.
    /// @{
    /// Vertices as points, normals as directions. `fixOrientation` turns the triangles round when
    /// the matrix mirrors, so that their fronts stay in front.
    static void TransformGeoSet(sglGeoSet* set, const sglMatrixf& matrix, bool updateBound,
                                bool fixOrientation);
    static void TransformGeode(sglGeode* geode, const sglMatrixf& matrix, bool updateBound);
    static void FlipGeoSet(sglGeoSet* set, bool negateNormals);
    static void FlipGeode(sglGeode* geode, bool negateNormals);
    /// @}

    /// Boxes of the transformed vertices, without points.
    /// @{
    static sglBoxBound GetGeoSetBound(const sglGeoSet* set, const sglMatrixf& matrix);
    static sglBoxBound GetGeodeBound(const sglGeode* geode, const sglMatrixf& matrix);
    static sglBoxBound GetListBound(const std::vector<sglRef<sglDrawable>>& drawables,
                                    const sglMatrixf& matrix);
    /// @}

    /// Textures that came with the geometry: every layer in use of every material
    /// @{
    /// GL_MODULATE or GL_DECAL
    static void SetTextureEnvMode(sglGeode* geode, int mode);
    /// 0 repeats, 1 clamps.
    static void SetTextureWrap(sglGeode* geode, int wrap);
    static void SetTextureTransparency(sglGeode* geode, bool on);
    static void SetTextureName(sglGeode* geode, const QString& path);
    static void ResetTextureLayers(sglGeode* geode);
    /// @}

    /// Appends a set for each connected part: strips are connected by the vertices they share.
    /// Parts come in the order of their first strips, with vertices of their own.
    static void SplitConnectedStrips(const sglMonoIndexedTriangleStripSet* set,
                                     std::vector<sglRef<sglGeoSet>>& parts);
};
