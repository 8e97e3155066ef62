/*
 * Writes vectors of plain items as one Base64 text and reads them back, also from the older form
 * with one property per item. The "size" attribute counts items, not bytes, and the reader checks
 * it against the data that is really there. Unusable data gives an empty vector instead of an
 * error.
 */
#pragma once

#include "engine/geometry/mesh/LitBase64.h"
#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropString.h"
#include "sgl/sglVec.h"

#include <bit>
#include <cstring>
#include <set>
#include <vector>

// Arrays of drawable components in documents: an element with their "size" and their bytes.

static_assert(std::endian::native == std::endian::little && sizeof(sglVec3f) == 12,
              "arrays are stored as they lie in memory");

// Copies the items' bytes, so Item must be trivially copyable and hold no pointers. Two sglVec3f
// give the size 2 and 24 encoded bytes. An empty vector writes no element, which ReadBase64Array
// turns back into an empty vector.
template <class Item>
void WriteBase64Array(const platform::XmlElement& parent, const char* name,
                      const std::vector<Item>& items) {
    if (items.empty()) return;
    const platform::XmlElement element = XmlAppendElement(parent, name);
    XmlSetAttribute(element, "size", std::int32_t(items.size()));
    QString text;
    Base64Encode(items.data(), items.size() * sizeof(Item), text);
    const auto data = LitMake<CLitPropString>(u"Data");
    data->SetValue(text);
    data->WriteXml(element);
}

/// The form of older documents: one property an item, named by a prefix and the index.
template <class Item, class Property>
std::vector<Item> ReadNumberedItems(const platform::XmlElement& element, const QString& prefix,
                                    std::int32_t count) {
    // The file's count may be far beyond what is there.
    std::set<std::int32_t> indices;
    // Walks the children instead of counting up to the size. The set sorts the indices and drops
    // duplicates: with a count of 3, items numbered 2, 0 and 7 leave 0 and 2, and the result has
    // two items without a gap.
    for (platform::XmlElement child = element.firstChild(); child; child = child.nextSibling()) {
        const QString name = QString::fromUtf8(child.rawName());
        const std::int32_t index =
            name.startsWith(prefix) ? ParseInteger(name.mid(prefix.size())) : -1;
        if (index >= 0 && index < count) indices.insert(index);
    }
    std::vector<Item> items;
    for (const std::int32_t index : indices) {
        const auto property = LitMake<Property>(prefix + QString::number(index));
        if (property->ReadXml(element)) items.push_back(Item(property->GetValue()));
    }
    return items;
}

template <class Item, class OldProperty>
std::vector<Item> ReadBase64Array(const platform::XmlElement& element, const QString& oldPrefix) {
    const std::int32_t count = element ? XmlGetIntAttribute(element, "size") : 0;
    if (count <= 0) return {};
    const auto data = LitMake<CLitPropString>(u"Data");
    if (!data->ReadXml(element))
        return ReadNumberedItems<Item, OldProperty>(element, oldPrefix, count);
    const QByteArray bytes = Base64Decode(data->GetValue());
    // Dividing avoids an overflow that multiplying a huge count could cause, and the test precedes
    // the allocation. With 12-byte items, 30 bytes hold 2, so a count of 3 gives an empty result.
    // Surplus bytes are ignored.
    if (std::size_t(bytes.size()) / sizeof(Item) < std::size_t(count)) return {};
    std::vector<Item> items(std::size_t(count), Item{});
    std::memcpy(items.data(), bytes.constData(), items.size() * sizeof(Item));
    return items;
}
