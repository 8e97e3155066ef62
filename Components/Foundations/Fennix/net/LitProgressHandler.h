#pragma once

#include "Fennix/object/LitObject.h"

/// Shows the progress of a CLitProcessHandler. The process calls it from its worker thread.
class CLitProgressHandler : public CLitObject {
public:
    virtual void SetRange(int /*low*/, int /*high*/) {}
    virtual void SetPos(int position) = 0;
    virtual void OpenAnimation() {}
    virtual void SetTitle(const QString&) {}
    virtual void PlayAnimation() {}
    virtual void SetLine1(const QString&) {}
    virtual void SetLine2(const QString&) {}
    virtual void SetTimeLeft(const QString&) {}
    virtual void SetRate(const QString&) {}
    virtual void SetRow3Label(const QString&) {}
    virtual void SetRow3Value(const QString&) {}
};
