/*
 * Stores display settings as typed properties inside a property set, so that a document and the
 * preferences can each hold their own values. Accessors go through one shared table of Setting
 * objects, which know the ID and group of a property but not its value. A getter looks the
 * property up in the set it is called on; a setter creates it there if needed. The constructor
 * fills in the defaults through the same setters, and Of chooses which set applies.
 */
#include "engine/viewport/LitViewportPropSet.h"

#include "engine/document/core/LitVornic.h"
#include "engine/settings/preferences/LitVornicPreferences.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropString.h"

#include <algorithm>

namespace {

/// A member of the set: its key, looked up once, and its heading in the property grid.
template <class Property>
class Setting {
public:
    using Value = typename Property::ValueType;

    // Asks the ID server once, here; later reads and writes use only the number. The group matters
    // only when Set has to create the property.
    Setting(QStringView key, std::int32_t group)
        : m_nID(CLitPropIDServer::Instance().GetID(key)), m_nGroup(group) {}

    Value Get(const CLitPropertySet& set) const {
        const auto* property = set.Find<Property>(m_nID);
        // Value() is value-initialised, so a missing number or flag reads as 0 or false and not as
        // an indeterminate value.
        return property ? property->GetValue() : Value();
    }
    void Set(CLitPropertySet& set, const Value& value) const {
        LitRef<Property> property(set.Find<Property>(m_nID));
        // Label and group are given only to a new property. An existing one keeps its own, which
        // is why the label that the constructor changes for HighLighting survives later calls.
        if (!property) {
            property = LitMake<Property>(m_nID);
            property->SetLabelId(0);
            property->SetGroup(m_nGroup);
        }
        // The value is in place before the set receives the property, whether it is new or was
        // found there.
        property->SetValue(value);
        set.SetProperty(property);
    }

private:
    std::int32_t m_nID;
    std::int32_t m_nGroup;
};

/// In milliseconds. Nobody wants to watch the camera longer, whatever a document says.
constexpr std::uint32_t LONGEST_SMOOTH_TIME = 10'000;

// One table serves all property sets, since it holds no values. It is built on the first call and
// not at program start, so the ID server is not needed during static initialisation.
struct Settings {
    static const Settings& Get() {
        static const Settings settings;
        return settings;
    }

    // The key decides which ID is looked up. With a changed key, values stored under the former
    // one would read as missing.
    Setting<CLitProp<bool>> m_highLighting{u"HighLighting", 0};
    Setting<CLitPropNumerical<float>> m_outlineAngle{u"OutlineAngle", 76};
    Setting<CLitPropColor> m_outlineColor{u"OutlineColor", 76};
    Setting<CLitProp<bool>> m_outlineColorPerActor{u"OutlineColorPerActor", 76};
    Setting<CLitProp<bool>> m_bkLogo{u"BkLogo", 77};
    Setting<CLitPropPath> m_bkLogoPath{u"BkLogoPath", 77};
    // Indexed from 0, while callers count views from 1.
    Setting<CLitPropString> m_views[4] = {
        {u"ViewUser1", 76}, {u"ViewUser2", 76}, {u"ViewUser3", 76}, {u"ViewUser4", 76}};
    Setting<CLitProp<bool>> m_pmiAutoFade{u"PmiAutoFade", 79};
    Setting<CLitPropNumerical<std::uint32_t>> m_cameraSmoothTime{u"CameraSmoothTime", 85};
    Setting<CLitPropNumerical<std::uint32_t>> m_cameraSmoothThreshold{u"CameraSmoothThreshold", 85};
    Setting<CLitPropUChar> m_ghostAlpha{u"GhostAlpha", 76};
    Setting<CLitPropColor> m_selectionColor{u"SelectionColor", 78};
    Setting<CLitPropColor> m_selectionAssyColor{u"SelectionAssyColor", 78};
    Setting<CLitPropColor> m_highLightColor{u"HighLightColor", 78};
    Setting<CLitPropColor> m_highLightAssyColor{u"HighLightAssyColor", 78};
    Setting<CLitPropEnum> m_renderMode{u"RenderMode", 76};
};

const Settings& S() { return Settings::Get(); }

} // namespace

CLitViewportPropSet::CLitViewportPropSet() {
    // This comes first because the setter creates the property that is looked up next; its label
    // is 0 until then.
    SetHighLighting(true);
    // It heads no group of its own, so that it keeps the label of its key.
    FindPropertyByName(u"HighLighting")->SetLabelId(-1);
    // About 34 degrees.
    SetOutlineAngle(0.6f);
    SetOutlineColor({0, 0, 32, 156});
    SetOutlineColorPerActor(false);
    SetBkLogo(false);
    SetBkLogoPath({});
    // Theta and phi are both 30 degrees here, in orthographic projection. The closing semicolon is
    // part of the format.
    SetViewUser(1, QStringLiteral("Custom 1;30;30;ortho;"));
    SetViewUser(2, QStringLiteral("Custom 2;120;30;ortho;"));
    SetViewUser(3, QStringLiteral("Custom 3;0;0;ortho;"));
    SetViewUser(4, QStringLiteral("Custom 4;45;0;ortho;"));
    SetPmiAutoFade(false);
    // One second, well below the limit that the getter applies.
    SetCameraSmoothTime(1000);
    SetCameraSmoothThreshold(5000);
    // 8 of 255 is about 3 percent, so ghosts are barely visible.
    SetGhostAlpha(8);
    SetSelectionColor({255, 128, 0});
    SetSelectionAssyColor({0, 128, 255});
    SetHighLightColor({0, 255, 0});
    SetHighLightAssyColor({0, 128, 255});
    SetRenderMode(0);
}

