#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/object/LitList.h"
#include "Fennix/property/LitPropPropertySet.h"

/// The texts of one line of the bill of materials.
class CLitGroupInfoPropSet : public CLitPropertySet {
public:
    CLitGroupInfoPropSet();

    CLitGroupInfoPropSet* Clone() const override { return new CLitGroupInfoPropSet(*this); }

    /// Shown as the line's description.
    QString GetName() const;
    void SetName(const QString& name) override;
    LIT_DECLARE_SETTING(Text, Description)
    /// The "Actor.BomId" of the line's parts.
    LIT_DECLARE_SETTING(Text, Id)
    /// CLitBOMInfo::Group::m_formerId
    /// @{
    QString GetFormerId() const;
    void SetFormerId(const QString& id);
    /// @}
};

/// An entry of the group list. Copies share the group.
class CLitGroupInfoPropPropertySet : public CLitPropPropertySet {
public:
    /// Holds an empty group.
    explicit CLitGroupInfoPropPropertySet(QStringView name = u"GroupInfo");

    CLitGroupInfoPropPropertySet* Clone() const override {
        return new CLitGroupInfoPropPropertySet(*this);
    }

    /// Null when the entry was given a set of another class.
    CLitGroupInfoPropSet* GetGroupInfo() const;
};

/// The texts of all lines as one value, which documents, views and commands can hold.
class CLitGroupInfoList : public CLitPropertySet {
public:
    using List = CLitList<CLitGroupInfoPropPropertySet>;

    /// Empty, with a new stamp.
    CLitGroupInfoList();

    CLitGroupInfoList* Clone() const override { return new CLitGroupInfoList(*this); }

    /// Both share the entries.
    /// @{
    List GetList() const;
    void SetList(const List& list);
    /// @}
    /// Version stamp: values with the same stamp have the same content.
    LIT_DECLARE_SETTING(Text, Guid)
};
