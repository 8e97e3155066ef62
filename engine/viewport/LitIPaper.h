#pragma once

#include <QRectF>
#include <QSizeF>

class CLitViewport;

/// What viewports ask of the paper output manager, which implements it: the sheet that the scene is
/// laid out on, in paper units. Without, there is only the scene.
class CLitIPaper {
public:
    /// The present format; false while the paper can't be zoomed.
    virtual bool UpdatePaperFormat() = 0;
    /// Computes what part of the sheet the viewport shows, and tells it (SetPaperRect).
    virtual void UpdateForViewport(CLitViewport& viewport) = 0;
    /// The user zooms the paper, step by step.
    /// @{
    virtual void BeginZoom(CLitViewport& viewport) = 0;
    virtual void EndZoom(CLitViewport& viewport) = 0;
    /// @}
    /// Texts and widgets that depend on the scale of the paper.
    virtual void UpdateWidgets() = 0;
    virtual QSizeF GetPaperSize() const = 0;
    /// Before lenses and 2D objects are read: old documents hold their lengths in parts of the
    /// paper.
    virtual void PublishPaperSize() const = 0;
    /// The sheet in the viewport's pixels.
    virtual QRectF GetPaperExtent(const CLitViewport& viewport) const = 0;
    virtual float PaperLengthToScreen(float length, const CLitViewport& viewport) const = 0;
    /// Publications show the sheet, whatever the preferences say.
    virtual bool IsPaperPublished() const = 0;

protected:
    ~CLitIPaper() = default;
};

/// The viewport shows its sheet. Else it shows everything, at a zoom of 1.
bool LitShowsPaper(const CLitViewport& viewport);
/// The user's preference, for every document.
void LitSetPaperShown(bool on);
