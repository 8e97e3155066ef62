#pragma once

#include "engine/geometry/math/LitBezier.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/anchors/LitObservedGroups.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "Fennix/values/LitLink.h"
#include "sgl/geosets/sglDataPtr.h"

#include <memory>
#include <optional>
#include <utility>

/// Rarely used data of an actor, allocated when first set.
struct CLitActor::Extras {
    // Leads to the file that was found for the given one. Documents keep that as it was given, so
    // that the file may move along with them.
    CLitLink m_link, m_givenLink;
    std::uint8_t m_nPulseMode = 0;
    CLitColor m_pulseColor{87, 255, 87};

    QString m_geometryReference;
    QString m_externalReference;
    QString m_issuedFrom;
    CLitFrame m_inertiaAxes;
    // Of a flexible part.
    LitRef<CLitBezier> m_path;
    float m_fPathRadius = 0;
    std::optional<LitObservedGroups> m_attachedTo;
    // As it was before the drag.
    LitRef<CLitPropAnchor> m_draggedAnchor;

    QString m_linkedToolTipPropertyName = QStringLiteral("Actor.Name");
    // Recognised on the outline.
    std::vector<LitRef<CLitObject>> m_arcs;
    std::vector<LitRef<CLitObject>> m_lines;
    // Where neither were found, and whether they were sought with "AdvancedCurvesDetection".
    std::pair<std::shared_ptr<Outline>, bool> m_soughtInVain;
};

/// The outline of an actor. Built once, on any thread, and never changed but for the look of its
/// lines: other actors with the same geometry copy them from here.
struct CLitActor::Outline {
    /// Appends the lines that belong to a mode.
    void Select(std::int32_t mode, LitDrawableList& list) const;

    // Of the first geometry set. Held, so that no other vertices get their address.
    sglRef<sglDataPtr> m_vertices;
    LitDrawableList m_lines; // sharp edges
    LitDrawableList m_edges; // smooth borders between faces
    LitDrawableList m_fillets;
    bool m_bEdgesBuilt = false;
    bool m_bFilletsBuilt = false;
    // Colour and width have been given; the user-interface thread does it.
    std::atomic<bool> m_bStyled = false;
};
