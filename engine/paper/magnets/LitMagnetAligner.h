#pragma once

#include "engine/document/core/LitIMagnetAligner.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/paper/LitIMagnet.h"

class QLineF;
class QPointF;

/// Keeps magnets on magnetic lines. Before each frame it attaches those that come near a line and
/// moves the attached ones onto theirs; a magnet stays attached until the user drags it away or a
/// view is applied. It works in device pixels of the current viewport.
///
/// A document has one only when its program installs it; the player doesn't.
class CLitMagnetAligner : public CLitObject, public CLitVornicHandler, public CLitIMagnetAligner {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitMagnetAligner); }

    /// Does nothing while a view is applied, and when nothing has changed since the last pass.
    void Align() override;
    void Invalidate() override { m_bAligned = false; }
    void ResetAttachments() override;

    /// In the order of the scene.
    /// @{
    std::vector<CLitIMagnet*> GetSnappableMagnets() const;
    std::vector<CLitIMagnet*> GetMagnetsOf(const CLitActorMagnetLine& line) const;
    /// @}
    /// Adds where the line's magnets are now.
    void CollectAlignmentProperties(const CLitActorMagnetLine& line, CLitPropertyMap& map) const;

    static bool SegmentNearPoint(const QLineF& segment, const QPointF& point, double radius);

private:
    using Lines = std::vector<CLitActorMagnetLine*>;

    Lines GetLines() const;
    /// Attaches the free ones that one of the lines passes.
    void Attach(const std::vector<CLitIMagnet*>& magnets, const Lines& lines) const;
    /// The selected magnets follow one that the user has dragged onto a line.
    void AttachSelection(CLitActorMagnetLine& line) const;
    static void MoveOntoLine(CLitActorMagnetLine& line, const std::vector<CLitIMagnet*>& magnets);

    bool m_bAligned = false;
};
