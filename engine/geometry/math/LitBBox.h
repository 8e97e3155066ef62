#pragma once

#include <vector>

#include "sgl/base/sglSphereBound.h"

/// Parts of a box that CLitBBox::Draw draws.
enum LitBBoxDrawMode {
    LIT_BBOX_OUTLINE = 0,
    LIT_BBOX_FACES = 1,
    LIT_BBOX_DASHED = 2,
    LIT_BBOX_CORNERS = 3,
    LIT_BBOX_NOTHING = 4,
};

/// The engine's axis-aligned box. A flat one lives in a plane: its z stays 0.
class CLitBBox : public sglBoxBound {
public:
    explicit CLitBBox(bool flat = false) : m_bFlat(flat) {}
    CLitBBox(const sglVec3f& a, const sglVec3f& b, bool flat = false);
    CLitBBox(const sglBoxBound& box) : sglBoxBound(box) {}

    bool IsFlat() const { return m_bFlat; }
    /// Flattens what the box holds; nothing brings the height back.
    void SetFlat(bool flat);

    void GetMinMax(sglVec3f& minimum, sglVec3f& maximum) const;
    /// Sizes and centre are 0 for an empty box.
    sglVec3f GetSize() const { return isEmpty() ? sglVec3f{} : max - min; }
    float GetMinSize() const;
    float GetMaxSize() const;
    float GetDiagonal() const { return GetSize().length(); }
    sglVec3f GetCenter() const { return isEmpty() ? sglVec3f{} : (min + max) * 0.5f; }
    sglSphereBound<float> GetSphereBound() const { return {GetCenter(), GetDiagonal() / 2}; }
    /// Appends the eight corners.
    void GetCorners(std::vector<sglVec3f>& corners) const;

    bool Contains(const sglVec3f& point) const;
    /// Boxes at most `margin` apart intersect. The height counts only when both have one.
    bool Intersects(const CLitBBox& other, double margin = 0) const;
    bool IntersectsFlat(const CLitBBox& other, double margin = 0) const;
    /// Whether the endless line meets the box.
    bool IntersectsLine(const sglVec3f& point, const sglVec3f& direction) const;

    void ExtendBy(const sglVec3f& point);
    void ExtendBy2D(float x, float y) { ExtendBy({x, y, 0}); }
    void SetFromCorners(const sglVec3f& a, const sglVec3f& b);
    /// An empty box becomes a copy, flat or not.
    void Merge(const CLitBBox& other);
    /// Becomes the box of its transformed corners.
    void Transform(const sglMatrixf& matrix);
    void ScaleAboutCenter(float factor);
    void Inflate(double margin);
    /// Keeps the common part; an empty `other` changes nothing.
    void IntersectWith(const CLitBBox& other);

    using sglBoxBound::draw;
    /// In the current colour.
    void Draw(LitBBoxDrawMode mode) const;

private:
    bool m_bFlat = false;
};
