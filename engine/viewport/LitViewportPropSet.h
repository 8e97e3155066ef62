#pragma once

#include "Fennix/property/LitPropertySet.h"
#include "Fennix/values/LitColor.h"

class CLitVornic;

/// Display settings that the viewports of a document share. A missing setting reads as 0, false,
/// an empty text or the default colour.
class CLitViewportPropSet : public virtual CLitPropertySet {
public:
    CLitViewportPropSet();

    /// Settings of a document; without a document, the defaults for new documents.
    static CLitViewportPropSet& Of(const CLitVornic* core);

    bool GetHighLighting() const;
    void SetHighLighting(bool on);
    /// Radians between two faces whose edge belongs to the outline.
    float GetOutlineAngle() const;
    void SetOutlineAngle(float radians);
    CLitColor GetOutlineColor() const;
    void SetOutlineColor(const CLitColor& color);
    /// Outlines take the colour of their object.
    bool GetOutlineColorPerActor() const;
    void SetOutlineColorPerActor(bool on);
    /// An image behind the scene
    /// @{
    bool GetBkLogo() const;
    void SetBkLogo(bool on);
    QString GetBkLogoPath() const;
    void SetBkLogoPath(const QString& path);
    /// @}
    /// Views that the user has set up, 1 to 4: "name;theta;phi;ortho;", in degrees, or "persp".
    /// @{
    QString GetViewUser(int number) const;
    void SetViewUser(int number, const QString& view);
    /// @}
    /// Product information fades as its plane turns away.
    bool GetPmiAutoFade() const;
    void SetPmiAutoFade(bool on);
    /// Milliseconds of a camera move; 0 jumps. Scenes with more groups than the threshold jump too.
    /// @{
    std::uint32_t GetCameraSmoothTime() const;
    void SetCameraSmoothTime(std::uint32_t time);
    std::uint32_t GetCameraSmoothThreshold() const;
    void SetCameraSmoothThreshold(std::uint32_t count);
    /// @}
    /// Opacity of ghostly objects.
    std::uint8_t GetGhostAlpha() const;
    void SetGhostAlpha(std::uint8_t alpha);
    CLitColor GetSelectionColor() const;
    void SetSelectionColor(const CLitColor& color);
    CLitColor GetSelectionAssyColor() const;
    void SetSelectionAssyColor(const CLitColor& color);
    CLitColor GetHighLightColor() const;
    void SetHighLightColor(const CLitColor& color);
    CLitColor GetHighLightAssyColor() const;
    void SetHighLightAssyColor(const CLitColor& color);
    std::uint32_t GetRenderMode() const;
    void SetRenderMode(std::uint32_t mode);
};
