#pragma once

#include "Fennix/property/LitPropString.h"

#include <QMap>

/// A text that is one of a list of keys, each with the text that the property grid shows for it.
/// Only the key is stored.
class CLitPropEnumString : public CLitPropString {
public:
    struct Item {
        QString text;
        /// Picture before the text; -1 for none.
        std::int32_t image = -1;
        bool isSelectable = true;
        bool isBold = false;

        bool operator==(const Item&) const = default;
    };
    using Items = QMap<QString, Item>;

    using CLitPropString::CLitPropString;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropEnumString); }
    std::size_t GetMemoryUsage() const override;
    CLitPropEnumString* Clone() const override { return new CLitPropEnumString(*this); }

    CLitPropEnumString& CopyFromEnum(const CLitPropEnumString& source);
    bool IsEqualEnum(const CLitPropEnumString& other) const;
    bool IsDifferentEnum(const CLitPropEnumString& other) const { return !IsEqualEnum(other); }

    /// Replaces the item of that key; keys differ in the case of their letters.
    void AddItem(const QString& key, const QString& text, std::int32_t image = -1,
                 bool isSelectable = true, bool isBold = false);
    const Items& GetItems() const { return m_Items; }

    /// An open editor fills its list each time it is updated.
    bool HasDynamicItems() const { return m_bDynamicItems; }
    void SetDynamicItems(bool on) { m_bDynamicItems = on; }

private:
    Items m_Items;
    bool m_bDynamicItems = false;
};
