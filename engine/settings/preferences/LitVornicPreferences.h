#pragma once

#include "engine/settings/document/LitVornicPropertiesBase.h"

/// The settings that a new document starts with.
class CLitVornicPreferences : public CLitVornicPropertiesBase {
public:
    static CLitVornicPreferences& GetInstance();
    /// What the preferences were when the user last confirmed them, with what the import pages have
    /// changed for the next import.
    static CLitVornicPreferences& GetWorkingCopy();

    /// Empty when new documents have no background image: the settings keep the path of the last
    /// one.
    QString GetShownBkImagePath() const;
};
