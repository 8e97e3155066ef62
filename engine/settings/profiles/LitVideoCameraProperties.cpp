#include "engine/settings/profiles/LitVideoCameraProperties.h"

#include "engine/settings/preferences/LitSetting.h"

#define LIT_VIDEO_SETTING(kind, name, key, initial, missing)                                       \
    LIT_DEFINE_SETTING(CLitVideoCameraProperties, kind, name, key, LIT_NO_GROUP, missing)
#include "engine/settings/profiles/LitVideoCameraProperties.def"

CLitVideoCameraProperties::CLitVideoCameraProperties() {
#define LIT_VIDEO_SETTING(kind, name, key, initial, missing) Set##name(initial);
#include "engine/settings/profiles/LitVideoCameraProperties.def"
}

CLitVideoCameraProperties::CLitVideoCameraProperties(const CLitVideoCameraProperties& other)
    : CLitObject(), CLitPropertySet(), CLitProfileProperties() {
#define LIT_VIDEO_SETTING(kind, name, key, initial, missing) Set##name(other.Get##name());
#include "engine/settings/profiles/LitVideoCameraProperties.def"
}

CLitVideoCameraProperties* CLitVideoCameraProperties::Clone() const {
    return new CLitVideoCameraProperties(*this);
}
