#pragma once

#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitIObsBOMInfo.h"

#include <map>

class CLitPropPropertySet;

/// The names and descriptions of a document's BOM lines, by BOM identifier. The whole content is
/// one property, "GroupInfoPropSet", so documents, views and commands handle it like any value.
class CLitBOMInfo : public CLitModifiable, public CLitDispatcher<CLitIObsBOMInfo> {
public:
    struct Group {
        QString m_description;
        QString m_name;
        bool operator==(const Group&) const = default;
    };
    using Groups = std::map<QString, Group>;

    CLitBOMInfo();

    std::size_t GetObjectSize() const override { return sizeof(CLitBOMInfo); }
    std::size_t GetMemoryUsage() const override;

    /// Empty texts for an identifier without a group.
    Group GetGroup(const QString& id) const;
    /// Changes the name directly: no observer is notified, and it can't be undone.
    void SetGroupName(const QString& id, const QString& name);
    /// The value that "GroupInfoPropSet" would have with that name, for a command to apply.
    LitRef<CLitProperty> MakeRenamedValue(const QString& id, const QString& name) const;
    /// Likewise, with the texts of the two identifiers exchanged.
    LitRef<CLitProperty> MakeExchangedValue(const QString& first, const QString& second) const;

    /// The setter of "GroupInfoPropSet". Ignores the value that was applied last.
    void SetGroupInfo(CLitPropPropertySet* property);
    LitRef<CLitIModifier> MakeGroupInfoModifier();
    /// What a value of "GroupInfoPropSet" says.
    static Groups ReadGroups(const CLitPropPropertySet& property);

    void GetModifiers(CLitModifierList& list, bool all) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;

private:
    static LitRef<CLitPropPropertySet> MakeValue(const Groups& groups);

    Groups m_groups;
    // Of the value applied last; a new one after a direct change.
    QString m_stamp;
};
