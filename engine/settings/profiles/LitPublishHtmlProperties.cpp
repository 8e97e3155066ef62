#include "engine/settings/profiles/LitPublishHtmlProperties.h"

#include "engine/settings/preferences/LitSetting.h"

#define LIT_PAGE_SETTING(kind, name)                                                               \
    LIT_DEFINE_SETTING(CLitPublishHtmlProperties, kind, name, #name, LIT_NO_GROUP)

LIT_PAGE_SETTING(Text, PreviewImage)
LIT_PAGE_SETTING(Flag, TopBar)
LIT_PAGE_SETTING(Flag, BottomBar)
LIT_PAGE_SETTING(Flag, TopNavigationBar)
LIT_PAGE_SETTING(Flag, BOM)
LIT_PAGE_SETTING(Flag, Meta)
LIT_PAGE_SETTING(Flag, PMI)
LIT_PAGE_SETTING(Flag, DetailView)
LIT_PAGE_SETTING(Flag, View)
LIT_PAGE_SETTING(Flag, Tree)

CLitPublishHtmlProperties::CLitPublishHtmlProperties() {
    SetPreviewImage({});
    SetTopBar(false);
    SetBottomBar(false);
    SetTopNavigationBar(false);
    SetBOM(false);
    SetMeta(false);
    SetPMI(false);
    SetDetailView(false);
    SetView(false);
    SetTree(false);
}
