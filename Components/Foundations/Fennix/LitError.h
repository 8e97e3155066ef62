#pragma once

#include "Fennix/LitObject.h"

/// What went wrong, as a CLitIObsError hears it.
class CLitError : public CLitObject {
public:
    enum Code : std::int32_t {
        /// The document's XML can't be read: the player shows its loading error.
        LIT_XML_FAILED = 0,
    };

    explicit CLitError(std::int32_t code) : m_nCode(code) {}

    std::int32_t GetCode() const { return m_nCode; }

private:
    const std::int32_t m_nCode;
};
