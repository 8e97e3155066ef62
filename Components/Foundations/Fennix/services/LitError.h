#pragma once

#include "Fennix/object/LitObject.h"

/// What went wrong, as a CLitIObsError hears it.
class CLitError : public CLitObject {
public:
    enum Code : std::int32_t {
        /// The document's XML can't be read: the player shows its loading error.
        LIT_XML_FAILED = 0,
        /// A file couldn't be read, or not completely; the text says which and why.
        LIT_FILE_FAILED = 1,
        /// A file couldn't be written.
        LIT_SAVE_FAILED = 2,
        /// It was written, but lacks something.
        LIT_SAVED_IN_PART = 3,
        /// It was read, but what it says of another file no longer holds.
        LIT_OUTDATED = 4,
    };

    explicit CLitError(std::int32_t code, const QString& text = {})
        : m_nCode(code), m_strText(text) {}

    std::int32_t GetCode() const { return m_nCode; }
    /// For the user.
    const QString& GetText() const { return m_strText; }

private:
    const std::int32_t m_nCode;
    const QString m_strText;
};
