#pragma once

#include "engine/document/core/LitVornicHandler.h"
#include "engine/scene/tree/LitModifiable.h"
#include "engine/selection/LitSelection.h"
#include "engine/viewport/LitIHotSpot.h"
#include "Fennix/values/LitColor.h"
#include "Fennix/values/LitLink.h"

template <class Owner>
class LitPropertyTable;

/// A named set of actors that behaves as one clickable region: they light up together in its
/// colour, show its tool tip and follow its link. It is one of the document's selection groups, and
/// is stored among the registered objects.
class CLitSelectionHotSpot : public CLitModifiable,
                             public CLitSelection,
                             public CLitIHotSpot,
                             public virtual CLitVornicHandler {
public:
    explicit CLitSelectionHotSpot(CLitVornic* core);
    /// The copy belongs to no document.
    CLitSelectionHotSpot(const CLitSelectionHotSpot& other);

    std::size_t GetObjectSize() const override { return sizeof(CLitSelectionHotSpot); }
    std::size_t GetMemoryUsage() const override;
    CLitSelectionHotSpot* Clone() const override { return new CLitSelectionHotSpot(*this); }
    void CopyFrom(const CLitModifiable& source) override;

    using CLitModifiable::GetIdent;
    /// Of the selection too.
    void SetDisplayName(const QString& name) override;

    bool IsEnabled() const override { return m_bShow; }
    CLitColor GetColor() const override { return m_color; }
    CLitLink GetLink() const override { return m_link; }
    QString GetTooltip() const override { return m_strTooltip; }
    /// A group among the members stands for the parts in it.
    std::vector<CLitActor*> GetActors() const override;

    void GetModifiers(CLitModifierList& list, bool all) override;
    void ResolveLinkProperty(CLitProperty* property) override;
    /// Writes only when the context asks for the registered objects.
    /// @{
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;
    void SaveXml(const platform::XmlElement& parent, CLitSaveContext* context) const override;
    /// @}

private:
    static const LitPropertyTable<CLitSelectionHotSpot>& GetProperties();

    bool IsLinkedToFile() const;
    /// A view that the link names may be renamed: the hot spot keeps its identifier.
    void SetLink(const CLitLink& link);
    void SetLinkResourcePack(bool on);

    CLitLink m_link;
    QString m_strTooltip;
    CLitColor m_color{0, 0, 0};
    bool m_bShow = true;
};
