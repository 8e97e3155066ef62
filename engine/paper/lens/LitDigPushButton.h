#pragma once

#include "engine/paper/lens/LitDigWidgets.h"
#include "Fennix/object/LitRef.h"

#include <map>

class CLitTexture;

/// The first ones have the numbers of the renderers that they choose.
enum LitLensButton : std::uint32_t {
    LIT_BUTTON_ONION_SKIN,
    LIT_BUTTON_X_RAY,
    LIT_BUTTON_CUTTING_PLANE,
    LIT_BUTTON_ZOOM,
    /// Dragged into the lens.
    LIT_BUTTON_LIGHT,
    LIT_BUTTON_CAPTURE,
    LIT_BUTTON_LOCK,
    /// Dragged onto the model.
    LIT_BUTTON_INTEREST,
    /// Shows and hides the others.
    LIT_BUTTON_TOOLS,
    LIT_BUTTON_COUNT
};

/// A round button at the lens's rim. Its place and its look follow from the lens.
class CLitDigPushButton : public CLitDigWidget {
public:
    CLitDigPushButton(const CLitDigger& digger, LitLensButton kind);
    ~CLitDigPushButton() override;

    LitLensButton GetKind() const { return m_nKind; }
    QPointF GetCenter() const;

    void Draw(bool highlighted) const override;
    bool HitTest(const QPointF& point) const override;
    void ShowTooltip() const override;

private:
    bool BindBitmap(int id) const;

    const LitLensButton m_nKind;
    /// By bitmap, from their first use on.
    mutable std::map<int, LitRef<CLitTexture>> m_textures;
};
