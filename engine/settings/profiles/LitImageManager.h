#pragma once

#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/settings/profiles/LitKProfileManager.h"

/// The settings of images written from the 3D view.
class CLitImageManager : public CLitKProfileManager {
public:
    CLitImageManager();

    CLitImageProperties* GetCurrentProfile(bool registerDefault = true, bool load = true) override;

    /// The line of text stamped on an image: "anna / Monday, 3 May 2010 / 14:05"; empty without
    /// one.
    QString GetInlayText();

    /// The document keeps how the edges of its images are smoothed; their size and contents are
    /// chosen when they are written.
    /// @{
    using CLitKProfileManager::WriteXml;
    void WriteXml(const platform::XmlElement& element, CLitSaveContext* context) const override;
    void ReadXml(const platform::XmlElement& element) override;
    /// @}

protected:
    LitRef<CLitProfileProperties> NewSet() const override;
};
