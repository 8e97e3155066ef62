#pragma once

#include "Fennix/object/LitObject.h"

#include <QString>

/// Hears about the profiles of a manager, which comes first.
class CLitIObsProfile : public virtual CLitObject {
public:
    /// Around the list of profiles when the manager starts.
    /// @{
    virtual void OnProfilesReloading(CLitObject* /*manager*/) {}
    virtual void OnProfilesReloaded(CLitObject* /*manager*/) {}
    /// @}
    virtual void OnProfileAdded(CLitObject* /*manager*/, const QString& /*name*/,
                                const QString& /*key*/) {}
    virtual void OnProfileRemoved(CLitObject* /*manager*/, const QString& /*key*/) {}
    virtual void OnProfileRenamed(CLitObject* /*manager*/, const QString& /*oldKey*/,
                                  const QString& /*newKey*/) {}
    virtual void OnCurrentProfileChanged(CLitObject* /*manager*/, const QString& /*key*/) {}
};
