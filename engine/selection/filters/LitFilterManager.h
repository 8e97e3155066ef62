#pragma once

#include "engine/selection/filters/LitOperatorSet.h"
#include "engine/settings/profiles/LitKProfileManager.h"

class CLitSelection;

/// Continues LitProfileResult: the filter has no condition.
inline constexpr int LIT_FILTER_EMPTY = 12;

/// Keeps filters as profiles, in ".vrkFilterSet" files.
class CLitFilterManager : public virtual CLitProfileManager {
public:
    CLitOperatorSet* GetCurrentProfile(bool registerDefault = true, bool load = true) override;
    QString GetErrorText(int code, const QString& kind, const QString& name) const override;
    /// The definitions stay: saved filters may test them.
    bool RemoveDefinition(const QString& /*name*/) override { return true; }

    /// Adds a property of every kind that a filter may test; reading a filter needs them.
    virtual void AddAvailableProperties(CLitPropertySet* set) const;

    /// Adds the objects that pass to the result. Returns LIT_PROFILE_DONE, LIT_PROFILE_NOT_LOADED
    /// for a null filter, or LIT_FILTER_EMPTY. To test objects one by one, use LitFilterEvaluator.
    int ApplyFilter(const CLitOperatorSet* filter, const CLitSelection& objects,
                    CLitSelection& result) const;

protected:
    LitRef<CLitProfileProperties> NewSet() const override;
    void PrepareSet(CLitProfileProperties& set) override { AddAvailableProperties(&set); }
};

/// The filter manager of a document. Its filters may also test an object's class.
class CLitKFilterManager : public CLitFilterManager, public CLitKProfileManager {
public:
    CLitKFilterManager();

    std::size_t GetObjectSize() const override { return sizeof(CLitKFilterManager); }

    void AddAvailableProperties(CLitPropertySet* set) const override;
};
