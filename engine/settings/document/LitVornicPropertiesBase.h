#pragma once

#include "engine/document/core/LitProjectPropSet.h"
#include "engine/settings/document/LitBOMManagerPropSet.h"
#include "engine/settings/document/LitBOMPropSet.h"
#include "engine/settings/document/LitCalloutPropSet.h"
#include "engine/settings/document/LitGroundPropertySet.h"
#include "engine/settings/document/LitIOManagerPropSet.h"
#include "engine/settings/document/LitPaperProperties.h"
#include "engine/settings/document/LitPrimitivePropSet.h"
#include "engine/settings/document/LitVornicPropertiesMiscellaneous.h"
#include "engine/settings/preferences/LitStoredValues.h"
#include "engine/settings/profiles/LitImageProperties.h"
#include "engine/settings/profiles/LitVectorizePropSet.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "Fennix/values/LitUnitManager.h"

/// A direction of view that the user has set up, with its angles in degrees.
struct LitCameraView {
    QString name;
    float theta = 0;
    float phi = 0;
    bool isOrthographic = true;
};

/// All settings of a document in one set: every base reads and writes the same properties.
class CLitVornicPropertiesBase : public CLitViewportPropSet,
                                 public CLitIOManagerPropSet,
                                 public CLitProjectPropSet,
                                 public CLitUnitManagerPropSet,
                                 public CLitImageProperties,
                                 public CLitCalloutPropSet,
                                 public CLitVectorizePropSet,
                                 public CLitGroundPropertySet,
                                 public CLitPaperProperties,
                                 public CLitBOMPropSet,
                                 public CLitVornicPropertiesMiscellaneous,
                                 public CLitPrimitivePropSet,
                                 public CLitBOMManagerPropSet {
public:
    CLitVornicPropertiesBase();
    CLitVornicPropertiesBase(const CLitVornicPropertiesBase& other);

    /// Of this class, also for those derived from it.
    CLitVornicPropertiesBase* Clone() const override;

    /// A screen with a picture and a text to agree to when the document is opened.
    /// @{
    LIT_DECLARE_SETTING(Flag, Signature)
    LIT_DECLARE_SETTING(Text, SignaturePicturePath)
    LIT_DECLARE_SETTING(Text, AgreementText)
    /// 0 asks, 1 only shows, 2 doesn't show it.
    LIT_DECLARE_SETTING(ULong, AgreementMode)
    /// @}
    LIT_DECLARE_SETTING(Flag, ReduceAccuracy)
    LIT_DECLARE_SETTING(Real, ReduceAccuracyValues)
    LIT_DECLARE_SETTING(Flag, UseVrkView)
    LIT_DECLARE_SETTING(Text, FileVrkView)
    LIT_DECLARE_SETTING(Text, ProfileHighRes)
    LIT_DECLARE_SETTING(Text, ProfileVecto)

    /// Beside the preferences of the program, for the user: what was changed here.
    void SaveToPreferencesKey();
    /// Settings that were never saved keep their values; true when all were there.
    bool LoadFromPreferencesKey();

    /// The views of GetViewUser(): "Custom 1;30.000000;30.000000;ortho;". The name may be missing;
    /// a text that is no view gives both angles as 0.
    static LitCameraView ParseCameraView(const QString& text);
    static QString FormatCameraView(const LitCameraView& view);

    /// A plain property set, whatever the profile's owner has defined.
    void WriteXml(const platform::XmlElement& element) const override;
    void ReadXml(const platform::XmlElement& element) override;
    void ReadXmlAndPrune(const platform::XmlElement& element,
                         const CLitPropertyContext& context = {}) override;

private:
    LitStoredValues m_storedValues;
};
