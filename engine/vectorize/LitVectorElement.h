#pragma once

#include "engine/geometry/math/LitBBox.h"
#include "engine/vectorize/LitVectorStyle.h"
#include "engine/vectorize/LitVectorWindow.h"
#include "sgl/sglMatrix.h"

#include <array>
#include <memory>

class CLitImage;
class CLitMatRender;
class CLitVectoWriter;
class CLitVectorMesh;
class CLitVectorMeshBuilder;
class CLitVectorText;
class LitWidgetTexture;
class QBrush;
struct LitGlyphLine;
struct LitVectoPaint;

/// Attributes that an element inherits from the groups above it.
struct LitVectorPlace {
    CLitVectorStyle m_style = {};
    sglMatrixf m_matrix = {};
    /// For the widths of lines and the lengths of their dashes.
    float m_fLineScale = 1;

    sglVec3f Transform(const sglVec3f& point) const {
        return TransformVec4(point, 1.0f, m_matrix).xyz();
    }
};

/// Where and how a drawing is exported.
struct LitVectorExport {
    CLitVectoWriter& m_writer;
    float m_fAlpha = 1;
    /// For the widths of lines, but not their dashes.
    float m_fWidthFactor = 1;
    /// For a drawing in the scene: takes its points to the window, y downwards.
    const CLitMatRender* m_pProjector = nullptr;
    bool m_bWithText = true;
};

/// What a fill, a stroke or a picture covers, as triangles.
struct LitVectorCover {
    std::vector<sglVec3f> m_corners;
    /// Nothing where none is painted.
    std::optional<CLitColor> m_color = {};
};

/// A node of a vector drawing, whose y grows downwards. A reader builds the tree; afterwards it
/// doesn't change, and all widgets that show the file share it.
class CLitVectorElement : public CLitObject {
public:
    /// Flat, in the coordinates of the parent; lines have no width.
    virtual CLitBBox GetBound(const CLitVectorStyle& inherited = {}) const = 0;
    virtual void Export(const LitVectorExport& output, const LitVectorPlace& place) const = 0;
    /// Appends the explicit dash arrays, scaled as they are drawn.
    virtual void CollectDashArrays(std::vector<std::vector<float>>& /*arrays*/,
                                   const LitVectorPlace& /*place*/) const {}
    virtual void AddToMesh(CLitVectorMeshBuilder& builder, const LitVectorPlace& place) const = 0;
    /// What is seen of the element in the window, which is in the coordinates of the parent:
    /// itself, if it lies inside, or null. Shapes and groups are cut, texts and markers stay whole.
    virtual LitRef<CLitVectorElement> Trim(const CLitVectorWindow& window,
                                           const CLitVectorStyle& inherited);
    /// Takes out what isn't seen in the windows of groups, the innermost first.
    virtual void Clip() {}
    /// What the element covers, also where it isn't painted; later ones lie above.
    virtual void CollectCovers(std::vector<LitVectorCover>& covers,
                               const LitVectorPlace& place) const;

    CLitVectorStyle m_style;

protected:
    /// The element's own style, completed.
    CLitVectorStyle Inherit(const CLitVectorStyle& inherited) const;
};

class CLitVectorGroup : public CLitVectorElement {
public:
    CLitVectorGroup();
    ~CLitVectorGroup() override;

    /// Later children are drawn over earlier ones. Null is ignored.
    void AddChild(const LitRef<CLitVectorElement>& element);
    const std::vector<LitRef<CLitVectorElement>>& GetChildren() const { return m_children; }
    /// Before the first drawing.
    void ReplaceChildren(std::vector<LitRef<CLitVectorElement>> children) {
        m_children = std::move(children);
    }

    /// Draws the finished tree in the current coordinates, with blending as the caller has set it.
    /// A line of width 1 is `pixelScale` pixels wide. `smooth` is for targets without
    /// multisampling. The tree is tessellated at the first call.
    void Draw(float pixelScale, float alpha, bool smooth) const;
    const CLitVectorMesh& GetMesh(bool smooth) const;

    CLitBBox GetBound(const CLitVectorStyle& inherited = {}) const override;
    void Export(const LitVectorExport& output, const LitVectorPlace& place) const override;
    void CollectDashArrays(std::vector<std::vector<float>>& arrays,
                           const LitVectorPlace& place) const override;
    void AddToMesh(CLitVectorMeshBuilder& builder, const LitVectorPlace& place) const override;
    LitRef<CLitVectorElement> Trim(const CLitVectorWindow& window,
                                   const CLitVectorStyle& inherited) override;
    void Clip() override;
    void CollectCovers(std::vector<LitVectorCover>& covers,
                       const LitVectorPlace& place) const override;

