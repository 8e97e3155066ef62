#pragma once

#include "engine/settings/preferences/LitSettings.h"
#include "Fennix/object/LitList.h"
#include "Fennix/property/LitPropPropertySet.h"

#include <vector>

/// One column of a tree or table.
class CLitColumnTreePropSet : public CLitPropertySet {
public:
    explicit CLitColumnTreePropSet(const QString& key = {}, std::int32_t width = 100,
                                   bool commonRoot = true);

    std::size_t GetObjectSize() const override { return sizeof(CLitColumnTreePropSet); }
    CLitColumnTreePropSet* Clone() const override { return new CLitColumnTreePropSet(*this); }

    /// The column's key: the name of the property that it shows, or a built-in key of the table.
    QString GetName() const;
    void SetName(const QString& key) override;
    /// In pixels.
    LIT_DECLARE_SETTING(Number, Width)
    /// A cell for several objects with different texts shows their common prefix, not nothing.
    LIT_DECLARE_SETTING(Flag, CommonRoot)
    /// The caption; when empty, it is derived from the key.
    LIT_DECLARE_SETTING(Text, Label)
};

/// An entry of a column list.
class CLitColumnTreePropPropertySet : public CLitPropPropertySet {
public:
    /// Holds a default column.
    explicit CLitColumnTreePropPropertySet(QStringView name = u"ColumnTree");
    explicit CLitColumnTreePropPropertySet(const LitRef<CLitColumnTreePropSet>& column);

    /// The copy has its own column, and the usual name.
    CLitColumnTreePropPropertySet* Clone() const override;

    /// Null when the entry was given a set of another class.
    CLitColumnTreePropSet* GetColumn() const;
};

/// The columns of a tree or table. Its manager stores it in the document; users store their
/// preferred layouts in ".vrkTreeConfig" files.
class CLitColumnTreeList : public virtual CLitPropertySet {
public:
    using List = CLitList<CLitColumnTreePropPropertySet>;
    static constexpr QStringView EXTENSION = u".vrkTreeConfig";

    explicit CLitColumnTreeList(const QString& name = {});
    CLitColumnTreeList(const CLitColumnTreeList& other);
    ~CLitColumnTreeList() override;

    /// A plain layout, without the other settings of a manager.
    CLitColumnTreeList* Clone() const override { return new CLitColumnTreeList(*this); }
    using CLitPropertySet::Assign;
    /// Takes the name and copies of the columns.
    virtual CLitColumnTreeList& Assign(const CLitColumnTreeList& other);

    /// Title of the file that holds the default layout.
    const QString& GetName() const { return m_Name; }
    /// Where that file is looked for: in the user's folder, then in the program's.
    QStringList GetDefaultFiles() const;

    /// Both share the entries: a column changed through either list changes in the layout.
    /// @{
    List GetColumnList() const;
    void SetColumnList(const List& list);
    /// @}
    /// The columns in order; valid until the list is replaced or read.
    std::vector<CLitColumnTreePropSet*> GetColumns() const;

    /// The first column with exactly this key, and its position in the list; else null and -1.
    CLitColumnTreePropSet* FindColumn(QStringView key, int* index = nullptr) const;
    /// 0 and false for a key without a column; setting does nothing then.
    /// @{
    std::int32_t GetColumnWidth(QStringView key) const;
    void SetColumnWidth(QStringView key, std::int32_t width);
    bool GetColumnCommonRoot(QStringView key) const;
    /// @}

private:
    QString m_Name;
};
