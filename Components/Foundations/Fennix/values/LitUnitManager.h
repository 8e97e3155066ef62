#pragma once

#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitManager.h"
#include "Fennix/property/LitPropUnit.h"
#include "Fennix/values/LitIObsUnit.h"

/// The units in which lengths, angles, areas and volumes are shown, as settings. They start as the
/// user's locale writes numbers.
class CLitUnitManagerPropSet : public virtual CLitPropertySet {
public:
    CLitUnitManagerPropSet();

    /// The default unit, a plain number, when the set holds none.
    CLitUnit GetLengthUnit() const;
    CLitUnit GetAngleUnit() const;
    CLitUnit GetAreaUnit() const;
    CLitUnit GetVolumeUnit() const;
    void SetLengthUnit(const CLitUnit& unit);
    void SetAngleUnit(const CLitUnit& unit);
    void SetAreaUnit(const CLitUnit& unit);
    void SetVolumeUnit(const CLitUnit& unit);

    /// Millimetres, degrees, square and cubic centimetres.
    void SetLocaleDefaults();
};

/// The units of a document. Whoever changes one tells the observers.
class CLitUnitManager : public CLitDispatcher<CLitIObsUnit>,
                        public CLitManager,
                        public CLitUnitManagerPropSet {
public:
    /// By the kinds of CLitUnit; a plain number for kinds that a document doesn't keep.
    CLitUnit GetUnit(std::int32_t type) const;
    /// The same for what is computed from coordinates: these are in the model unit of lengths,
    /// while a document may store its areas and volumes in another one.
    CLitUnit GetComputedUnit(std::int32_t type) const;
    /// The value of a number property in the unit of its kind; empty without a property.
    QString FormatFloatProperty(const CLitProperty* property, bool withName) const;
};
