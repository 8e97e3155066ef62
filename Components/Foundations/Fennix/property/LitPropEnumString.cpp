#include "Fennix/property/LitPropEnumString.h"

std::size_t CLitPropEnumString::GetMemoryUsage() const {
    std::size_t size = CLitPropString::GetMemoryUsage() +
                       std::size_t(m_Items.size()) * (sizeof(QString) + sizeof(Item));
    for (auto item = m_Items.begin(); item != m_Items.end(); ++item)
        size += std::size_t(item.key().capacity() + item->text.capacity()) * sizeof(QChar);
    return size;
}

CLitPropEnumString& CLitPropEnumString::CopyFromEnum(const CLitPropEnumString& source) {
    CopyString(source);
    m_Items = source.m_Items;
    m_bDynamicItems = source.m_bDynamicItems;
    return *this;
}

bool CLitPropEnumString::IsEqualEnum(const CLitPropEnumString& other) const {
    return IsSameString(other) && m_bDynamicItems == other.m_bDynamicItems &&
           m_Items == other.m_Items;
}

void CLitPropEnumString::AddItem(const QString& key, const QString& text, std::int32_t image,
                                 bool isSelectable, bool isBold) {
    m_Items.insert(key, {text, image, isSelectable, isBold});
}
