#pragma once

#include "sgl/sglVec.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

class CLitActor;
class CLitAxis;
class CLitViewport;
class LitIClipPlane;

/// What the viewport's enabled cutting planes leave to be seen. The back space lies behind all of
/// them, the front space is the rest; the first plane says how opaque each is.
class LitCutAway {
public:
    /// The clip plane that cutting planes leave free.
    static constexpr unsigned SPARE_PLANE = 3;

    /// Some of the enabled planes, a bit for each.
    using Planes = unsigned;

    /// A part of a visible space that clip planes can bound. The pieces don't overlap.
    struct Piece {
        /// They bound it.
        Planes m_planes;
        /// It lies in front of the last of them, behind the others.
        bool m_bInFront;
        std::uint8_t m_nAlpha;
    };

    /// A point where a plane cuts through the material of a part, which is closed there.
    struct Face {
        CLitActor* m_pPart;
        sglVec3f m_point;
        /// Against the line that has met it.
        sglVec3f m_normal;
    };

    explicit LitCutAway(const CLitViewport& viewport);

    /// None for what is drawn whole.
    Planes FindPlanes(const CLitActor& actor) const;
    bool Cuts(const CLitActor& actor) const { return FindPlanes(actor); }
    bool HidesAnything() const { return !m_planes.empty() && !(m_nBackAlpha && m_nFrontAlpha); }
    /// Of what these planes cut. None when both spaces are invisible; a whole one when nothing
    /// tells them apart.
    const std::vector<Piece>& GetPieces(Planes planes) const { return m_pieces[planes]; }
    /// Of an actor at a point of it. Where spaces meet, the greater one.
    std::uint8_t GetAlphaAt(const CLitActor& actor, const sglVec3f& point) const {
        return GetAlphaAt(actor, point, nullptr);
    }
    /// None of the actor lies in a visible space.
    bool HidesAll(CLitActor& actor) const;
    /// The nearest cut face that the line meets, though something may stand before it.
    std::optional<Face> FindFace(const CLitAxis& line) const;
    /// Of the outlines that the planes give the part where they cut it, as far as they are seen.
    std::vector<sglVec3f> ListCorners(const CLitActor& part) const;
    /// Of the space that hides what lies behind it.
    std::uint8_t GetGreatestAlpha() const;
    /// Depends on all that decides how an actor is cut.
    std::size_t GetFingerprint(std::size_t seed) const;

    /// Planes of the world that the piece lies before.
    std::vector<sglVec4f> GetBounds(const Piece& piece) const;
    /// Those in which the actor has a face, though it lies in the space that they cut away.
    Planes FindFacePlanes(const CLitActor& actor) const;
    /// Clips what is drawn next, in the world as the current matrix shows it.
    void ClipTo(const Piece& piece, Planes facePlanes = 0) const;
    /// Calls `draw` with the clip planes set for each piece in which the actor is seen best. The
    /// planes stay until the next actor; at the end they have to be disabled.
    template <class Draw>
    void DrawSeen(const CLitActor& actor, Draw draw);

private:
    struct Plane {
        const LitIClipPlane* m_pPlane;
        sglVec3f m_origin;
        /// Into the back space.
        sglVec3f m_normal;
    };

    /// The plane at the index, which bounds the piece, with the piece before it.
    sglVec4f GetBound(const Piece& piece, std::size_t index) const;
    std::vector<Piece> MakePieces(Planes planes) const;
    void ClipOnce(const Piece* piece, Planes facePlanes = 0);
    /// The point may lie on the outline that this plane gives the actor.
    std::uint8_t GetAlphaAt(const CLitActor& actor, const sglVec3f& point,
                            const Plane* section) const;

    const CLitViewport& m_viewport;
    std::vector<Plane> m_planes;
    /// By the planes that cut.
    std::array<std::vector<Piece>, 1 << SPARE_PLANE> m_pieces;
    std::uint8_t m_nBackAlpha = 255;
    std::uint8_t m_nFrontAlpha = 255;
    /// That the clip planes are set for, if any are.
    const Piece* m_pClipped = nullptr;
    Planes m_nFacePlanes = 0;
};

template <class Draw>
void LitCutAway::DrawSeen(const CLitActor& actor, Draw draw) {
    const Planes planes = FindPlanes(actor);
    if (!planes) {
        ClipOnce(nullptr);
        return draw();
    }
    const Planes facePlanes = FindFacePlanes(actor);
    for (const Piece& piece : m_pieces[planes])
        if (piece.m_nAlpha == GetGreatestAlpha()) {
            ClipOnce(&piece, facePlanes);
            draw();
        }
}
