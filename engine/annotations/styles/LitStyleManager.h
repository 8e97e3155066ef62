#pragma once

#include "engine/document/core/LitIStyles.h"
#include "engine/settings/document/LitPairFamilyGroupType.h"
#include "engine/settings/profiles/LitKProfileManager.h"

/// A named look for annotations: values of their colours, fonts, shapes and lines.
class CLitStyleProperties : public CLitProfileProperties {
public:
    CLitStyleProperties* Clone() const override { return new CLitStyleProperties(*this); }

    /// The object takes the values that it has properties for, also as its values of rest.
    void ApplyTo(CLitModifiable& object) const;
};

/// Keeps the styles, each in a file.
class CLitStyleManager : public virtual CLitProfileManager {
protected:
    /// With the look of a new label. A style that is read keeps what its file names.
    LitRef<CLitProfileProperties> NewSet() const override;
};

/// Later entries of a family replace earlier ones.
void FillStyleNameMap(const CLitFamilyStyleList& list, std::map<std::int32_t, QString>& names);

/// The styles of a document. Players have none.
class CLitKStyleManager : public CLitStyleManager, public CLitKProfileManager, public CLitIStyles {
public:
    /// Its style is that of all families without one of their own.
    static constexpr std::int32_t ANY_FAMILY = 102;

    CLitKStyleManager();

    /// Null when the preferences name none, which leaves `name` as it is, or one that isn't there.
    CLitStyleProperties* FindFamilyDefaultStyle(std::int32_t family, QString& name);
    void ApplyFamilyDefaultStyle(CLitModifiable& object, std::int32_t option) override;
};
