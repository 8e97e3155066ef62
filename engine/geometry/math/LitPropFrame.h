#pragma once

#include "engine/geometry/math/LitFrameForm.h"
#include "Fennix/property/LitInterpolators.h"
#include "Fennix/property/LitProp.h"

#include <functional>

extern template class CLitProp<CLitFrame>;
extern template class CLitProp<CLitLocation>;

class CLitPropFrame : public CLitProp<CLitFrame> {
public:
    using CLitProp::CLitProp;

    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitPropFrame* Clone() const override { return new CLitPropFrame(*this); }
    CLitInterpolator* CreateInterpolator(int type) const override {
        return LitInterpolators<CLitPropFrame>::Create(type);
    }
};

/// Stays out of the property grid unless its owner shows it.
class CLitPropLocation : public CLitProp<CLitLocation> {
public:
    explicit CLitPropLocation(QStringView name) : CLitProp(name) { SetVisible(false); }
    explicit CLitPropLocation(std::int32_t id) : CLitProp(id) { SetVisible(false); }

    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitPropLocation* Clone() const override { return new CLitPropLocation(*this); }
    CLitInterpolator* CreateInterpolator(int type) const override {
        return LitInterpolators<CLitPropLocation>::Create(type);
    }
    void WriteXml(const platform::XmlElement& parent) const override;
    bool ReadXml(const platform::XmlElement& parent,
                 const CLitPropertyContext& context = {}) override;

    /// The placement and the pivot, if there is one, each for itself.
    void ChangeFrames(const std::function<void(CLitFrame&)>& change);

    /// Of a key that nobody has set for its own sake: it only leads to the next one by more than
    /// half a circle.
    bool m_bOnWay = false;
};
