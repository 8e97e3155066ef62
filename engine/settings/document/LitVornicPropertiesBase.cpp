/*
 * Defines the document settings that no base class supplies, and moves the whole set to and from
 * the registry and XML. LoadFromPreferencesKey records what it has read in m_storedValues, through
 * which SaveToPreferencesKey later writes. The two camera view functions are static and convert
 * between a view and its text with semicolons.
 */
#include "engine/settings/document/LitVornicPropertiesBase.h"

#include "engine/settings/preferences/LitPreferences.h"
#include "engine/settings/preferences/LitSetting.h"
#include "Fennix/forms/LitXml.h"

LIT_DEFINE_SETTING(CLitVornicPropertiesBase, Flag, Signature, "Signature", 75, false)
LIT_DEFINE_SETTING(CLitVornicPropertiesBase, Text, SignaturePicturePath, "SignaturePicturePath", 75,
                   {})
LIT_DEFINE_SETTING(CLitVornicPropertiesBase, Text, AgreementText, "AgreementText", 75, {})
LIT_DEFINE_SETTING(CLitVornicPropertiesBase, ULong, AgreementMode, "AgreementMode", 75, 0)
LIT_DEFINE_SETTING(CLitVornicPropertiesBase, Flag, ReduceAccuracy, "ReduceAccuracy", 88, false)
LIT_DEFINE_SETTING(CLitVornicPropertiesBase, Real, ReduceAccuracyValues, "ReduceAccuracyValues", 88,
                   0)
LIT_DEFINE_SETTING(CLitVornicPropertiesBase, Flag, UseVrkView, "UseVrkView", LIT_NO_GROUP, false)
LIT_DEFINE_SETTING(CLitVornicPropertiesBase, Text, FileVrkView, "FileVrkView", LIT_NO_GROUP, {})
LIT_DEFINE_SETTING(CLitVornicPropertiesBase, Text, ProfileHighRes, "ProfileHighRes", LIT_NO_GROUP,
                   {})
LIT_DEFINE_SETTING(CLitVornicPropertiesBase, Text, ProfileVecto, "ProfileVecto", LIT_NO_GROUP, {})

CLitVornicPropertiesBase::CLitVornicPropertiesBase() {
    SetSignature(false);
    SetSignaturePicturePath({});
    SetAgreementText({});
    // A new set starts at 1, whereas a set without this property reads 0, the last argument of its
    // definition. The accuracy value differs likewise: 0.1 against 0.
    SetAgreementMode(1);
    SetReduceAccuracy(false);
    SetReduceAccuracyValues(0.1f);
    SetUseVrkView(false);
    SetFileVrkView({});
    SetProfileHighRes({});
    SetProfileVecto({});
}

// The default constructor first builds a complete set for CopyFrom to work on. The copy's
// m_storedValues starts afresh, without the record of the other set.
CLitVornicPropertiesBase::CLitVornicPropertiesBase(const CLitVornicPropertiesBase& other)
    : CLitVornicPropertiesBase() {
    CopyFrom(other);
}

CLitVornicPropertiesBase* CLitVornicPropertiesBase::Clone() const {
    return new CLitVornicPropertiesBase(*this);
}

void CLitVornicPropertiesBase::SaveToPreferencesKey() {
    // Lives to the end of the method, so it spans all the writes of the loop.
    const platform::RegistryBatch batch;
    std::vector<CLitProperty*> properties;
    GetProperties(properties);
    for (const CLitProperty* const property : properties)
        m_storedValues.Save(*property, CLitPreferences::GetRegistryKey());
}

bool CLitVornicPropertiesBase::LoadFromPreferencesKey() {
    const bool isComplete = LoadFromRegistry(CLitPreferences::GetRegistryKey());
    // Has to follow the reading, so that later saves measure changes against the loaded values. It
    // also happens when some settings were missing.
    m_storedValues.Assign(*this);
    return isComplete;
}

LitCameraView CLitVornicPropertiesBase::ParseCameraView(const QString& text) {
    QStringList fields = text.split(';');
    LitCameraView view;
    // What follows the last semicolon doesn't count.
    const auto count = fields.size() - 1;
    if (count != 3 && count != 4) return view;
    // "Custom 1;30.000000;30.000000;ortho;" splits into five pieces and counts as four. Taking the
    // name off leaves angles and projection at 0 to 2, as in a text without a name.
    if (count == 4) view.name = fields.takeFirst();
    view.theta = ParseFloatAnyLocale(fields[0]);
    view.phi = ParseFloatAnyLocale(fields[1]);
    // Every word but exactly "persp" means orthographic.
    view.isOrthographic = fields[2] != QLatin1String("persp");
    return view;
}

QString CLitVornicPropertiesBase::FormatCameraView(const LitCameraView& view) {
    QString name = view.name;
    // A semicolon in the name would split it into two fields on reading. "A;B" is therefore
    // written as "A,B" and comes back that way.
    name.replace(';', ',');
    // The name is joined on outside arg(), so a "%1" within it isn't taken for a placeholder.
    return name + QStringLiteral(";%1;%2;").arg(view.theta, 0, 'f', 6).arg(view.phi, 0, 'f', 6) +
           QLatin1String(view.isOrthographic ? "ortho;" : "persp;");
}

void CLitVornicPropertiesBase::WriteXml(const platform::XmlElement& element) const {
    // Without the class name in front, this would call itself without end.
    CLitPropertySet::WriteXml(element);
}
void CLitVornicPropertiesBase::ReadXml(const platform::XmlElement& element) {
    CLitPropertySet::ReadXml(element);
}
void CLitVornicPropertiesBase::ReadXmlAndPrune(const platform::XmlElement& element,
                                               const CLitPropertyContext& context) {
    CLitPropertySet::ReadXmlAndPrune(element, context);
}
