#pragma once

#include "gui/pages/LitPagePreferences.h"

/// Which effects of high quality are drawn, and when; anti-aliasing; what else the viewports show.
class CLitPageViewportsSettings : public CLitPagePreferences {
public:
    enum Control {
        ID_QUALITY_HEADING = 14465,
        ID_PER_PIXEL = 14457,
        ID_PER_PIXEL_ACTION = 14458,
        ID_SHADOWS = 14473,
        ID_SHADOWS_ACTION = 14474,
        ID_OCCLUSION = 14455,
        ID_OCCLUSION_ACTION = 14456,
        ID_DEPTH_OF_FIELD = 14459,
        ID_DEPTH_OF_FIELD_ACTION = 14460,
        ID_ANTI_ALIASING = 14466,
        ID_ANTI_ALIASING_ACTION = 14464,
        ID_SAMPLES = 14468,
        ID_SAMPLES_ACTION = 14469,
        ID_JITTERING_HEADING = 14470,
        ID_PASSES = 13803,
        ID_RADIUS = 13805,
        ID_GENERAL_HEADING = 14471,
        ID_STATISTICS = 14253,
        ID_GUI_FONT = 13765,
        ID_SHOW_PAPER = 13766
    };

    CLitPageViewportsSettings();

    void SaveValues() override;

protected:
    /// The rendering path may have been applied on another page.
    void OnSetActive() override { EnableControls(IsEditable()); }

private:
    static Row MakeList(int id, Row::Key key);
    /// Whether the effect is drawn, and beside it when.
    void AddEffect(int id, Row::Key key, int actionId, Row::Key actionKey);
    void AddAntiAliasing();
};
