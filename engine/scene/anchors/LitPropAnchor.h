#pragma once

#include "engine/scene/anchors/LitAnchor.h"
#include "Fennix/property/LitProp.h"

#include <optional>
#include <vector>

template <>
struct LitValueForm<CLitAnchor3D> : LitValueFormBase<CLitAnchor3D> {
    /// The frame alone; the property writes the rest.
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const CLitAnchor3D& anchor);
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                        CLitAnchor3D& anchor);
    static bool IsEqual(const CLitAnchor3D& a, const CLitAnchor3D& b) { return a.IsEqual(b); }
    static bool IsNear(const CLitAnchor3D& a, const CLitAnchor3D& b, double tolerance);
    static std::size_t GetMemoryUsage(const CLitAnchor3D& anchor) {
        return anchor.GetMemoryUsage();
    }
};

extern template class CLitProp<CLitAnchor3D>;

/// An anchor of an object as a property, "Anchor.3" for the one with the id 3: so it is saved,
/// animated, copied and changed like every other value. Its XML names the object that the anchor is
/// attached to.
class CLitPropAnchor : public CLitProp<CLitAnchor3D> {
public:
    using CLitProp::CLitProp;
    /// Named after the anchor's id, with a copy of it.
    explicit CLitPropAnchor(const CLitAnchor& anchor);

    /// Of the property of an anchor.
    static std::int32_t GetIDOf(std::int32_t anchorId);

    std::size_t GetObjectSize() const override { return sizeof(*this); }
    CLitPropAnchor* Clone() const override { return new CLitPropAnchor(*this); }
    CLitInterpolator* CreateInterpolator(int type) const override;

    /// An anchor that isn't valid isn't saved.
    void SetValue(const CLitAnchor3D& anchor) override;
    void SetValue(const CLitAnchor& anchor);
    /// Whether the value is that of a CLitAnchor2D; empty when its anchor isn't known.
    const std::optional<bool>& IsOnScreen() const { return m_onScreen; }

    void WriteXml(const platform::XmlElement& parent) const override;
    /// An owner that hasn't come yet is waited for. The object whose property it is hears of the
    /// owner's moves, if it follows its anchors.
    bool ReadXml(const platform::XmlElement& parent, const CLitPropertyContext& context) override;

    /// The frame is in the coordinates of the object whose property it is, whatever owner the value
    /// names.
    bool m_bOfObject = false;

    /// Process-wide, for copies that go to other documents: the owner's place is written too.
    static inline bool s_bWriteGlobalFrame = false;

private:
    bool ReadOwner(const platform::XmlElement& element, const CLitPropertyContext& context);

    std::optional<bool> m_onScreen;
};

/// Of the bodies that a part has got since, the anchor belongs to the one that is where it was put.
CLitModifiable* LitChooseOwner(std::vector<CLitModifiable*> named, const sglVec3f& place);

/// Moves a location, or an anchor that belongs to no object. False for any other value. What has no
/// size keeps its scale.
bool MovePlace(CLitProperty& value, const sglMatrixf& matrix, bool keepsScale = false);
