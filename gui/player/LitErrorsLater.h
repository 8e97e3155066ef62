#pragma once

#include "Fennix/object/LitRef.h"

class CLitIObsError;
class CLitVornic;

/// Around a save: what a saved file lacks is told at the end, when the window knows that file. Such
/// a message may stay open for long, and others may save the document meanwhile.
class LitErrorsLater {
public:
    explicit LitErrorsLater(CLitVornic& core);
    ~LitErrorsLater();
    LitErrorsLater(const LitErrorsLater&) = delete;
    LitErrorsLater& operator=(const LitErrorsLater&) = delete;

private:
    class Waiting;

    const LitRef<CLitVornic> m_core;
    const LitRef<CLitIObsError> m_usual;
    /// Takes its place.
    LitRef<Waiting> m_waiting;
};
