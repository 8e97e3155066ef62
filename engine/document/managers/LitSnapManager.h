#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "Fennix/object/LitManager.h"
#include "sgl/sglVec.h"

#include <QPoint>

#include <vector>

class CLitDC;
class CLitISnapGrid;
struct CLitIntersectResult;

/// Moves the points that tools and drags ask for onto the nodes of the document's grids. Only
/// authors see grids, and only grids that are seen catch points.
class CLitSnapManager : public CLitManager, public CLitVornicHandler {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitSnapManager); }

    /// Answers whether there is a grid to show them.
    bool ShowSnapMarkers(bool on);
    /// True when a node caught the point. `in3D` looks for the node next to the reference point,
    /// not to the cursor.
    bool Snap(const QPoint& position, const sglVec3f& reference, CLitDC* dc,
              CLitIntersectResult& result, bool in3D);
    /// Keeps the point that was caught last, or forgets it.
    void ConfirmSnap(bool keep) { m_bConfirmed = keep; }
    bool IsSnapConfirmed() const { return m_bConfirmed; }
    void EndSnap();

    /// The rotation gizmo turns in steps.
    bool IsAngleSnapping() const { return m_bAngleSnapping; }
    void SetAngleSnapping(bool on) { m_bAngleSnapping = on; }

private:
    std::vector<CLitISnapGrid*> GetCandidates() const;

    bool m_bConfirmed = false;
    bool m_bAngleSnapping = true;
};
