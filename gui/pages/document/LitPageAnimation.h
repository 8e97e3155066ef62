#pragma once

#include "gui/pages/LitPagePropertiesBase.h"

/// The speed of the animation and of the camera's way from view to view.
class CLitPageAnimation : public CLitPagePropertiesBase {
public:
    enum Control {
        ID_FPS = 14068,
        ID_INTER_FRAMES = 14067,
        ID_TRANSITION = 14118,
        ID_MAX_OBJECTS = 14069
    };

    CLitPageAnimation();

    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties& set) override;

protected:
    void OnInitDialog() override;
};
