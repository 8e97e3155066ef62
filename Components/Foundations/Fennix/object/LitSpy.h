#pragma once

#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitIObsObjects.h"

#include <set>

/// Where news about any engine object can be told and heard.
class CLitSpy : public CLitDispatcher<CLitIObsObjects> {
public:
    static CLitSpy& Instance();

private:
    CLitSpy() { AddRef(); }

    std::set<CLitObject*> m_Objects;
};
