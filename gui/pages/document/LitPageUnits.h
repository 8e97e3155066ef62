#pragma once

#include "gui/pages/LitPageVornic.h"

#include <vector>

class CLitUnit;
class CLitUnitManagerPropSet;

/// How one kind of quantity is shown, and in which unit the model holds it.
class CLitPageUnits : public CLitPageVornic {
public:
    enum Control {
        ID_OUTPUT_HEADING = 13865,
        ID_UNIT = 14077,
        ID_DECIMALS = 14078,
        ID_SEPARATOR = 14079,
        ID_SHOW_NAME = 14080,
        ID_INPUT_HEADING = 14083,
        ID_MODEL_UNIT = 14082
    };
    /// A length, an angle, an area or a volume, and where the settings keep its unit.
    struct Quantity {
        int m_nCaption;
        CLitUnit (CLitUnitManagerPropSet::*m_get)() const;
        void (CLitUnitManagerPropSet::*m_set)(const CLitUnit&);
        bool m_bAngle = false;
    };

    explicit CLitPageUnits(const Quantity& quantity);

    void LoadValues() override;
    /// A changed unit is announced to the document's observers.
    void SaveValues() override;
    /// The model's unit of length has been corrected: what counts in that one, too, follows.
    void FollowModelUnit(const QVariant& former, const QVariant& unit);
    /// The last SaveValues has changed the unit.
    bool HasChangedUnit() const { return m_bChangedUnit; }

private:
    /// Null in contexts without units.
    CLitUnitManagerPropSet* GetUnitSettings() const;

    Quantity m_quantity;
    bool m_bChangedUnit = false;
};

/// The units of a document: a tab for each kind of quantity.
class CLitPageUnitsSystem : public CLitPageVornic {
public:
    enum Control { ID_TABS = 14076 };

    CLitPageUnitsSystem();

    void SetVornic(CLitVornic* core) override;
    void SetContext(LitPageContext context) override;
    void LoadValues() override;
    void SaveValues() override;

private:
    QWidget* CreateTabs();
    void OnQuantityEdited();

    std::vector<CLitPageUnits*> m_quantities; // children
    /// Of lengths, as last shown.
    QVariant m_modelUnit;
};
