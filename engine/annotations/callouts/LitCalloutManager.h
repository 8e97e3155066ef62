#pragma once

#include "engine/annotations/callouts/LitCalloutPlacement.h"
#include "engine/document/core/LitVornicHandler.h"
#include "engine/settings/document/LitCalloutPropSet.h"
#include "engine/viewport/LitICallouts.h"
#include "Fennix/object/LitManager.h"

class CLitActor;
class CLitText;

/// A text of the scene that lies on panels and is drawn over them.
bool LitIsOnPanels(const CLitActor* actor);

/// Keeps the document's texts where the camera has to show them: those on the paper at their
/// places, and those with an automatic layout at free spots around the model. Holds the callout
/// settings.
class CLitCalloutManager : public CLitManager,
                           public CLitVornicHandler,
                           public CLitCalloutPropSet,
                           public CLitICallouts {
public:
    /// With the settings of new documents.
    CLitCalloutManager();

    std::size_t GetObjectSize() const override { return sizeof(CLitCalloutManager); }

    /// Callouts are at least as wide as so many digits.
    std::uint32_t GetLeastDigits() const;
    /// While it is on, hiding callouts doesn't change the width of the others.
    bool m_bWidestFrozen = false;

    void PrepareTexts(CLitViewport& viewport) override;
    std::vector<LitSeenText> FindFreeTexts(const CLitViewport& viewport) const override;
    /// The visible texts that have an automatic layout and a target anchor, in the document's
    /// order.
    std::vector<CLitText*> CollectPlacedTexts() const;
    /// The other visible texts, which stay where they have been put.
    std::vector<CLitText*> CollectFreeTexts() const;
    /// The paper is zoomed or moved: the layout is found on a picture of the whole sheet, so that
    /// it stays the same.
    static bool NeedsOffscreenLayout(const CLitViewport& viewport);
    /// Moves the placed texts, clear of the free ones, and hides those whose anchors can't be seen.
    /// The viewport's render context is current; unless `offscreen` is set, its target holds the
    /// depth of the scene.
    void LayoutCallouts(const std::vector<CLitText*>& placed, const std::vector<CLitText*>& free,
                        CLitViewport& viewport, bool offscreen);

private:
    /// Characters of the longest visible callout.
    std::uint32_t m_nWidestCallout = 0;
    LitCalloutPairings m_pairings;
};
