/*
 * Defines the two settings that the editing set adds to its base and starts them empty and at 0.
 */
#include "engine/settings/document/LitVornicProperties.h"

#include "engine/settings/preferences/LitSetting.h"

LIT_DEFINE_SETTING(CLitVornicProperties, Text, SecurityPassword, "Security.Password", 74)
LIT_DEFINE_SETTING(CLitVornicProperties, ULong, SignatureCRC, "Signature.CRC", 75)

CLitVornicProperties::CLitVornicProperties() {
    SetSecurityPassword({});
    SetSignatureCRC(0);
}
