#pragma once

#include "Fennix/object/LitList.h"
#include "Fennix/property/LitProp.h"

#include "platform/Xml.h"

/// How a list property makes an item for a child element: named after it, where the item's class
/// can be. Specialise it for items that come from elsewhere.
template <class T>
struct LitListItem {
    static LitRef<T> Create(const QString& elementName) {
        if constexpr (std::is_constructible_v<T, const QString&>)
            return LitMake<T>(elementName);
        else
            return LitMake<T>();
    }
};

/// One element named after the property, in which every item writes itself. Lists have no registry
/// form, and two list properties are equal whatever their lists hold.
template <class T>
struct LitValueForm<CLitList<T>> : LitValueFormBase<CLitList<T>> {
    static void WriteXml(const CLitProperty& property, const platform::XmlElement& parent,
                         const CLitList<T>& list) {
        const platform::XmlElement element = parent.appendElement(property.GetName());
        for (const LitRef<T>& item : list)
            item->WriteXml(element);
    }

    /// The list is empty afterwards when it has no element.
    static bool ReadXml(CLitProperty& property, const platform::XmlElement& parent,
                        CLitList<T>& list) {
        list.Clear();
        const platform::XmlElement element = parent.child(property.GetXmlName());
        if (!element) return false;
        const bool fromList = property.GetFlags() & LIT_PROP_ITEMS_FROM_LIST;
        for (const platform::XmlElement& child : element) {
            if (!child.isElement()) continue;
            const LitRef<T> item = LitListItem<T>::Create(child.baseName());
            if (!item) continue;
            if (fromList) {
                // The item looks for its name, which others of the list may have, too.
                platform::XmlDocument own;
                const platform::XmlElement place = own.root().appendElement("List");
                place.appendCopy(child);
                item->ReadXml(place);
            } else {
                item->ReadXml(child);
            }
            list.AddUnique(item);
        }
        return true;
    }

    static bool LoadFromRegistry(CLitProperty&, const platform::RegistryKey&, CLitList<T>&) {
        return false;
    }
    static bool IsEqual(const CLitList<T>&, const CLitList<T>&) { return true; }
    static std::size_t GetMemoryUsage(const CLitList<T>& list) { return list.GetMemoryUsage(); }
};

/// A property that holds a list of objects. Copies share the objects, not the list.
template <class T>
class CLitPropertyList : public CLitProp<CLitList<T>> {
public:
    using CLitProp<CLitList<T>>::CLitProp;

    std::size_t GetObjectSize() const override { return sizeof(CLitPropertyList); }
    CLitPropertyList* Clone() const override { return new CLitPropertyList(*this); }

    /// The list itself, to add to and take from.
    CLitList<T>& GetList() { return this->m_value; }
};
