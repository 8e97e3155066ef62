#include "platform/Xml.h"

#include "platform/SafeFile.h"

#include <QFile>

#include <pugixml.hpp>

#include <algorithm>
#include <cstring>
#include <limits>
#include <unordered_map>

namespace platform {
namespace {

constexpr unsigned parseFlags =
    pugi::parse_default | pugi::parse_pi | pugi::parse_declaration | pugi::parse_doctype;
constexpr unsigned writeFlags = pugi::format_raw | pugi::format_no_declaration;

/// Elements with fewer children than this are searched; an index wouldn't pay.
constexpr int indexedFrom = 8;

std::uint32_t hashOf(std::string_view text) {
    constexpr std::uint64_t factor = 0x9E3779B97F4A7C15u;
    std::uint64_t hash = text.size() * factor;
    const auto mix = [&](std::uint64_t word) {
        hash = (hash ^ word) * factor;
        hash ^= hash >> 32;
    };
    std::uint64_t word = 0;
    while (text.size() >= sizeof word) {
        std::memcpy(&word, text.data(), sizeof word);
        mix(word);
        text.remove_prefix(sizeof word);
    }
    if (!text.empty()) {
        word = 0;
        std::memcpy(&word, text.data(), text.size());
        mix(word);
    }
    return std::uint32_t(hash);
}

struct CodePoints {
    char32_t first;
    char32_t last;
};

constexpr CodePoints nameStarts[] = {
    {':', ':'},       {'A', 'Z'},       {'_', '_'},       {'a', 'z'},
    {0xC0, 0xD6},     {0xD8, 0xF6},     {0xF8, 0x2FF},    {0x370, 0x37D},
    {0x37F, 0x1FFF},  {0x200C, 0x200D}, {0x2070, 0x218F}, {0x2C00, 0x2FEF},
    {0x3001, 0xD7FF}, {0xF900, 0xFDCF}, {0xFDF0, 0xFFFD}, {0x10000, 0xEFFFF}};
constexpr CodePoints nameOthers[] = {
    {'-', '.'}, {'0', '9'}, {0xB7, 0xB7}, {0x300, 0x36F}, {0x203F, 0x2040}};

template <std::size_t N>
bool isOneOf(const CodePoints (&ranges)[N], char32_t point) {
    return std::any_of(std::begin(ranges), std::end(ranges), [point](const CodePoints& range) {
        return point >= range.first && point <= range.last;
    });
}

bool isPlainNameCharacter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_';
}

bool isValidName(std::string_view name) {
    if (name.empty()) return false;
    if (isPlainNameCharacter(name.front()) && std::all_of(name.begin(), name.end(), [](char c) {
            return isPlainNameCharacter(c) || (c >= '0' && c <= '9') || c == '.' || c == '-';
        }))
        return true;
    const QString text = QString::fromUtf8(name.data(), qsizetype(name.size()));
    if (std::size_t(text.toUtf8().size()) != name.size()) return false;
    const auto points = text.toStdU32String();
    return isOneOf(nameStarts, points.front()) &&
           std::all_of(points.begin(), points.end(), [](char32_t point) {
               return isOneOf(nameStarts, point) || isOneOf(nameOthers, point);
           });
}

bool isForbidden(char c) {
    return static_cast<unsigned char>(c) < 0x20 && c != '\t' && c != '\n' && c != '\r';
}

/// Hands the text to `set` without the control characters that no XML document can hold.
template <class Set>
void setAllowed(std::string_view text, const Set& set) {
    if (std::none_of(text.begin(), text.end(), isForbidden)) {
        set(text.data(), text.size());
        return;
    }
    std::string allowed(text);
    std::erase_if(allowed, isForbidden);
    set(allowed.data(), allowed.size());
}

QString toQString(std::string_view text) {
    return QString::fromUtf8(text.data(), qsizetype(text.size()));
}

pugi::xml_attribute findAttribute(const pugi::xml_node& node, std::string_view name) {
    for (pugi::xml_attribute attribute = node.first_attribute(); attribute;
         attribute = attribute.next_attribute())
        if (name == attribute.name()) return attribute;
    return {};
}

/// The name space that a prefix (with its colon, or none) stands for at a node.
std::string_view nameSpaceOf(pugi::xml_node node, std::string_view prefix) {
    std::string declaration = "xmlns";
    if (!prefix.empty()) declaration += ":" + std::string(prefix.substr(0, prefix.size() - 1));
    for (; node; node = node.parent())
        if (const auto attribute = findAttribute(node, declaration)) return attribute.value();
    return {};
}

std::string_view prefixOf(std::string_view name) { return name.substr(0, name.find(':') + 1); }

/// Finds the first child element of each name without a walk through the children.
class ChildIndex {
public:
    explicit ChildIndex(const pugi::xml_node& parent) {
        std::size_t count = 0;
        for (auto child = parent.first_child(); child; child = child.next_sibling())
            ++count;
        resize(count);
        for (auto child = parent.first_child(); child; child = child.next_sibling())
            if (child.type() == pugi::node_element) add(child);
    }

