/*
 * Defines the settings that a new view keeps by expanding LitViewProperties.def twice, each time
 * with another meaning of VIEW_SETTING: first for their definitions, then in the constructor for
 * their initial values.
 */
#include "engine/views/LitViewProperties.h"

#include "engine/settings/preferences/LitSetting.h"

#define VIEW_SETTING(kind, name, key, initial)                                                     \
    LIT_DEFINE_SETTING(CLitViewProperties, kind, name, key, LIT_NO_GROUP)
#include "engine/views/LitViewProperties.def"

CLitViewProperties::CLitViewProperties() {
#define VIEW_SETTING(kind, name, key, initial) Set##name(initial);
#include "engine/views/LitViewProperties.def"
}

// The virtual bases have to be initialised here, by the most derived class. As the constructor is
// written by hand, a new member must be added to its list, or copies lose it.
CLitViewProperties::CLitViewProperties(const CLitViewProperties& other)
    : CLitObject(), CLitPropertySet(), CLitProfileProperties(other), m_objects(other.m_objects) {}
