#pragma once

#include "engine/annotations/labels/LitVectorText.h"
#include "engine/geometry/math/LitBBox.h"
#include "engine/geometry/mesh/LitFilledPolygon.h"
#include "Fennix/object/LitRef.h"
#include "Fennix/values/LitColor.h"
#include "platform/GlBuffer.h"
#include "sgl/sglMatrix.h"

#include <QBrush>
#include <QRect>
#include <QTransform>

#include <array>
#include <map>
#include <memory>

class CLitImage;
class LitWidgetTexture;

/// In the plane, for the toolkit's painter.
inline QTransform LitToPaintTransform(const sglMatrixf& matrix) {
    const sglVec3f x = matrix.column(0), y = matrix.column(1), origin = matrix.column(3);
    return {x.x, x.y, y.x, y.y, origin.x, origin.y};
}

/// A vector drawing as triangles and lines in one buffer, valid for every zoom and viewport.
class CLitVectorMesh {
public:
    /// Layout of GL_C4UB_V2F.
    struct Vertex {
        std::array<std::uint8_t, 4> m_color;
        sglVec2f m_position;
    };
    /// A text that draws its own smooth edges.
    struct Text {
        LitRef<CLitVectorText> m_glyphs;
        /// From the start of its base line to the drawing.
        sglMatrixf m_matrix;
        float m_fSize;
        CLitColor m_color;
    };
    struct Picture {
        /// The drawing's own.
        const CLitImage* m_pImage;
        std::shared_ptr<const LitWidgetTexture> m_texture;
        /// From its pixels, y downwards, to the drawing.
        sglMatrixf m_matrix;
        /// What is seen of it, in pixels, as convex pieces.
        std::vector<std::vector<sglVec3f>> m_parts;
        float m_fOpacity;
    };
    enum class Kind {
        LIT_TRIANGLES,
        /// Pairs of vertices, or strips when they are dashed.
        LIT_LINES,
        /// Lines of one pixel, which smooth the border of a fill.
        LIT_EDGES,
        LIT_TEXTS,
        LIT_PICTURES
    };
    /// What the primitives of one draw call have in common.
    struct State {
        Kind m_kind;
        float m_fWidth = 0;
        std::vector<float> m_dashes = {};
        /// Number of a see-through outline that meets itself: it is drawn by itself, and each pixel
        /// once. 0 for all others.
        std::uint32_t m_nOutline = 0;

        auto operator<=>(const State&) const = default;
    };
    /// Where lines without dashes turn, or have a round end.
    struct Corner {
        Vertex m_vertex;
        /// The gap that the line has there, in its widths.
        float m_fGap;
    };
    /// What some triangles are filled with in place of their colour, where a painter draws them.
    struct Gradient {
        QBrush m_brush;
        /// Vertices of the batch.
        std::size_t m_nFirst, m_nEnd;
    };
    struct Batch {
        State m_state;
        std::vector<Vertex> m_vertices = {};
        /// In the order of their vertices.
        std::vector<Gradient> m_gradients = {};
        /// Vertex counts of the single lines.
        std::vector<int> m_strips = {};
        std::vector<Corner> m_corners = {};
        std::vector<Text> m_texts = {};
        std::vector<Picture> m_pictures = {};
    };

    CLitVectorMesh(std::vector<Batch> batches, bool smooth);

    /// See CLitVectorGroup::Draw.
    void Draw(float pixelScale, float alpha) const;
    /// In the order in which they are drawn.
    const std::vector<Batch>& GetBatches() const { return m_batches; }

private:
    void BindVertices(float alpha) const;

    const std::vector<Batch> m_batches;
    const bool m_bSmooth;
    /// The vertices of all batches, faded by m_fBufferAlpha.
    mutable platform::GlBuffer m_buffer;
    mutable float m_fBufferAlpha = -1;
};

/// Takes shapes in painting order and gathers them into few batches. A shape joins an earlier
/// batch of its state unless something in between lies where it does, so the picture is the same.
class CLitVectorMeshBuilder {
public:
    /// The bound is that of all shapes.
    CLitVectorMeshBuilder(const CLitBBox& bound, bool smooth);

    bool IsSmooth() const { return m_bSmooth; }
    /// The gradient may be null.
    void AddTriangles(const std::vector<sglVec3f>& corners, const CLitColor& color,
                      const QBrush* gradient = nullptr);
    void AddLines(const std::vector<LitContour>& contours, bool closed, const CLitColor& color,
                  float width, std::vector<float> dashes, bool roundEnds);
    void AddEdges(const std::vector<LitContour>& contours, bool closed, const CLitColor& color);
    void AddSmoothText(const CLitVectorMesh::Text& text);
    void AddPicture(const CLitVectorMesh::Picture& picture);
    std::unique_ptr<CLitVectorMesh> Finish();

private:
    void AddContours(CLitVectorMesh::State state, const std::vector<LitContour>& contours,
                     bool closed, const CLitColor& color, bool roundEnds = false);
    /// The earliest batch that may draw a shape within the box, which must not be empty.
    CLitVectorMesh::Batch& ChooseBatch(const CLitVectorMesh::State& state, const CLitBBox& box);
    QRect GetCells(const CLitBBox& box) const;

    const CLitBBox m_bound;
    const bool m_bSmooth;
    std::vector<CLitVectorMesh::Batch> m_batches;
    std::uint32_t m_nOutlines = 0;
    /// Indexes of batches, ascending.
    std::map<CLitVectorMesh::State, std::vector<std::uint32_t>> m_batchesByState;
    /// For each cell of a grid over the bound, the last batch that draws there.
    std::vector<std::uint32_t> m_topBatches;
};
