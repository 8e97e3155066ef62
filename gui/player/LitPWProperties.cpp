/*
 * Fills the property set with one boolean property for each key in a table of defaults, which the
 * getters of the class then look up by name.
 */
#include "gui/player/LitPWProperties.h"

#include "Fennix/property/LitProp.h"

namespace {

// The keys must match those in the header's getters letter for letter, since a getter whose key is
// not found answers false, even where true is the default here.
constexpr std::pair<QStringView, bool> EMBEDDING_DEFAULTS[] = {
    {u"UseGUIThread", false},
    {u"BAR_StandardToolbarVisibility", true},
    {u"BAR_Main3DToolBarVisibility", true},
    {u"BAR_RenderToolBarVisibility", false},
    {u"BAR_VisibilityToolBarVisibility", false},
    {u"BAR_CameraToolBarVisibility", false},
    {u"BAR_CameraViewToolBarVisibility", false},
    {u"BAR_TimelineBarVisibility", true},
    {u"BAR_StatusBarVisibility", false},
    {u"BAR_ConfigurationBarVisibility", true},
    {u"BAR_MarkerBarVisibility", true},
    {u"BAR_PropertyBarVisibility", false},
    {u"BAR_CollabToolbarVisibility", true},
    {u"BAR_RedlineToolbarVisibility", false},
    {u"BAR_AnnotationToolbarVisibility", false},
    {u"BAR_CuttingPlaneToolbarVisibility", false},
    {u"BAR_GeometryToolbarVisibility", false},
};

} // namespace

CLitPWProperties::CLitPWProperties() {
    for (const auto& [key, value] : EMBEDDING_DEFAULTS) {
        const auto property = LitMake<CLitProp<bool>>(key);
        property->SetValue(value);
        AddProperty(property);
    }
}

bool CLitPWProperties::Get(QStringView key) const {
    // An absent key and a stored false look the same to the caller.
    const auto* const property = Find<CLitProp<bool>>(key);
    return property && property->GetValue();
}
