#pragma once

#include "sgl/sglMatrix.h"
#include "sgl/sglVec.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

class CLitColor;
class LitCoverageSheet;
class sglDrawable;

/// A corner of a rectangle, in GL's current coordinates, and its place in a sheet, in pixels.
struct LitCoveredCorner {
    sglVec2f m_position, m_texture;
};

/// Collects the small flat primitives of labels and draws them with one call: a call of its own for
/// each costs much more than its few pixels. Lives on the stack while a label is drawn in front of
/// everything; without one, DrawPrimitive draws at once. In a list of labels, what one has
/// collected waits for the next.
class LitPrimitiveBatch {
public:
    /// Collects nothing when `collects` is off, or while another one does.
    LitPrimitiveBatch(const sglDrawable& label, bool collects);
    ~LitPrimitiveBatch();
    LitPrimitiveBatch(const LitPrimitiveBatch&) = delete;
    LitPrimitiveBatch& operator=(const LitPrimitiveBatch&) = delete;

    /// Draws what is waiting. Needed before anything is drawn by other means than these.
    static void Flush();
    /// Calls `draw` when what is waiting has been drawn, in the present coordinates; at once when
    /// nothing is collected.
    static void DrawAfterwards(std::function<void()> draw);

private:
    friend void DrawPrimitive(unsigned primitive, std::span<const sglVec3f> points);
    friend void DrawShadedLine(const sglVec3f& from, const CLitColor& fromColor, const sglVec3f& to,
                               const CLitColor& toColor);
    friend void DrawCovered(const std::shared_ptr<LitCoverageSheet>& sheet,
                            const std::array<LitCoveredCorner, 4>& corners);

    struct Vertex {
        /// In eye coordinates.
        sglVec3f m_position;
        /// Multiplied by its opacity.
        std::uint32_t m_nColor;
        /// In pixels of the sheet.
        sglVec2f m_texture;
    };
    /// Vertices that are drawn with one sheet. Without one there is only one run.
    struct Run {
        std::size_t m_nFirst;
        std::shared_ptr<LitCoverageSheet> m_sheet;

        unsigned GetTexture() const;
    };

    /// Colours at the two ends of a line.
    using EndColors = std::array<std::uint32_t, 2>;

    /// Answers false for what GL has to draw itself. Lines may have colours of their own.
    bool Add(unsigned primitive, std::span<const sglVec3f> points,
             const EndColors* colors = nullptr);
    static void AddCovered(const std::shared_ptr<LitCoverageSheet>& sheet,
                           const std::array<LitCoveredCorner, 4>& corners);
    void AddLine(const sglVec3f& from, const sglVec3f& to, float width, const EndColors& colors);
    void AddQuad(const sglVec3f& from, const sglVec3f& to, const sglVec2f& low,
                 const sglVec2f& high, const EndColors& lowColors, const EndColors& highColors);
    /// Moves a point by pixels across the view.
    sglVec3f Move(const sglVec3f& point, const sglVec2f& pixels) const;
    static void DrawVertices();
    /// Gives the vertices coordinates of textures instead of sheets.
    static void PrepareTextures();

    sglMatrixf m_projection;
    /// Of the viewport, in pixels.
    sglVec2f m_size;
    bool m_bMultisampled = false;
    bool m_bPutsOff = false;
    /// One label after the other needs as much memory.
    static inline std::vector<Vertex> s_vertices;
    static inline std::vector<Run> s_runs;
    static inline std::vector<std::function<void()>> s_afterwards;
};

/// Has the first texture unit multiply by a texture while it lives; the caller enables
/// GL_TEXTURE_2D. Pushing GL's texture attributes would save all that the context knows of
/// textures, which takes longer than drawing a label.
class LitModulation {
public:
    explicit LitModulation(unsigned texture);
    ~LitModulation();
    LitModulation(const LitModulation&) = delete;
    LitModulation& operator=(const LitModulation&) = delete;

private:
    int m_nUnit = 0, m_nTexture = 0, m_nMode = 0;
};

/// Draws a GL primitive in GL's current coordinates and colour, line width and stipple.
void DrawPrimitive(unsigned primitive, std::span<const sglVec3f> points);

/// The same for a line from one opaque colour to another.
void DrawShadedLine(const sglVec3f& from, const CLitColor& fromColor, const sglVec3f& to,
                    const CLitColor& toColor);

/// Fills a rectangle in GL's current colour, which has to be multiplied by its opacity.
void DrawCovered(const std::shared_ptr<LitCoverageSheet>& sheet,
                 const std::array<LitCoveredCorner, 4>& corners);
