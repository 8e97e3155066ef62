#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "engine/settings/profiles/LitProfileProperties.h"

/// Parts of the player's window around a published document.
class CLitPublicationProperties : public CLitProfileProperties {
public:
    CLitPublicationProperties();
    /// Only what stands below: the copy is a profile of its own.
    CLitPublicationProperties(const CLitPublicationProperties& other);

    CLitPublicationProperties* Clone() const override;

    LIT_DECLARE_SETTING(Choice, PublicationType)
    LIT_DECLARE_SETTING(Flag, PublicationNavigationBar)
    LIT_DECLARE_SETTING(Flag, PublicationAnimation)
    LIT_DECLARE_SETTING(Flag, PublicationMarker)
    LIT_DECLARE_SETTING(Flag, PublicationGallery)
    LIT_DECLARE_SETTING(Flag, PublicationViewMode)

    /// All of them.
    struct Values {
        std::uint32_t type = 0;
        bool navigationBar = true;
        bool animation = true;
        bool marker = true;
        bool gallery = true;
        bool viewMode = true;
    };
    Values GetValues() const;
    void SetValues(const Values& values);
};
