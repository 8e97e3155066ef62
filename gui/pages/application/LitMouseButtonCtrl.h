#pragma once

#include "Fennix/object/LitNavigationMap.h"

#include <QWidget>

#include <functional>

class CLitComboBox;

/// Edits what one mouse button does: alone, and with the modifier key that is chosen beside it.
class CLitMouseButtonCtrl : public QWidget {
public:
    struct Look {
        /// The text names the button to screen readers.
        int m_nPicture, m_nText, m_nDefaultId, m_nModifierId, m_nExtendedId;
    };

    /// The map outlives the control.
    CLitMouseButtonCtrl(const Look& look, CLitNavigationMap& map, std::function<void()> onChanged);

    /// After the map has been changed from outside.
    void ShowMap();

    /// A mouse, in the size of those beside the lists.
    static QWidget* CreatePicture(int picture);

private:
    CLitNavigationMap& m_map;
    // Children.
    CLitComboBox* m_pDefault;
    CLitComboBox* m_pModifier;
    CLitComboBox* m_pExtended;
};
