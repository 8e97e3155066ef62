#pragma once

#include "engine/geometry/math/LitFrame.h"
#include "Fennix/property/LitPropEnum.h"

#include <optional>

/// "Navigator.Camera.Vertical": one of the world's axes, or that of the active coordinate system. A
/// view may also keep axes that no system gives any more; its value is then the nearest of the
/// world's, for whoever knows only those.
class CLitPropVertical : public CLitPropEnum {
public:
    /// The value that stands for the active coordinate system.
    static constexpr std::int32_t OF_SYSTEM = 6;
    /// What lists show instead of the value when a view keeps axes. Nobody can choose it.
    static constexpr std::uint32_t OWN = 7;

    using CLitPropEnum::CLitPropEnum;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropVertical); }
    CLitPropVertical* Clone() const override { return new CLitPropVertical(*this); }
    using CLitPropEnum::IsEqual;
    bool IsEqual(const CLitProperty* other) const override;
    void WriteXml(const platform::XmlElement& parent) const override;
    bool ReadXml(const platform::XmlElement& parent,
                 const CLitPropertyContext& context = {}) override;

    /// Whoever chooses a value has the axes that belong to it.
    void SetValue(const std::uint32_t& value) override;
    /// At the world's origin, Z up.
    const std::optional<CLitFrame>& GetAxes() const { return m_axes; }
    void SetAxes(const std::optional<CLitFrame>& axes) { m_axes = axes; }
    /// What is vertical in a document that stands inside another one. Its coordinate systems turn
    /// with it.
    void Turn(const sglMatrixf& place);

private:
    std::optional<CLitFrame> m_axes;
};