    void add(const pugi::xml_node& child) {
        if ((m_used + 1) * 4 > m_slots.size() * 3) grow();
        const std::string_view name = child.name();
        Slot& slot = find(name, hashOf(name));
        if (slot.node) return;
        slot = {hashOf(name), std::uint32_t(name.size()), child.internal_object()};
        ++m_used;
    }

    pugi::xml_node_struct* find(const XmlName& name) { return find(name.view(), name.hash()).node; }
    pugi::xml_node_struct* find(std::string_view name) { return find(name, hashOf(name)).node; }

private:
    struct Slot {
        std::uint32_t hash = 0;
        std::uint32_t length = 0;
        pugi::xml_node_struct* node = nullptr;
    };

    void resize(std::size_t count) {
        std::size_t size = 16;
        while (size * 3 < (count + 1) * 4)
            size *= 2;
        m_slots.assign(size, {});
        m_used = 0;
    }

    void grow() {
        const std::vector<Slot> old = std::move(m_slots);
        resize(old.size() * 2 - 1);
        for (const Slot& slot : old)
            if (slot.node) add(pugi::xml_node(slot.node));
    }

    /// The slot of that name, or the free one where it belongs.
    Slot& find(std::string_view name, std::uint32_t hash) {
        const std::size_t mask = m_slots.size() - 1;
        for (std::size_t at = hash & mask;; at = (at + 1) & mask) {
            Slot& slot = m_slots[at];
            if (!slot.node ||
                (slot.hash == hash && slot.length == name.size() &&
                 !std::memcmp(pugi::xml_node(slot.node).name(), name.data(), name.size())))
                return slot;
        }
    }

    std::vector<Slot> m_slots;
    std::size_t m_used = 0;
};

} // namespace

/// A document's tree and the indexes made of it so far.
struct XmlTree : std::enable_shared_from_this<XmlTree> {
    pugi::xml_document document;

    void clear() {
        forgetAll();
        document.reset();
    }

    template <class Name>
    pugi::xml_node_struct* findChild(pugi::xml_node_struct* parent, const Name& name,
                                     std::string_view text) {
        if (parent != m_lastParent) {
            const auto known = m_indexes.find(parent);
            if (known == m_indexes.end()) {
                int searched = 0;
                auto child = pugi::xml_node(parent).first_child();
                for (; child && searched < indexedFrom; child = child.next_sibling(), ++searched)
                    if (text == child.name() && child.type() == pugi::node_element)
                        return child.internal_object();
                if (!child) return nullptr;
            }
            m_lastIndex = known != m_indexes.end()
                              ? &known->second
                              : &m_indexes.emplace(parent, pugi::xml_node(parent)).first->second;
            m_lastParent = parent;
        }
        return m_lastIndex->find(name);
    }

    void childAdded(pugi::xml_node_struct* parent, const pugi::xml_node& child) {
        if (m_indexes.empty()) return;
        const auto known = m_indexes.find(parent);
        if (known != m_indexes.end()) known->second.add(child);
    }

    void forgetAll() {
        m_lastParent = nullptr;
        m_lastIndex = nullptr;
        m_indexes.clear();
    }

    /// Before the node goes: its place may be taken by another one.
    void forget(const pugi::xml_node& node) {
        if (m_indexes.empty()) return;
        m_lastParent = nullptr;
        m_lastIndex = nullptr;
        m_indexes.erase(node.parent().internal_object());
        struct Forget : pugi::xml_tree_walker {
            std::unordered_map<pugi::xml_node_struct*, ChildIndex>& indexes;
            explicit Forget(decltype(indexes) all) : indexes(all) {}
            bool for_each(pugi::xml_node& below) override {
                indexes.erase(below.internal_object());
                return true;
            }
        } below(m_indexes);
        pugi::xml_node(node).traverse(below);
        m_indexes.erase(node.internal_object());
    }

private:
    std::unordered_map<pugi::xml_node_struct*, ChildIndex> m_indexes;
    /// A property set asks the same element for one member after the other.
    pugi::xml_node_struct* m_lastParent = nullptr;
    ChildIndex* m_lastIndex = nullptr;
};

XmlName::XmlName(const XmlText& name) : m_name(name.view()), m_hash(hashOf(m_name)) {}

XmlDocument XmlElement::document() const {
    return m_tree ? XmlDocument(m_tree->shared_from_this()) : XmlDocument();
}

