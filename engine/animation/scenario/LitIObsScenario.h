#pragma once

#include "Fennix/object/LitObject.h"

class CLitScenario;

class CLitIObsScenario : public virtual CLitObject {
public:
    /// From the manager: the document's root scenario was loaded, replaced, reset or renamed.
    virtual void OnScenarioLoaded(CLitObject* /*sender*/, CLitScenario* /*root*/) {}
    /// From a scenario: one of its properties has changed.
    virtual void OnScenarioChanged(CLitObject* /*sender*/, CLitScenario* /*scenario*/) {}
    /// From the manager: its modified flag has changed.
    virtual void OnModifiedChanged(CLitObject* /*sender*/) {}
};
