#pragma once

#include "engine/settings/document/LitVornicPropertiesBase.h"

/// The settings of an open document while the user edits them.
class CLitVornicProperties : public CLitVornicPropertiesBase {
public:
    CLitVornicProperties();

    /// Of the document's package; empty for none.
    LIT_DECLARE_SETTING(Text, SecurityPassword)
    /// Check value of the signature settings.
    LIT_DECLARE_SETTING(ULong, SignatureCRC)
};
