#pragma once

#include "engine/annotations/text/LitTextMultiplePoints.h"

/// The numbered label that ties a part to its line in the bill of materials. All callouts of a
/// document share a least width, and their anchors never leave the model.
class CLitCallout : public virtual CLitText {
public:
    explicit CLitCallout(CLitVornic* core) : CLitText(core) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitCallout); }
    CLitCallout* Clone() const override;
    std::uint32_t GetKinds() const override { return LIT_KIND_PUBLICATION | LIT_KIND_CALLOUT; }

    void SetGeode(sglNode* node) override;
    bool AllowsFreeAnchors() const override { return false; }
    /// Its middle alone, which reaches as far as its box.
    void GetMagnetPoints(std::vector<CLitMagnetPoint>& points) override;
};

/// A callout with several leaders.
class CLitCalloutMP : public CLitTextMultiplePoints, public CLitCallout {
public:
    explicit CLitCalloutMP(CLitVornic* core)
        : CLitText(core), CLitTextMultiplePoints(core), CLitCallout(core) {}

    std::size_t GetObjectSize() const override { return sizeof(CLitCalloutMP); }
    CLitCalloutMP* Clone() const override;

protected:
    bool MarksMainPoint() const override { return false; }
};
