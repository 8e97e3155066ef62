#pragma once

#include "engine/commands/edit/LitKeepEdit.h"
#include "engine/scene/group/LitHandleT.h"
#include "engine/scene/tree/LitModifiable.h"
#include "Fennix/object/LitDispatcher.h"
#include "Fennix/object/LitIObsBOMInfo.h"

#include <map>
#include <unordered_map>

class CLitKAssyGroup;
class CLitPropPropertySet;

/// The names and descriptions of a document's BOM lines, by BOM identifier. The whole content is
/// one property, "GroupInfoPropSet", so documents, views and commands handle it like any value.
class CLitBOMInfo : public CLitModifiable,
                    public CLitDispatcher<CLitIObsBOMInfo>,
                    public LitIChangesInPart {
public:
    struct Group {
        QString m_description;
        QString m_name;
        /// Of what a part remembers: the line that had these texts.
        QString m_formerId = {};
        bool operator==(const Group&) const = default;
    };
    using Groups = std::map<QString, Group>;

    CLitBOMInfo();

    std::size_t GetObjectSize() const override { return sizeof(CLitBOMInfo); }
    std::size_t GetMemoryUsage() const override;

    /// Empty texts for an identifier without a group.
    Group GetGroup(const QString& id) const;
    /// The texts of the line whose first part this is.
    Group GetGroupOfLine(const CLitKAssyGroup& firstPart) const;
    /// The texts of the line that a part has left for one with others on it: it has them again on
    /// the next line of its own.
    Group GetRemembered(const CLitKAssyGroup& part) const;
    /// What parts remember stands among the groups, too, under identifiers that nobody types.
    /// @{
    static QString GetMemoryId(const CLitKAssyGroup& part);
    static bool IsMemoryId(const QString& id) { return id.startsWith(u' '); }
    bool HasMemories() const;
    /// @}
    const Groups& GetGroups() const { return m_groups; }
    /// Changes the name directly: no observer is notified, and it can't be undone.
    void SetGroupName(const QString& id, const QString& name);
    /// The value that "GroupInfoPropSet" would have with these groups, for a command to apply. It
    /// shares what is as at present: the history and the views hold many values.
    LitRef<CLitPropPropertySet> MakeValue(const Groups& groups) const;
    /// Likewise, with other texts for several identifiers; empty ones take the group out.
    LitRef<CLitProperty> MakeChangedValue(const Groups& changes) const;
    /// The kept value with the groups that only the present one has.
    LitRef<CLitProperty> MakeCompleted(const CLitProperty& kept) const;
    LitRef<CLitProperty> MakeChanged(const CLitProperty& kept, const CLitProperty& former,
                                     const CLitProperty& value) const override;
    /// The part came with another document, which has these groups. They hold for lines that have
    /// none here, and are stored where the part itself is.
    void TakeIn(CLitKAssyGroup& part, const Groups& groups);

    /// The setter of "GroupInfoPropSet". Ignores the value that was applied last.
    void SetGroupInfo(CLitPropPropertySet* property);
    LitRef<CLitIModifier> MakeGroupInfoModifier();
    /// What a value of "GroupInfoPropSet" says.
    static Groups ReadGroups(const CLitProperty& property);

    void GetModifiers(CLitModifierList& list, bool all) override;
    void SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) override;

private:
    struct Brought {
        LitRef<CLitHandle> m_part;
        QString m_id;
        Group m_group;
    };

    /// All present values share one list, so that many views can hold them.
    LitRef<CLitPropPropertySet> MakePresentValue() const;
    /// Null for a part that came without one, or has got another identifier since.
    const Group* FindBrought(const CLitKAssyGroup& part) const;
    /// The neutral values with the groups of other documents' parts that are stored with this one.
    LitRef<CLitPropertySet> MakeStoredSet(const CLitSaveContext* context) const;

    Groups m_groups;
    std::unordered_map<const CLitKAssyGroup*, Brought> m_brought;
    // Of the value applied last; a new one after a direct change.
    QString m_stamp;
    // What the groups are as a value; null until somebody asks.
    mutable LitRef<CLitPropertySet> m_list;
};
