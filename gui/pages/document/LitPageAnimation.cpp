/*
 * Registers and builds a page for playback speed and camera transitions, whose values live in two
 * places. The camera's settings are kept in the document's viewport settings, while the frame rate
 * and the frames in between belong to the keyframer. Reading and writing therefore each have two
 * steps, a general copy and then the keyframer's two values.
 */
#include "gui/pages/document/LitPageAnimation.h"

#include "engine/animation/LitKKeyframer.h"
#include "engine/document/core/LitVornic.h"
#include "engine/settings/document/LitVornicProperties.h"
#include "gui/pages/LitPageRegistrar.h"

namespace {

constexpr int ANIMATION_DIALOG = 14066, ANIMATION_CAPTION = 14070, ANIMATION_ICON = 14069;
/// Milliseconds for each of the slider's hundred steps.
constexpr double TRANSITION_STEP = 30;

const CLitPageRegistrar s_animationPage(
    LitPropertiesPlace::Animation, LitPageKey::Animation,
    CLitPageRegistrar::Make<CLitPageAnimation, LIT_PAGES_ANIMATION | LIT_PAGES_SAVE>);

} // namespace

CLitPageAnimation::CLitPageAnimation()
    : CLitPagePropertiesBase(ANIMATION_DIALOG, ANIMATION_CAPTION) {
    SetPageIconId(ANIMATION_ICON);
    // The slider's position is the time divided by 30, so 1500 ms stands at 50 and 3000 ms at the
    // right end. A time of 1000 ms lies between steps 33 (990 ms) and 34 (1020 ms), which is why
    // an unmoved slider must not rewrite it.
    AddRows({
        Row::Unsigned(ID_FPS, "Fps").Unit(QStringLiteral("FPS")),
        Row::Integer(ID_INTER_FRAMES, "InterFrames").Unit(QStringLiteral("frames")),
        Row::Slider(ID_TRANSITION, "CameraSmoothTime", 0, 100)
            .Scaled(1 / TRANSITION_STEP)
            .ExactUntilMoved(),
        Row::Unsigned(ID_MAX_OBJECTS, "CameraSmoothThreshold").Unit(QStringLiteral("objects")),
    });
}

// Among the defaults, too, the page opens with the speed of the open document.
void CLitPageAnimation::OnInitDialog() {
    if (GetVornic() && EditsDefaults()) {
        SetValue(ID_FPS, double(GetVornic()->GetKeyframer()->GetFPS()));
        SetValue(ID_INTER_FRAMES, double(GetVornic()->GetKeyframer()->GetInterFramesMax()));
    }
    CLitPagePropertiesBase::OnInitDialog();
}

// Needs an open document. The keyframer's values are set last, so they replace whatever the
// general copy brought for these two.
void CLitPageAnimation::ReadFromDocument(CLitVornicProperties& set) {
    CopyEditedProperties(*GetVornic()->GetViewportSettings(), set);
    set.SetFps(GetVornic()->GetKeyframer()->GetFPS());
    set.SetInterFrames(GetVornic()->GetKeyframer()->GetInterFramesMax());
}

void CLitPageAnimation::WriteToDocument(const CLitVornicProperties& set) {
    CopyEditedProperties(set, *GetVornic()->GetViewportSettings());
    GetVornic()->GetKeyframer()->SetFPS(set.GetFps());
    GetVornic()->GetKeyframer()->SetInterFramesMax(set.GetInterFrames());
}