    /// From the children's coordinates to the parent's.
    sglMatrixf m_matrix;
    /// Where the children are seen, in their coordinates: in all of them. For Clip, which takes
    /// them away.
    std::vector<CLitVectorWindow> m_windows;
    QString m_id;

protected:
    virtual LitVectorPlace GetChildPlace(const LitVectorPlace& place) const;

private:
    /// The window is in the children's coordinates, the style is that of the group, completed.
    std::vector<LitRef<CLitVectorElement>> FindInside(const CLitVectorWindow& window,
                                                      const CLitVectorStyle& style) const;

    std::vector<LitRef<CLitVectorElement>> m_children;
    /// By `smooth`.
    mutable std::array<std::unique_ptr<CLitVectorMesh>, 2> m_meshes;
};

/// An arrowhead, or another sign that stands on a line. It has the style of that line, but its
/// children only take over the opacity and the colours that they ask for.
class CLitVectorMarker : public CLitVectorGroup {
public:
    /// It stays or goes as a whole.
    LitRef<CLitVectorElement> Trim(const CLitVectorWindow& window,
                                   const CLitVectorStyle& inherited) override {
        return CLitVectorElement::Trim(window, inherited);
    }

    /// By the width of the line's stroke.
    bool m_bGrowsWithLine = true;

protected:
    LitVectorPlace GetChildPlace(const LitVectorPlace& place) const override;
};

/// Straight segments. Unless its style says otherwise, a path is filled in black, as if it were
/// closed, and has no stroke.
class CLitVectorElementPath : public CLitVectorElement {
public:
    using Subpath = std::vector<sglVec3f>;

    /// Valid until the next one is added.
    Subpath& AddSubpath() { return m_subpaths.emplace_back(); }
    const std::vector<Subpath>& GetSubpaths() const { return m_subpaths; }

    CLitBBox GetBound(const CLitVectorStyle& inherited = {}) const override;
    void Export(const LitVectorExport& output, const LitVectorPlace& place) const override;
    void CollectDashArrays(std::vector<std::vector<float>>& arrays,
                           const LitVectorPlace& place) const override;
    void AddToMesh(CLitVectorMeshBuilder& builder, const LitVectorPlace& place) const override;
    LitRef<CLitVectorElement> Trim(const CLitVectorWindow& window,
                                   const CLitVectorStyle& inherited) override;
    void CollectCovers(std::vector<LitVectorCover>& covers,
                       const LitVectorPlace& place) const override;

    /// All subpaths are. Where only some are, these end at their first points.
    bool m_bClosed = false;
    /// In place of the fill's colour, where that can be shown; in the path's coordinates. Null for
    /// none.
    std::shared_ptr<const QBrush> m_gradient;

private:
    LitVectoPaint GetPaint(const CLitVectorStyle& style, float alpha) const;

    std::vector<Subpath> m_subpaths;
};

/// A piece of text in one line. Its font is that of its own style alone.
class CLitVectorElementText : public CLitVectorElement {
public:
    CLitVectorElementText();
    ~CLitVectorElementText() override;

    /// Those of the text in that font.
    void SetGlyphs(const std::shared_ptr<const LitGlyphLine>& glyphs);

    CLitBBox GetBound(const CLitVectorStyle& inherited = {}) const override;
    void Export(const LitVectorExport& output, const LitVectorPlace& place) const override;
    void AddToMesh(CLitVectorMeshBuilder& builder, const LitVectorPlace& place) const override;

    /// The left end of the base line.
    sglVec3f m_start{0, 0, 0};
    QString m_text;

private:
    /// The distance between two lines, by which glyphs are scaled.
    float GetLineHeight() const;

    const LitRef<CLitVectorText> m_glyphs;
};

/// A photo in a drawing. Its units are the pixels, from the upper left corner.
class CLitVectorElementPicture : public CLitVectorElement {
public:
    /// The image must have pixels.
    explicit CLitVectorElementPicture(const LitRef<CLitImage>& image);
    ~CLitVectorElementPicture() override;

    const CLitImage& GetImage() const { return *m_image; }
    CLitBBox GetBound(const CLitVectorStyle& inherited = {}) const override;
    /// Whole, and opaque.
    void Export(const LitVectorExport& output, const LitVectorPlace& place) const override;
    void AddToMesh(CLitVectorMeshBuilder& builder, const LitVectorPlace& place) const override;
    LitRef<CLitVectorElement> Trim(const CLitVectorWindow& window,
                                   const CLitVectorStyle& inherited) override;

private:
    const LitRef<CLitImage> m_image;
    std::shared_ptr<const LitWidgetTexture> m_texture;
    /// What is seen, in convex pieces.
    std::vector<std::vector<sglVec3f>> m_parts;
};
