#pragma once

#include "Fennix/object/LitNode.h"
#include "Fennix/property/LitPropNumerical.h"

#include <QMap>

/// A choice among numbered values, with what the property grid shows for each. Only the number is
/// stored. Copies share their items until one changes them: build them once where many properties
/// offer the same choice.
class CLitPropEnum : public CLitPropNumerical<std::uint32_t> {
public:
    struct Item {
        /// Text number of the label; -1 when the text stands here.
        std::int32_t labelId = -1;
        QString label;
        /// Picture or line pattern before the label; -1 for none.
        std::int32_t image = -1;
        bool isSelectable = true;
        /// Heads a group.
        bool isBold = false;

        bool operator==(const Item&) const = default;
    };
    using Items = QMap<std::uint32_t, Item>;

    using CLitPropNumerical::CLitPropNumerical;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropEnum); }
    std::size_t GetMemoryUsage() const override;
    CLitPropEnum* Clone() const override { return new CLitPropEnum(*this); }
    /// Choices have nothing in between.
    CLitInterpolator* CreateInterpolator(int) const override { return nullptr; }

    CLitPropEnum& CopyEnum(const CLitPropEnum& source);
    bool IsSameEnum(const CLitPropEnum& other) const;
    bool IsDifferentEnum(const CLitPropEnum& other) const { return !IsSameEnum(other); }

    /// These replace the item that the value has.
    void AddItemById(std::uint32_t value, std::int32_t labelId, std::int32_t image = -1,
                     bool isSelectable = true, bool isBold = false);
    void AddItem(std::uint32_t value, const QString& label, std::int32_t image = -1,
                 bool isSelectable = true, bool isBold = false);
    /// One item a node, numbered from 0 in the order of reading; groups can't be selected.
    void AddItemsFromTree(const std::vector<CLitNode<QString>>& nodes);
    const Items& GetItems() const { return m_Items; }

    std::int32_t GetValueLabelId() const { return GetItem().labelId; }
    /// Empty for a label with a text number.
    QString GetValueLabelText() const { return GetItem().label; }
    /// Text shown to the user.
    QString GetValueDisplayText() const;

    /// The items are made anew while the program runs, so an open editor fills its list each time.
    bool HasDynamicItems() const { return m_bDynamicItems; }
    void SetDynamicItems(bool on) { m_bDynamicItems = on; }

private:
    Item GetItem() const { return m_Items.value(GetValue()); }
    void AddNode(const CLitNode<QString>& node, std::uint32_t& next);

    Items m_Items;
    bool m_bDynamicItems = false;
};
