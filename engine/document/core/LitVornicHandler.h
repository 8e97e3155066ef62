#pragma once

class CLitVornic;

/// Mix-in of every object that reaches its document core. Whoever keeps such an object beyond the
/// life of the core takes the core from it first.
class CLitVornicHandler {
public:
    virtual ~CLitVornicHandler() = default;

    /// Null without a document.
    CLitVornic* GetVornic() const { return m_pVornic; }
    /// Classes that contain other handlers pass the core on to them.
    virtual void SetVornic(CLitVornic* core) { m_pVornic = core; }

protected:
    CLitVornic* m_pVornic = nullptr; // not owned
};