XmlType XmlElement::type() const {
    switch (pugi::xml_node(m_node).type()) {
    case pugi::node_null:
        return XmlType::None;
    case pugi::node_document:
        return XmlType::Document;
    case pugi::node_element:
        return XmlType::Element;
    case pugi::node_pcdata:
        return XmlType::Text;
    case pugi::node_cdata:
        return XmlType::CData;
    case pugi::node_comment:
        return XmlType::Comment;
    case pugi::node_pi:
        return XmlType::Instruction;
    case pugi::node_declaration:
        return XmlType::Declaration;
    case pugi::node_doctype:
        return XmlType::Doctype;
    }
    return XmlType::None;
}

std::string_view XmlElement::rawName() const { return pugi::xml_node(m_node).name(); }

QString XmlElement::name() const { return toQString(rawName()); }

QString XmlElement::baseName() const {
    return toQString(rawName().substr(prefixOf(rawName()).size()));
}

QString XmlElement::text() const {
    pugi::xml_node node(m_node);
    if (node.type() != pugi::node_element && node.type() != pugi::node_document)
        return toQString(node.value());
    struct Collect : pugi::xml_tree_walker {
        std::string text;
        bool for_each(pugi::xml_node& below) override {
            if (below.type() == pugi::node_pcdata || below.type() == pugi::node_cdata)
                text += below.value();
            return true;
        }
    } collected;
    node.traverse(collected);
    return toQString(collected.text);
}

QString XmlElement::attribute(const XmlText& name) const {
    return QString::fromUtf8(rawAttribute(name));
}

const char* XmlElement::rawAttribute(const XmlText& name) const {
    const auto attribute = findAttribute(pugi::xml_node(m_node), name.view());
    return attribute ? attribute.value() : nullptr;
}

std::vector<QString> XmlElement::attributeNames() const {
    std::vector<QString> names;
    for (const auto& attribute : pugi::xml_node(m_node).attributes())
        names.push_back(toQString(attribute.name()));
    return names;
}

XmlElement XmlElement::parent() const {
    return made(pugi::xml_node(m_node).parent().internal_object());
}

XmlElement XmlElement::firstChild() const {
    return made(pugi::xml_node(m_node).first_child().internal_object());
}

XmlElement XmlElement::nextSibling() const {
    return made(pugi::xml_node(m_node).next_sibling().internal_object());
}

XmlElement XmlElement::child(const XmlText& name) const {
    return m_node ? made(m_tree->findChild(m_node, name.view(), name.view())) : XmlElement();
}

XmlElement XmlElement::child(const XmlName& name) const {
    return m_node ? made(m_tree->findChild(m_node, name, name.view())) : XmlElement();
}

std::vector<XmlElement> XmlElement::children(const XmlText& name) const {
    std::vector<XmlElement> found;
    for (const XmlElement& node : *this)
        if (node.rawName() == name.view() && node.isElement()) found.push_back(node);
    return found;
}

XmlElement XmlElement::appendElement(const XmlText& name) const {
    pugi::xml_node parent(m_node);
    if (!parent || !isValidName(name.view())) return {};
    const std::string_view parentPrefix = prefixOf(parent.name());
    if (!parentPrefix.empty()) return appendElement(name, nameSpaceOf(parent, parentPrefix));
    pugi::xml_node child = parent.append_child(pugi::node_element);
    if (!child) return {};
    child.set_name(std::string(name.view()).c_str());
    m_tree->childAdded(m_node, child);
    return made(child.internal_object());
}

XmlElement XmlElement::appendElement(const XmlText& name, const XmlText& nameSpace) const {
    pugi::xml_node parent(m_node);
    if (!parent || !isValidName(name.view())) return {};
    pugi::xml_node child = parent.append_child(pugi::node_element);
    if (!child) return {};
    child.set_name(std::string(name.view()).c_str());
    m_tree->childAdded(m_node, child);
    const XmlElement made = this->made(child.internal_object());
    const std::string_view prefix = prefixOf(name.view());
    if (nameSpaceOf(parent, prefix) != nameSpace.view())
        made.setAttribute(prefix.empty()
                              ? std::string("xmlns")
                              : "xmlns:" + std::string(prefix.substr(0, prefix.size() - 1)),
                          nameSpace);
    return made;
}

XmlElement XmlElement::appendText(const XmlText& text) const {
    pugi::xml_node child = pugi::xml_node(m_node).append_child(pugi::node_pcdata);
    setAllowed(text.view(),
               [&](const char* data, std::size_t size) { child.set_value(data, size); });
    return made(child.internal_object());
}

