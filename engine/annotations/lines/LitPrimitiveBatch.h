#pragma once

#include "sgl/sglMatrix.h"
#include "sgl/sglVec.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

/// Collects the small flat primitives of a label and draws them with one call: a call of its own
/// for each costs much more than its few pixels. Lives on the stack while a label is drawn in front
/// of everything; without one, DrawPrimitive draws at once.
class LitPrimitiveBatch {
public:
    /// Collects nothing when `collects` is off, or while another one does.
    explicit LitPrimitiveBatch(bool collects);
    ~LitPrimitiveBatch();
    LitPrimitiveBatch(const LitPrimitiveBatch&) = delete;
    LitPrimitiveBatch& operator=(const LitPrimitiveBatch&) = delete;

    /// Draws what is waiting. Needed before anything is drawn by other means than these.
    static void Flush();
    /// A texture that says how much of each pixel is covered. Some place in it is covered wholly.
    struct Coverage {
        unsigned m_nTexture = 0;
        sglVec2f m_solid;
    };
    /// A corner of a rectangle, in GL's current coordinates, and its place in the texture.
    struct Corner {
        sglVec2f m_position, m_texture;
    };
    /// Fills a rectangle in GL's current colour, which has to be multiplied by its opacity. Returns
    /// false when nothing is collected.
    static bool AddCovered(const Coverage& coverage, const std::array<Corner, 4>& corners);

private:
    friend void DrawPrimitive(unsigned primitive, std::span<const sglVec3f> points);

    struct Vertex {
        /// In eye coordinates.
        sglVec3f m_position;
        /// Multiplied by its opacity.
        std::uint32_t m_nColor;
        sglVec2f m_texture;
    };

    /// Answers false for what GL has to draw itself.
    bool Add(unsigned primitive, std::span<const sglVec3f> points);
    void AddLine(const sglVec3f& from, const sglVec3f& to, float width, std::uint32_t color);
    void AddQuad(const sglVec3f& from, const sglVec3f& to, const sglVec2f& low,
                 const sglVec2f& high, std::uint32_t lowColor, std::uint32_t highColor);
    /// Moves a point by pixels across the view.
    sglVec3f Move(const sglVec3f& point, const sglVec2f& pixels) const;
    void Draw();

    sglMatrixf m_projection;
    /// Of the viewport, in pixels.
    sglVec2f m_size;
    bool m_bMultisampled = false;
    /// One label after the other needs as much memory.
    static inline std::vector<Vertex> s_vertices;
    Coverage m_coverage;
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
