#pragma once

#include "Fennix/object/LitRef.h"
#include "Fennix/values/LitUnit.h"

class CLitSensor;
class CLitUnitManager;
template <class T>
class CLitPropNumerical;

/// The curves that the annotation's anchors lie on, together; -1 when one of them has no length.
float MeasureCurves(const CLitSensor& annotation);

/// A property of parts that a measurement shows.
struct LitQuantity {
    /// Of the parts that the annotation's anchors lie on; -1 when only the document can tell.
    float Measure(const CLitSensor& annotation) const {
        return m_measure ? m_measure(annotation) : -1;
    }
    /// In the document's unit; the word for it when the value isn't positive.
    QString Format(const CLitUnitManager& units, float value) const;
    LitRef<CLitPropNumerical<float>> MakeProperty() const;

    QStringView m_key;
    CLitUnit::Type m_nUnit;
    /// Text numbers: the property's label, the word for a missing value, and the label of the
    /// leader's end.
    std::int32_t m_nLabel, m_nUndefined, m_nEndLabel;
    float (*m_measure)(const CLitSensor&) = nullptr;
};

inline constexpr LitQuantity LIT_VOLUME{u"Actor.Prop.Volume", CLitUnit::LIT_UNIT_VOLUME, 11167,
                                        11165, 21061};
inline constexpr LitQuantity LIT_AREA{u"Actor.Prop.Area", CLitUnit::LIT_UNIT_AREA, 11166, 11165,
                                      11066};
inline constexpr LitQuantity LIT_PIPE_LENGTH{
    u"Length", CLitUnit::LIT_UNIT_LENGTH, 11035, 11735, 21061, &MeasureCurves};
