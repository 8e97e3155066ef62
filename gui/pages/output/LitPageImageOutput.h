#pragma once

#include "gui/pages/LitPagePropertiesBase.h"

/// A page whose rows are all settings of the document's current image profile.
class CLitPageImageSettings : public CLitPagePropertiesBase {
public:
    using CLitPagePropertiesBase::CLitPagePropertiesBase;

    void ReadFromDocument(CLitVornicProperties& set) override;
    void WriteToDocument(const CLitVornicProperties& set) override;
};

/// A feature of written images that a check box switches on. The defaults of new documents have no
/// such features, and only the open document's own dialogs can switch one on.
class CLitPageImageFeature : public CLitPageImageSettings {
public:
    CLitPageImageFeature(int templateId, int captionId, int switchId);

    void LoadFromProperties(const CLitVornicPropertiesBase& set) override;
    void SaveToProperties(CLitVornicPropertiesBase& set) override;
    bool IsEditable() const override;

protected:
    void OnInitDialog() override;

private:
    int m_nSwitchId;
};

/// How the edges of written images are smoothed.
class CLitPageImageAA : public CLitPageImageFeature {
public:
    enum Control { ID_ON = 13750, ID_METHOD = 13660, ID_PASSES = 13803, ID_RADIUS = 13805 };

    CLitPageImageAA();
};

/// The line of text that is stamped on written images.
class CLitPageImageInlay : public CLitPageImageFeature {
public:
    enum Control { ID_ON = 13758, ID_DATE = 13759, ID_USER_NAME = 13760, ID_HOUR = 13761 };

    CLitPageImageInlay();
};

/// How much larger than the view written images are.
class CLitPageOutputResolution : public CLitPageImageSettings {
public:
    enum Control { ID_HEADING = 14200, ID_FACTOR = 14204 };

    CLitPageOutputResolution();
};
