#pragma once

#include "engine/vectorize/write/LitHotSpot.h"
#include "Fennix/object/LitRef.h"

class CLitActor;
class CLitVornic;

/// A hot spot that has no outline yet, and the actors whose picture will give it one.
struct LitHotSpotSource {
    LitRef<CLitHotSpot> m_hotSpot;
    std::vector<CLitActor*> m_actors;
    /// Its row of the BOM table, if that is shown; in millimetres from the top of the sheet.
    std::optional<QRectF> m_tableRow{};
};

/// Each appends to `sources`. Links to the document's own views and markers lead nowhere in a
/// vector output, and make no hot spots.
/// @{
/// One for each of the actors that has a link; with `fromBom`, not for those of the bill of
/// materials.
void BuildActorLinkHotSpots(CLitVornic& core, const std::vector<CLitActor*>& visible, bool fromBom,
                            std::vector<LitHotSpotSource>& sources);
/// The document's own hot spots.
void BuildCustomHotSpots(CLitVornic& core, std::vector<LitHotSpotSource>& sources);
/// One for each line of the bill of materials, with its visible parts and their callouts.
void BuildBomHotSpots(CLitVornic& core, const std::vector<CLitActor*>& visible,
                      std::vector<LitHotSpotSource>& sources);
/// @}
