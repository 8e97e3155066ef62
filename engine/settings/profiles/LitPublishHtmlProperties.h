#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "engine/settings/profiles/LitProfileProperties.h"

/// Elements of a published web page around the document.
class CLitPublishHtmlProperties : public CLitProfileProperties {
public:
    CLitPublishHtmlProperties();

    /// An image file beside the profile that shows what such a page looks like.
    LIT_DECLARE_SETTING(Text, PreviewImage)
    LIT_DECLARE_SETTING(Flag, TopBar)
    LIT_DECLARE_SETTING(Flag, BottomBar)
    LIT_DECLARE_SETTING(Flag, TopNavigationBar)
    LIT_DECLARE_SETTING(Flag, BOM)
    LIT_DECLARE_SETTING(Flag, Meta)
    LIT_DECLARE_SETTING(Flag, PMI)
    LIT_DECLARE_SETTING(Flag, DetailView)
    LIT_DECLARE_SETTING(Flag, View)
    LIT_DECLARE_SETTING(Flag, Tree)
};
