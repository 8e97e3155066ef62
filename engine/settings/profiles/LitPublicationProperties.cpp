#include "engine/settings/profiles/LitPublicationProperties.h"

#include "engine/settings/preferences/LitSetting.h"

#define LIT_PUBLICATION_SETTING(kind, name, key, missing)                                          \
    LIT_DEFINE_SETTING(CLitPublicationProperties, kind, name, key, LIT_NO_GROUP, missing)

LIT_PUBLICATION_SETTING(Choice, PublicationType, "Publication.Type", 0)
LIT_PUBLICATION_SETTING(Flag, PublicationNavigationBar, "Publication.NavigationBar", true)
LIT_PUBLICATION_SETTING(Flag, PublicationAnimation, "Publication.Animation", true)
LIT_PUBLICATION_SETTING(Flag, PublicationMarker, "Publication.Marker", true)
LIT_PUBLICATION_SETTING(Flag, PublicationGallery, "Publication.Gallery", true)
LIT_PUBLICATION_SETTING(Flag, PublicationViewMode, "Publication.ViewMode", true)

CLitPublicationProperties::CLitPublicationProperties() { SetValues({}); }

CLitPublicationProperties::CLitPublicationProperties(const CLitPublicationProperties& other)
    : CLitObject(), CLitPropertySet(), CLitProfileProperties() {
    SetValues(other.GetValues());
}

CLitPublicationProperties* CLitPublicationProperties::Clone() const {
    return new CLitPublicationProperties(*this);
}

CLitPublicationProperties::Values CLitPublicationProperties::GetValues() const {
    return {GetPublicationType(),   GetPublicationNavigationBar(), GetPublicationAnimation(),
            GetPublicationMarker(), GetPublicationGallery(),       GetPublicationViewMode()};
}

void CLitPublicationProperties::SetValues(const Values& values) {
    SetPublicationType(values.type);
    SetPublicationNavigationBar(values.navigationBar);
    SetPublicationAnimation(values.animation);
    SetPublicationMarker(values.marker);
    SetPublicationGallery(values.gallery);
    SetPublicationViewMode(values.viewMode);
}
