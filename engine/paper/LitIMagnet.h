#pragma once

#include "engine/selection/LitPropertyMap.h"
#include "sgl/sglMatrix.h"
#include "sgl/sglVec.h"

#include <vector>

class CLitActorMagnetLine;
class CLitVornic;

/// A point of a magnet that a magnetic line can catch.
struct CLitMagnetPoint {
    /// The id of the point that every magnet has.
    static constexpr std::int32_t MAIN = 1;

    std::int32_t m_nId = MAIN;
    /// In pixels of the current viewport.
    sglVec3f m_position;
    /// How close a line must pass, in pixels.
    float m_fRadius = 0;
};

/// An object that magnetic lines can align: panels, texts, callouts and measurements.
class CLitIMagnet {
public:
    /// Appends to the list.
    virtual void GetMagnetPoints(std::vector<CLitMagnetPoint>& points) = 0;
    /// True when it may be attached now.
    virtual bool CanSnap() const = 0;
    /// The matrix is a translation, in pixels.
    virtual void MoveByMagnet(const sglMatrixf& matrix) = 0;
    /// Records the current values of the properties that alignment changes.
    virtual void AddAlignmentProperties(CLitPropertyMap& map) = 0;

    /// When a dragged line takes hold of the magnet.
    void SaveOwnAlignment() { AddAlignmentProperties(*m_savedAlignment); }
    /// Applies the saved values; neither undo nor the animation records that.
    void RestoreAlignment(CLitVornic* core);

    /// Not owned. The owner clears it when the user drags the magnet.
    CLitActorMagnetLine* m_pAttachedLine = nullptr;
    /// Set by the owner while the user drags the magnet.
    bool m_bMoving = false;
    /// Place along an evenly spaced line, from 1, kept while the line is dragged.
    std::int32_t m_nRank = -1;
    std::int32_t m_nAttachedPointId = 0;

protected:
    CLitIMagnet() = default;
    /// A copy is attached to nothing.
    CLitIMagnet(const CLitIMagnet&) : CLitIMagnet() {}
    CLitIMagnet& operator=(const CLitIMagnet&) { return *this; }
    ~CLitIMagnet() = default;

private:
    LitValue<CLitPropertyMap> m_savedAlignment;
};