// Falls back to the preferences both without a document and when the document has no settings of
// its own. The result can be written to even though the document is const, and in the fallback
// case a write changes the defaults shared by all callers that end up there.
CLitViewportPropSet& CLitViewportPropSet::Of(const CLitVornic* core) {
    if (CLitViewportPropSet* const settings = core ? core->GetViewportSettings() : nullptr)
        return *settings;
    return CLitVornicPreferences::GetInstance();
}

bool CLitViewportPropSet::GetHighLighting() const { return S().m_highLighting.Get(*this); }
void CLitViewportPropSet::SetHighLighting(bool on) { S().m_highLighting.Set(*this, on); }
float CLitViewportPropSet::GetOutlineAngle() const { return S().m_outlineAngle.Get(*this); }
// Stored as given, without a range check.
void CLitViewportPropSet::SetOutlineAngle(float radians) { S().m_outlineAngle.Set(*this, radians); }
CLitColor CLitViewportPropSet::GetOutlineColor() const { return S().m_outlineColor.Get(*this); }
void CLitViewportPropSet::SetOutlineColor(const CLitColor& color) {
    S().m_outlineColor.Set(*this, color);
}
bool CLitViewportPropSet::GetOutlineColorPerActor() const {
    return S().m_outlineColorPerActor.Get(*this);
}
void CLitViewportPropSet::SetOutlineColorPerActor(bool on) {
    S().m_outlineColorPerActor.Set(*this, on);
}
bool CLitViewportPropSet::GetBkLogo() const { return S().m_bkLogo.Get(*this); }
// The switch and the path are separate properties, so turning the image off keeps its path.
void CLitViewportPropSet::SetBkLogo(bool on) { S().m_bkLogo.Set(*this, on); }
QString CLitViewportPropSet::GetBkLogoPath() const { return S().m_bkLogoPath.Get(*this); }
void CLitViewportPropSet::SetBkLogoPath(const QString& path) { S().m_bkLogoPath.Set(*this, path); }
bool CLitViewportPropSet::GetPmiAutoFade() const { return S().m_pmiAutoFade.Get(*this); }
void CLitViewportPropSet::SetPmiAutoFade(bool on) { S().m_pmiAutoFade.Set(*this, on); }
std::uint32_t CLitViewportPropSet::GetCameraSmoothTime() const {
    // Limited on reading, not on writing: a stored 60000 stays in the set but reads as 10000. A
    // value loaded from a document is therefore covered too, without being altered.
    return std::min(S().m_cameraSmoothTime.Get(*this), LONGEST_SMOOTH_TIME);
}
void CLitViewportPropSet::SetCameraSmoothTime(std::uint32_t time) {
    S().m_cameraSmoothTime.Set(*this, time);
}
std::uint32_t CLitViewportPropSet::GetCameraSmoothThreshold() const {
    // Unlike the time, this count is returned without an upper limit.
    return S().m_cameraSmoothThreshold.Get(*this);
}
void CLitViewportPropSet::SetCameraSmoothThreshold(std::uint32_t count) {
    S().m_cameraSmoothThreshold.Set(*this, count);
}
std::uint8_t CLitViewportPropSet::GetGhostAlpha() const { return S().m_ghostAlpha.Get(*this); }
void CLitViewportPropSet::SetGhostAlpha(std::uint8_t alpha) { S().m_ghostAlpha.Set(*this, alpha); }
CLitColor CLitViewportPropSet::GetSelectionColor() const { return S().m_selectionColor.Get(*this); }
void CLitViewportPropSet::SetSelectionColor(const CLitColor& color) {
    S().m_selectionColor.Set(*this, color);
}
CLitColor CLitViewportPropSet::GetSelectionAssyColor() const {
    return S().m_selectionAssyColor.Get(*this);
}
// Stored apart from the plain selection colour; setting one leaves the other as it was.
void CLitViewportPropSet::SetSelectionAssyColor(const CLitColor& color) {
    S().m_selectionAssyColor.Set(*this, color);
}
CLitColor CLitViewportPropSet::GetHighLightColor() const { return S().m_highLightColor.Get(*this); }
void CLitViewportPropSet::SetHighLightColor(const CLitColor& color) {
    S().m_highLightColor.Set(*this, color);
}
CLitColor CLitViewportPropSet::GetHighLightAssyColor() const {
    return S().m_highLightAssyColor.Get(*this);
}
void CLitViewportPropSet::SetHighLightAssyColor(const CLitColor& color) {
    S().m_highLightAssyColor.Set(*this, color);
}
std::uint32_t CLitViewportPropSet::GetRenderMode() const { return S().m_renderMode.Get(*this); }
// The mode is kept as a plain number and not checked here. The default, 0, is also what a set
// without this property gives.
void CLitViewportPropSet::SetRenderMode(std::uint32_t mode) { S().m_renderMode.Set(*this, mode); }

QString CLitViewportPropSet::GetViewUser(int number) const {
    // Number 1 reads m_views[0] and 4 reads m_views[3]. Other numbers give an empty text instead
    // of reaching beyond the array.
    return number >= 1 && number <= 4 ? S().m_views[number - 1].Get(*this) : QString();
}

void CLitViewportPropSet::SetViewUser(int number, const QString& view) {
    // Numbers outside 1 to 4 are ignored, and the caller is not told.
    if (number >= 1 && number <= 4) S().m_views[number - 1].Set(*this, view);
}
