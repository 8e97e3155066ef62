#pragma once

#include "engine/scene/drawn/LitActorMesh.h"

class Workshop;

/// A block with a bore, and a pin that the animation lifts out of it. Millimetres, with z up; the
/// block stands on the origin.
struct Showcase {
    static constexpr float LENGTH = 120, DEPTH = 80, HEIGHT = 40, BORE_RADIUS = 15;

    LitRef<CLitActorMesh> m_block, m_pin;
};

/// One of each kind of curve, path and redline.
void AddMarks(CLitVornic& core, const Showcase& showcase);
/// Plates beside the block, and views that show one of each kind of measurement on them. What the
/// document held before gets the first view, but for `aside`, which gets the last.
void AddMeasuredPlates(CLitVornic& core, Workshop& workshop, CLitKAssyGroup* aside = nullptr);
/// One of each kind of panel and 2D text, a hidden image area and a magnetic line. Their pictures
/// are written into the folder.
void AddWidgets(CLitVornic& core, const Showcase& showcase, const QString& folder);
/// A coordinate system, a grid, lights (one of them off) and a mirroring ground.
void AddStage(CLitVornic& core);
/// A group beside the block: primitives (one of them a copy), an axis, points, wires, product
/// manufacturing information and a hot spot.
CLitKAssyGroup* AddShapes(CLitVornic& core, Workshop& workshop);
/// A view from CAD data, and a hidden cutting plane that names a part which isn't there.
void AddStoredItems(CLitVornic& core);

/// All of the above, in an empty document. Pictures are written into the folder.
void MakeShowcase(CLitVornic& core, const QString& folder);
