#pragma once

#include "engine/document/core/LitProjectPropSet.h"
#include "engine/settings/document/LitBOMManagerPropSet.h"
#include "engine/settings/document/LitBOMPropSet.h"
#include "engine/settings/document/LitCalloutPropSet.h"
#include "engine/settings/document/LitGroundPropertySet.h"
#include "engine/settings/document/LitPaperProperties.h"
#include "engine/settings/document/LitPrimitivePropSet.h"
#include "engine/settings/document/LitVornicPropertiesMiscellaneous.h"
#include "engine/settings/profiles/LitVectorizePropSet.h"
#include "engine/viewport/LitViewportPropSet.h"
#include "Fennix/values/LitUnitManager.h"

/// The settings that a batch job gives the documents it makes, apart from the import options. Every
/// base reads and writes the same properties.
class CLitOtherPropset : public CLitViewportPropSet,
                         public CLitUnitManagerPropSet,
                         public CLitGroundPropertySet,
                         public CLitCalloutPropSet,
                         public CLitPaperProperties,
                         public CLitProjectPropSet,
                         public CLitVectorizePropSet,
                         public CLitBOMPropSet,
                         public CLitVornicPropertiesMiscellaneous,
                         public CLitPrimitivePropSet,
                         public CLitBOMManagerPropSet {
public:
    /// Starts with the defaults for new documents.
    CLitOtherPropset() { SetFromDocumentDefaults(); }
    CLitOtherPropset(const CLitOtherPropset& other) : CLitOtherPropset() {
        CLitPropertySet::Assign(other);
    }

    CLitOtherPropset* Clone() const override { return new CLitOtherPropset(*this); }
    void SetFromDocumentDefaults();

    /// Same meaning as the IO manager's settings of these names.
    /// @{
    LIT_DECLARE_SETTING(Count, IOCompressionBits)
    LIT_DECLARE_SETTING(Flag, IOWriteNormals)
    LIT_DECLARE_SETTING(Text, IOLanguage)
    LIT_DECLARE_SETTING(Flag, ExportOnlyVisible)
    LIT_DECLARE_SETTING(Flag, ExportCollaborations)
    LIT_DECLARE_SETTING(Choice, LaunchAction)
    LIT_DECLARE_SETTING(Flag, OutlineOnDemand)
    /// @}
};
