#pragma once

#include "Fennix/object/LitObject.h"

/// Part of a timeline that its user has marked, in frames.
class CLitTimeSelection : public CLitObject {
public:
    std::size_t GetObjectSize() const override { return sizeof(CLitTimeSelection); }
    CLitTimeSelection* Clone() const override { return new CLitTimeSelection(*this); }

    bool operator==(const CLitTimeSelection& other) const {
        return m_nFirst == other.m_nFirst && m_nLast == other.m_nLast &&
               m_nAnchor == other.m_nAnchor;
    }

    std::int32_t m_nFirst = 0;
    std::int32_t m_nLast = 0;
    /// Where marking began.
    std::int32_t m_nAnchor = 0;
};