XmlElement XmlElement::appendCData(const XmlText& text) const {
    pugi::xml_node child = pugi::xml_node(m_node).append_child(pugi::node_cdata);
    setAllowed(text.view(),
               [&](const char* data, std::size_t size) { child.set_value(data, size); });
    return made(child.internal_object());
}

XmlElement XmlElement::appendComment(const XmlText& text) const {
    pugi::xml_node child = pugi::xml_node(m_node).append_child(pugi::node_comment);
    setAllowed(text.view(),
               [&](const char* data, std::size_t size) { child.set_value(data, size); });
    return made(child.internal_object());
}

XmlElement XmlElement::appendInstruction(const XmlText& name, const XmlText& text) const {
    if (!isValidName(name.view())) return {};
    const bool declares = name.view() == "xml";
    pugi::xml_node child =
        pugi::xml_node(m_node).append_child(declares ? pugi::node_declaration : pugi::node_pi);
    child.set_name(std::string(name.view()).c_str());
    if (!declares)
        setAllowed(text.view(),
                   [&](const char* data, std::size_t size) { child.set_value(data, size); });
    return made(child.internal_object());
}

XmlElement XmlElement::appendCopy(const XmlElement& other) const {
    if (!m_node || !other.m_node) return {};
    const pugi::xml_node child = pugi::xml_node(m_node).append_copy(pugi::xml_node(other.m_node));
    if (child.type() == pugi::node_element) m_tree->childAdded(m_node, child);
    return made(child.internal_object());
}

void XmlElement::setAttribute(const XmlText& name, const XmlText& value) const {
    if (!m_node || !isValidName(name.view())) return;
    pugi::xml_node node(m_node);
    pugi::xml_attribute attribute = findAttribute(node, name.view());
    if (!attribute) attribute = node.append_attribute(std::string(name.view()).c_str());
    setAllowed(value.view(),
               [&](const char* data, std::size_t size) { attribute.set_value(data, size); });
}

void XmlElement::removeAttribute(const XmlText& name) const {
    pugi::xml_node node(m_node);
    node.remove_attribute(findAttribute(node, name.view()));
}

void XmlElement::remove() const {
    if (!m_node) return;
    const pugi::xml_node node(m_node);
    m_tree->forget(node);
    node.parent().remove_child(node);
}

QString XmlResult::message() const {
    if (!line) return reason;
    return QStringLiteral("%1 (line %2, column %3)").arg(reason).arg(line).arg(column);
}

XmlDocument::XmlDocument() : m_tree(std::make_shared<XmlTree>()) {}

XmlResult XmlDocument::load(const QString& path) {
    m_tree->clear();
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return {pugi::status_file_not_found, file.errorString()};
    const QByteArray bytes = file.readAll();
    if (file.error() != QFileDevice::NoError) return {pugi::status_io_error, file.errorString()};
    return parse(bytes);
}

namespace {

XmlResult parseInto(XmlTree& tree, const QByteArray& bytes, pugi::xml_encoding encoding) {
    tree.clear();
    const pugi::xml_parse_result parsed = tree.document.load_buffer(
        bytes.constData(), std::size_t(bytes.size()), parseFlags, encoding);
    if (parsed) return {};
    tree.clear();
    XmlResult result{parsed.status, QString::fromLatin1(parsed.description())};
    if (parsed.status != pugi::status_out_of_memory) {
        const qsizetype at = std::clamp<qsizetype>(parsed.offset, 0, bytes.size());
        const QByteArrayView before = QByteArrayView(bytes).first(at);
        result.line = int(before.count('\n')) + 1;
        result.column = int(at - before.lastIndexOf('\n'));
    }
    return result;
}

struct Append : pugi::xml_writer {
    QByteArray bytes;
    void write(const void* data, std::size_t size) override {
        bytes.append(static_cast<const char*>(data), qsizetype(size));
    }
};

} // namespace

XmlResult XmlDocument::parse(const QByteArray& bytes) {
    return parseInto(*m_tree, bytes, pugi::encoding_auto);
}

XmlResult XmlDocument::parse(const QString& text) {
    return parseInto(*m_tree, text.toUtf8(), pugi::encoding_utf8);
}

XmlResult XmlDocument::save(const QString& path) const {
    XmlResult result;
    if (!saveFile(path, toUtf8(), &result.reason)) result.code = pugi::status_io_error;
    return result;
}

QByteArray XmlDocument::toUtf8() const {
    Append written;
    m_tree->document.save(written, "", writeFlags, pugi::encoding_utf8);
    return written.bytes;
}

QString XmlDocument::toText() const { return QString::fromUtf8(toUtf8()); }

XmlElement XmlDocument::root() const { return {m_tree->document.internal_object(), m_tree.get()}; }

XmlElement XmlDocument::documentElement() const {
    return root().made(m_tree->document.document_element().internal_object());
}

} // namespace platform
