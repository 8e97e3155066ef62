#pragma once

#include "gui/pages/LitPagePropertiesBase.h"

struct LitCameraView;

/// What the viewports show beside the model, its outlines, which way is up, and the four directions
/// of view that the user sets up.
class CLitPageViewports : public CLitPagePropertiesBase {
public:
    enum Control {
        ID_GENERAL_HEADING = 13866,
        ID_BOM_TABLE = 14150,
        ID_BACK_CULLING = 13826,
        ID_GROUND = 13765,
        ID_TEXTURE = 14402,
        ID_BROWSE_TEXTURE = 14403,
        ID_GHOST_OPACITY = 14100,
        ID_OUTLINE_HEADING = 13868,
        ID_OUTLINE_ANGLE = 13869,
        ID_ONE_OUTLINE_COLOR = 13806,
        ID_OUTLINE_COLOR = 13810,
        ID_VERTICAL_HEADING = 13864,
        ID_VERTICAL = 13849,
        ID_VIEWS_HEADING = 14085
    };
    /// Of one of the user's directions of view.
    struct ViewControls {
        int m_nName, m_nTheta, m_nPhi, m_nOrtho;
    };
    static constexpr ViewControls VIEW_CONTROLS[] = {{14076, 14079, 14082, 14115},
                                                     {14077, 14080, 14083, 14116},
                                                     {14078, 14081, 14084, 14117},
                                                     {14171, 14172, 14175, 14177}};

    CLitPageViewports();

    void LoadFromProperties(const CLitVornicPropertiesBase& set) override;
    void SaveToProperties(CLitVornicPropertiesBase& set) override;
    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties& set) override;

private:
    LitCameraView GetShownView(const ViewControls& controls) const;
    void WriteGround(const CLitVornicProperties& set);
    void WriteOutlines(const CLitVornicProperties& set);
};
