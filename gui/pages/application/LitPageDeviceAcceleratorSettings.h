#pragma once

#include "Fennix/object/LitNavigationMap.h"
#include "gui/pages/LitPagePreferences.h"

/// What the right and the middle mouse button and the wheel do in the 3D view.
class CLitPageDeviceAcceleratorSettings : public CLitPagePreferences {
public:
    enum Control {
        ID_HEADING = 14179,
        ID_RIGHT_BUTTON = 14191,
        ID_RIGHT_DEFAULT = 14182,
        ID_RIGHT_MODIFIER = 14178,
        ID_RIGHT_EXTENDED = 14169,
        ID_MIDDLE_BUTTON = 14192,
        ID_MIDDLE_DEFAULT = 14186,
        ID_MIDDLE_MODIFIER = 14185,
        ID_MIDDLE_EXTENDED = 14184,
        ID_WHEEL = 14193,
        ID_REVERSE_WHEEL = 14195,
        ID_RESET = 14183,
        ID_SET_AS_HOST = 14187
    };

    CLitPageDeviceAcceleratorSettings();

    void LoadFromPreferences(const CLitPreferences& preferences) override;
    void SaveToPreferences(CLitPreferences& preferences) override;

private:
    void OnReset();
    void OnSetAsBlockara();
    void ShowMaps();

    CLitNavigationMap m_mapRightButton;
    CLitNavigationMap m_mapMiddleButton;
};
