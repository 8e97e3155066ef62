#pragma once

#include "engine/viewport/LitDC.h"

/// Lets drawables draw for a renderer while it lives. Frames may lie inside of one another.
class LitCurrentDC {
public:
    explicit LitCurrentDC(const CLitDC& dc) : m_former(CLitDC::GetCurrent()) {
        CLitDC::GetCurrent().Assign(dc);
    }
    ~LitCurrentDC() { CLitDC::GetCurrent().Assign(*m_former); }
    LitCurrentDC(const LitCurrentDC&) = delete;
    LitCurrentDC& operator=(const LitCurrentDC&) = delete;

private:
    const LitValue<CLitDC> m_former;
};
