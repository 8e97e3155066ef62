#pragma once

#include "Fennix/object/LitRef.h"
#include "Fennix/values/LitUnit.h"
#include "sgl/sglMatrix.h"

class CLitActor;
class CLitAssyGroup;
class CLitProperty;
class CLitSensor;
class CLitText;
class CLitUnitManager;
template <class T>
class CLitPropNumerical;

/// A property of parts that a measurement shows.
struct LitQuantity {
    /// Of one part, as large as it is seen: 0 when nobody knows it any more, as the area of a part
    /// that is stretched in one direction. -1 when it has none.
    float MeasurePart(const CLitAssyGroup& part) const;
    /// Of the parts that the annotation's anchors lie on, together. -1 when one of them has none:
    /// the measurement then keeps the number that it has.
    float Measure(const CLitSensor& annotation) const;
    /// A drag has made the measurement point at other parts: a number of the former ones that would
    /// stay is replaced in the same step.
    void ReplaceNumber(CLitActor& measurement) const;
    /// Before the document is saved. A measurement that follows its parts has the value at rest
    /// with which it was made.
    void KeepFollowed(CLitText& measurement) const;
    /// A length that a measurement keeps is in the unit of the coordinates, and moves with them.
    /// False for other values: areas and volumes have units of their own.
    bool MoveLength(CLitProperty& value, const sglMatrixf& place) const;
    /// In the document's unit; the word for it when the value isn't positive.
    QString Format(const CLitUnitManager& units, float value) const;
    LitRef<CLitPropNumerical<float>> MakeProperty() const;

    QStringView m_key;
    CLitUnit::Type m_nUnit;
    /// Text numbers: the property's label and the word for a missing value.
    std::int32_t m_nLabel, m_nUndefined;
    /// Text number: the label of the leader's end.
    std::int32_t m_nEndLabel = 21061;
};

inline constexpr LitQuantity LIT_VOLUME{u"Actor.Prop.Volume", CLitUnit::LIT_UNIT_VOLUME, 11167,
                                        11165};
inline constexpr LitQuantity LIT_AREA{u"Actor.Prop.Area", CLitUnit::LIT_UNIT_AREA, 11166, 11165,
                                      11066};
inline constexpr LitQuantity LIT_PIPE_LENGTH{u"Length", CLitUnit::LIT_UNIT_LENGTH, 11035, 11735};
