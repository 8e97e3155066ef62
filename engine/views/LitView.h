#pragma once

#include "Fennix/LitObject.h"

class CLitSaveContext;
class CLitVornic;
namespace platform {
class XmlElement;
}

/// A saved way of showing the document. Its name (GetName) is the identifier by which documents and
/// links refer to it.
class CLitView : public virtual CLitObject {
public:
    enum Type : std::int32_t {
        LIT_VIEW = 1,
        /// What is shown of the objects, and the compass.
        LIT_LAYER = 2,
        /// From CAD data.
        /// @{
        LIT_CAD_VIEW = 3,
        LIT_CAD_PMI_VIEW = 4
        /// @}
    };

    CLitView(CLitVornic* core, std::int32_t type);

    std::size_t GetObjectSize() const override { return sizeof(CLitView); }
    CLitView* Clone() const override { return new CLitView(*this); }

    std::int32_t GetType() const { return m_nType; }
    const QString& GetDisplayName() const { return m_displayName; }
    virtual void SetDisplayName(const QString& name) { m_displayName = name; }

    void SaveXml(const platform::XmlElement& /*parent*/, CLitSaveContext* /*context*/) const {}

    /// The program's own: people don't see it in lists, and it is neither saved nor taken out.
    bool m_bBuiltIn = false;
    /// Feeds a picture that follows the scene.
    bool m_bUsedByUpdatableCapture = false;

private:
    CLitVornic* m_pVornic; // not owned
    std::int32_t m_nType;
    QString m_displayName;
};
