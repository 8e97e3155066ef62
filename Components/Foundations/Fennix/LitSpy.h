#pragma once

#include "Fennix/LitDispatcher.h"
#include "Fennix/LitIObsObjects.h"

#include <set>

/// Where news about any engine object can be told and heard.
class CLitSpy : public CLitDispatcher<CLitIObsObjects> {
public:
    static CLitSpy& Instance();

private:
    CLitSpy() { AddRef(); }

    std::set<CLitObject*> m_Objects;
};
