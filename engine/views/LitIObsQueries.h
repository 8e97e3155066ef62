#pragma once

#include "Fennix/object/LitObject.h"

class CLitQuery;

/// Hears which of the document's interactive tools is at work.
class CLitIObsQueries : public virtual CLitObject {
public:
    virtual void OnQueryStarted(CLitObject* /*sender*/, CLitQuery* /*query*/) {}
    virtual void OnQueryDone(CLitObject* /*sender*/, CLitQuery* /*query*/) {}
    /// The last one has ended.
    virtual void OnNoActiveQuery(CLitObject* /*sender*/) {}
};
