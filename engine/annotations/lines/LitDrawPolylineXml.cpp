#include "engine/annotations/lines/LitDrawPolyline.h"

#include "Fennix/forms/LitXml.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"

#include <QByteArray>

#include <bit>
#include <cstring>

namespace {

static_assert(std::endian::native == std::endian::little && sizeof(sglVec3f) == 12,
              "arrays are stored as they lie in memory");

template <class Item>
void WriteBase64Array(const platform::XmlElement& parent, const char* name,
                      const std::vector<Item>& items) {
    if (items.empty()) return;
    const platform::XmlElement element = XmlAppendElement(parent, name);
    XmlSetAttribute(element, "size", std::int32_t(items.size()));
    const QByteArray bytes = QByteArray::fromRawData(reinterpret_cast<const char*>(items.data()),
                                                     qsizetype(items.size() * sizeof(Item)));
    const auto data = LitMake<CLitPropString>(u"Data");
    data->SetValue(QString::fromLatin1(bytes.toBase64()));
    data->WriteXml(element);
}

/// The form of older documents: one property an item, named by a prefix and the index.
template <class Item, class Property>
std::vector<Item> ReadNumberedItems(const platform::XmlElement& element, const QString& prefix,
                                    std::int32_t count) {
    // The file's count may be far beyond what is there.
    std::set<std::int32_t> indices;
    for (platform::XmlElement child = element.firstChild(); child; child = child.nextSibling()) {
        const QString name = QString::fromUtf8(child.rawName());
        const std::int32_t index = name.startsWith(prefix) ? ParseInteger(name.mid(2)) : -1;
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
    const QByteArray bytes = QByteArray::fromBase64(data->GetValue().toLatin1());
    if (std::size_t(bytes.size()) / sizeof(Item) < std::size_t(count)) return {};
    std::vector<Item> items(std::size_t(count), Item{});
    std::memcpy(items.data(), bytes.constData(), items.size() * sizeof(Item));
    return items;
}

} // namespace

void CLitDrawPolyline::SaveXML(const platform::XmlElement& parent, CLitSaveContext* context) {
    const platform::XmlElement element = WriteXml(parent, context);
    WriteBase64Array(element, "points", m_vPoints);
    WriteIndices(element);
}

void CLitDrawPolyline::WriteIndices(const platform::XmlElement& element) const {
    WriteBase64Array(element, "indices", m_vStripCounts);
}

void CLitDrawPolyline::ReadXml(const platform::XmlElement& element) {
    SetPoints(
        ReadBase64Array<sglVec3f, CLitPropVect>(element.child("points"), QStringLiteral("pt")));
    ReadIndices(element);
}

void CLitDrawPolyline::ReadIndices(const platform::XmlElement& element) {
    m_vStripCounts = ReadBase64Array<std::int32_t, CLitPropNumerical<std::uint32_t>>(
        element.child("indices"), QStringLiteral("id"));
    std::size_t total = 0;
    for (const std::int32_t count : m_vStripCounts)
        total += std::size_t(std::max(count, 0));
    if (total > m_vPoints.size()) m_vStripCounts.clear();
}
