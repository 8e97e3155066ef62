/*
 * Wraps a pugixml tree for reading, changing and writing XML. A document shares ownership of an
 * XmlTree; an element is a node pointer with a plain pointer to that tree. load() and parse()
 * decode a code page where one is declared, parse in place, and parse fresh bytes again when a
 * fault has to be located. Look-ups by name go through XmlTree::findChild() to a ChildIndex, which
 * holds plain node pointers. So an appended element must be reported to childAdded(), and
 * forgetIndexes() must run before nodes are removed.
 */
#include "platform/Xml.h"

#include "platform/Memory.h"
#include "platform/SafeFile.h"
#include "platform/XmlOutput.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStringDecoder>

#include <pugixml.hpp>

#include <algorithm>
#include <array>
#include <cstring>
#include <unordered_map>
#include <utility>

namespace platform {
namespace {

// Editors break lines around texts.
constexpr unsigned parseFlags = pugi::parse_default | pugi::parse_trim_pcdata | pugi::parse_pi |
                                pugi::parse_declaration | pugi::parse_doctype;

// Takes eight bytes at a time. The hash only chooses a slot and speeds up comparing: slotOf()
// compares the names as well, so two names with the same hash do no harm.
std::uint32_t hashOf(std::string_view text) {
    constexpr std::uint64_t factor = 0x9E3779B97F4A7C15u;
    std::uint64_t hash = text.size() * factor;
    const auto mix = [&](std::uint64_t word) {
        hash = (hash ^ word) * factor;
        // Brings the upper half of the product down, since slotOf() takes its place from the low
        // bits.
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

// The characters with which XML 1.0 lets a name begin. Those in nameOthers may stand only behind
// the first.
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
    // Plain ASCII names are settled here, without a conversion. One with a colon or a letter
    // beyond ASCII goes on to the tables.
    if (isPlainNameCharacter(name.front()) && std::all_of(name.begin(), name.end(), [](char c) {
            return isPlainNameCharacter(c) || (c >= '0' && c <= '9') || c == '.' || c == '-';
        }))
        return true;
    const QString text = QString::fromUtf8(name.data(), qsizetype(name.size()));
    // Malformed UTF-8 turns into U+FFFD, which the table would accept. The way there and back
    // gives it away by the length: a lone bad byte comes back as three.
    if (std::size_t(text.toUtf8().size()) != name.size()) return false;
    const auto points = text.toStdU32String();
    return isOneOf(nameStarts, points.front()) &&
           std::all_of(points.begin(), points.end(), [](char32_t point) {
               return isOneOf(nameStarts, point) || isOneOf(nameOthers, point);
           });
}

bool isForbidden(char c) {
    // Where char is signed, the bytes of UTF-8 letters are negative and would count as control
    // characters without the cast.
    return static_cast<unsigned char>(c) < 0x20 && c != '\t' && c != '\n' && c != '\r';
}

/// Hands the text to `set` without the control characters that no XML document can hold.
template <class Set>
void setAllowed(std::string_view text, const Set& set) {
    // A text with nothing to drop is handed on without a copy.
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

/// Whether a text closed by a NUL is this one.
bool isSame(std::string_view text, const char* other) {
    if (text.empty()) return other[0] == 0;
    // The last test keeps longer names out: "ab" agrees with "abc" in two characters, but other[2]
    // is 'c' and not the end.
    return text[0] == other[0] && std::strncmp(text.data(), other, text.size()) == 0 &&
           other[text.size()] == 0;
}

pugi::xml_attribute findAttribute(const pugi::xml_node& node, std::string_view name) {
    pugi::xml_attribute attribute = node.first_attribute();
    // A null attribute has an empty name, so the loop ends behind the last one and the result is
    // then null.
    while (*attribute.name() && !isSame(name, attribute.name()))
        attribute = attribute.next_attribute();
    return attribute;
}

/// The attribute that declares a prefix (with its colon, or none).
std::string declarationOf(std::string_view prefix) {
    // The prefix "a:" gives "xmlns:a", an empty prefix gives "xmlns".
    std::string name = "xmlns";
    if (!prefix.empty()) name.append(1, ':').append(prefix.substr(0, prefix.size() - 1));
    return name;
}

/// The name space that a prefix stands for at a node.
std::string_view nameSpaceOf(pugi::xml_node node, std::string_view prefix) {
    const std::string declaration = declarationOf(prefix);
    // The nearest declaration on the way up wins. The result points into the tree, and is empty
    // where the prefix isn't declared.
    for (; node; node = node.parent())
        if (const auto attribute = findAttribute(node, declaration)) return attribute.value();
    return {};
}

// With its colon: "a:b" gives "a:". Without a colon, find() returns npos, which plus one is zero,
// and the prefix is empty.
std::string_view prefixOf(std::string_view name) { return name.substr(0, name.find(':') + 1); }

/// Gives the plain pointer without a call into the library.
class Node : public pugi::xml_node {
public:
    Node() = default;
    Node(const pugi::xml_node& node) : xml_node(node) {}
    pugi::xml_node_struct* get() const { return _root; }
};

/// Finds the first child element of each name. It takes in the children as far as a look-up has to
/// go: what is read in the order of writing costs one step a child, and nothing is passed twice.
class ChildIndex {
public:
    void start(pugi::xml_node_struct* parent) {
        m_parent = parent;
        m_next = pugi::xml_node(parent).first_child();
        m_used = 0;
        m_passed = 0;
        // What the slots hold from before is out of date.
        ++m_round;
        // Grown slots are cut back to the first size. When the round counter has wrapped to zero
        // the slots must be cleared, since an unused slot has round zero and would pass for a used
        // one.
        if (m_slots.size() != fewSlots || m_round == 0) {
            m_slots.assign(fewSlots, {});
            m_round = 1;
        }
    }

    /// Keeps its slots for the next start.
    void stop() {
        // Without a parent findIndex() no longer matches this index, and with nothing passed
        // startIndex() won't keep it as a large one. The old node pointers are not read again
        // before start().
        m_parent = nullptr;
        m_passed = 0;
    }

    pugi::xml_node_struct* parent() const { return m_parent; }
    /// One that would take long to make again.
    bool isLarge() const { return m_passed > fewSlots; }

    pugi::xml_node_struct* find(std::string_view name, std::uint32_t hash) {
        Slot& slot = slotOf(name, hash);
        if (isUsed(slot)) return slot.node;
        // When children are asked for in their order, the next one fits at once and its name need
        // not be hashed.
        if (pugi::xml_node_struct* const next = takeNext(slot, name, hash)) return next;
        // Children passed on the way are indexed too. With a, b, a, c a search for c stores the
        // first a and b, passes the second a, and returns c; a and b are then found without
        // walking. Once the end is reached, a missing name costs one look at the slots.
        while (m_next.get()) {
            const std::string_view other = m_next.name();
            const std::uint32_t otherHash = hashOf(other);
            pugi::xml_node_struct* const next =
                takeNext(slotOf(other, otherHash), other, otherHash);
            // Null means a text, a comment or the like, which has no place in the index.
            if (!next)
                passNext();
            else if (other == name)
                return next;
        }
        return nullptr;
    }

    /// After a child has been appended.
    void childAdded(const pugi::xml_node& child) {
        // Needed only when the walk had reached the end; otherwise the sibling links lead to the
        // new child. This holds for children appended behind the last one, not for inserted ones.
        if (!m_next.get()) m_next = child;
    }

private:
    struct Slot {
        std::uint32_t hash = 0;
        std::uint32_t round = 0;
        pugi::xml_node_struct* node = nullptr;
    };
    // Must be a power of two, because slotOf() uses the size less one as a mask; grow() keeps it
    // so by doubling.
    static constexpr std::size_t fewSlots = 128;

    /// Takes in the next child if it is an element of this name; null when it isn't.
    pugi::xml_node_struct* takeNext(Slot& slot, std::string_view name, std::uint32_t hash) {
        if (!isSame(name, m_next.name()) || m_next.type() != pugi::node_element) return nullptr;
        pugi::xml_node_struct* const child = m_next.get();
        passNext();
        // A later child of the same name leaves the slot alone, so that it keeps the first.
        if (!isUsed(slot)) {
            slot = {hash, m_round, child};
            // Grows beyond three quarters: of 128 slots the 97th name makes 256. Afterwards `slot`
            // refers to freed memory, so it must not be used below this line.
            if (++m_used * 4 > m_slots.size() * 3) grow();
        }
        return child;
    }

    void passNext() {
        m_next = m_next.next_sibling();
        ++m_passed;
    }

    void grow() {
        const std::vector<Slot> old = std::move(m_slots);
        // The names in the old slots differ from each other, so each finds a free slot here. The
        // stored hash spares hashing them again.
        m_slots.assign(old.size() * 2, {});
        for (const Slot& slot : old)
            if (isUsed(slot)) slotOf(pugi::xml_node(slot.node).name(), slot.hash) = slot;
    }

    bool isUsed(const Slot& slot) const { return slot.round == m_round; }

    /// The slot of that name, or the free one where it belongs.
    Slot& slotOf(std::string_view name, std::uint32_t hash) {
        const std::size_t mask = m_slots.size() - 1;
        // Goes on to the next slot when another name sits here. It ends because grow() leaves free
        // slots.
        for (std::size_t at = hash & mask;; at = (at + 1) & mask) {
            Slot& slot = m_slots[at];
            if (!isUsed(slot) ||
                (slot.hash == hash && isSame(name, pugi::xml_node(slot.node).name())))
                return slot;
        }
    }

    pugi::xml_node_struct* m_parent = nullptr;
    // The first child that is not yet taken in; null behind the last.
    Node m_next;
    std::vector<Slot> m_slots;
    // Counts different names, which decides about growing; m_passed counts children of every type.
    std::size_t m_used = 0;
    std::size_t m_passed = 0;
    // Slots with another round count as free, so that a new start need not clear them.
    std::uint32_t m_round = 0;
};

} // namespace

/// A document's tree and the indexes of the elements that were asked for their children last.
struct XmlTree : std::enable_shared_from_this<XmlTree> {
    /// Of a document that was read where it lay: its names and values stay here.
    QByteArray text;
    pugi::xml_document document;

    void clear() {
        // The order matters: the indexes point to nodes of the document, and after reading in
        // place the nodes point into the text.
        forgetIndexes();
        document.reset();
        text.clear();
    }

    /// Before a node goes: another one may take its place in memory.
    void forgetIndexes() {
        if (!m_current) return;
        m_current = nullptr;
        for (ChildIndex& index : m_recent)
            index.stop();
        m_large.clear();
    }

    pugi::xml_node_struct* findChild(pugi::xml_node_struct* parent, std::string_view name,
                                     std::uint32_t hash) {
        // Repeated questions to the same parent go straight to its index, without the search
        // through the others.
        if (!m_current || m_current->parent() != parent) {
            // Most elements that are asked between others have nothing to index.
            if (!pugi::xml_node(parent).first_child()) return nullptr;
            ChildIndex* const known = findIndex(parent);
            m_current = known ? known : &startIndex(parent);
        }
        return m_current->find(name, hash);
    }

    void childAdded(pugi::xml_node_struct* parent, const pugi::xml_node& child) {
        if (!m_current) return;
        // A parent without an index needs nothing: a later look-up starts at its first child and
        // meets the new one.
        if (ChildIndex* const known = findIndex(parent)) known->childAdded(child);
    }

private:
    ChildIndex* findIndex(pugi::xml_node_struct* parent) {
        for (ChildIndex& index : m_recent)
            if (index.parent() == parent) return &index;
        const auto large = m_large.find(parent);
        return large == m_large.end() ? nullptr : &large->second;
    }

    /// In the place of the oldest one, which is kept only if it would take long to make again.
    ChildIndex& startIndex(pugi::xml_node_struct* parent) {
        ChildIndex& index = m_recent[m_oldest];
        m_oldest = (m_oldest + 1) % m_recent.size();
        // The exchange leaves an index without slots, for which start() makes new ones. Moving it
        // may leave m_current on the wrong index, but findChild(), which calls this, sets that
        // anew.
        if (index.isLarge()) m_large[index.parent()] = std::exchange(index, ChildIndex());
        index.start(parent);
        return index;
    }

    // Used in turn, with m_oldest as the next to be replaced.
    std::array<ChildIndex, 8> m_recent;
    std::size_t m_oldest = 0;
    // m_current may point to an index in here, which is possible because the map leaves its
    // elements in place when it grows.
    std::unordered_map<pugi::xml_node_struct*, ChildIndex> m_large;
    /// Null only while there is no index at all.
    ChildIndex* m_current = nullptr;
};

// Hashes the name once, for a name that is looked up again and again.
XmlName::XmlName(const XmlText& name) : m_name(name.view()), m_hash(hashOf(m_name)) {}

XmlDocument XmlElement::document() const {
    // The element has only a plain pointer to the tree. The document made here is an owner again
    // and keeps the tree alive.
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
    // Joins texts and CDATA at any depth, in document order. Comments and instructions have a
    // value too, but are left out.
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

// Null tells a missing attribute from an empty one. The value points into the tree.
const char* XmlElement::valueOf(std::string_view name) const {
    pugi::xml_attribute attribute = pugi::xml_node(m_node).first_attribute();
    for (const char* at = attribute.name(); *at; at = attribute.name()) {
        if (isSame(name, at)) return attribute.value();
        attribute = attribute.next_attribute();
    }
    return nullptr;
}

void XmlElement::valuesOf(const std::string_view* names, const char** values,
                          std::size_t count) const {
    // Attributes that come in the order of `names` need one comparison each. With names a, b, c
    // and attributes a, c: a fits at 0, c doesn't fit b at 1, so the search finds it at 2.
    std::size_t expected = 0;
    pugi::xml_attribute attribute = pugi::xml_node(m_node).first_attribute();
    for (const char* at = attribute.name(); *at; at = attribute.name()) {
        std::size_t i = expected;
        if (i == count || !isSame(names[i], at))
            i = std::size_t(std::find_if(names, names + count,
                                         [at](std::string_view name) { return isSame(name, at); }) -
                            names);
        if (i < count) {
            // Keeps the first of two attributes with the same name. The caller must fill `values`
            // with nulls before, and those of missing attributes stay null.
            if (!values[i]) values[i] = attribute.value();
            expected = i + 1;
        }
        attribute = attribute.next_attribute();
    }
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
    if (!m_node) return {};
    return made(m_tree->findChild(m_node, name.view(), hashOf(name.view())));
}

XmlElement XmlElement::child(const XmlName& name) const {
    if (!m_node) return {};
    return made(m_tree->findChild(m_node, name.view(), name.hash()));
}

std::vector<XmlElement> XmlElement::children(const XmlText& name) const {
    std::vector<XmlElement> found;
    // Walks the direct children without the index, which knows only the first of a name.
    for (const XmlElement& node : *this)
        if (node.rawName() == name.view() && node.isElement()) found.push_back(node);
    return found;
}

XmlElement XmlElement::appendElement(const XmlText& name) const {
    pugi::xml_node parent(m_node);
    if (!parent || !isValidName(name.view())) return {};
    const std::string_view parentPrefix = prefixOf(parent.name());
    // The new element joins the name space of a prefixed parent. Below p:x, whose p stands for
    // "u", a new y gets xmlns="u", unless "u" is the default name space there already.
    if (!parentPrefix.empty()) return appendElement(name, nameSpaceOf(parent, parentPrefix));
    pugi::xml_node child = parent.append_child(pugi::node_element);
    // Nodes such as texts can't have children, and pugixml then returns a null node.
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
    // The copy closes the name with the NUL that set_name() needs and a view may lack.
    child.set_name(std::string(name.view()).c_str());
    m_tree->childAdded(m_node, child);
    const XmlElement made = this->made(child.internal_object());
    const std::string_view prefix = prefixOf(name.view());
    // Declared only where the prefix doesn't already mean this at the parent. An undeclared prefix
    // counts as an empty name space, so an empty one adds nothing there.
    if (nameSpaceOf(parent, prefix) != nameSpace.view())
        made.setAttribute(declarationOf(prefix), nameSpace);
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

XmlElement XmlElement::appendInstruction(const XmlText& name, const XmlText& text) const {
    if (name.view().empty()) {
        // From appendAsText.
        pugi::xml_node child = pugi::xml_node(m_node).append_child(pugi::node_pi);
        child.set_value(text.view().data(), text.view().size());
        return made(child.internal_object());
    }
    if (!isValidName(name.view())) return {};
    // The name "xml" makes a declaration, which holds attributes and no text; `text` is ignored
    // for it.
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
    // The index takes in elements only, so copies of other types need no notice.
    if (child.type() == pugi::node_element) m_tree->childAdded(m_node, child);
    return made(child.internal_object());
}

void XmlElement::setAttribute(const XmlText& name, const XmlText& value) const {
    if (!m_node || !isValidName(name.view())) return;
    pugi::xml_node node(m_node);
    pugi::xml_attribute attribute = findAttribute(node, name.view());
    // An existing attribute keeps its place and gets the new value; a missing one is added at the
    // end.
    if (!attribute) attribute = node.append_attribute(std::string(name.view()).c_str());
    setAllowed(value.view(),
               [&](const char* data, std::size_t size) { attribute.set_value(data, size); });
}

void XmlElement::removeAttribute(const XmlText& name) const {
    pugi::xml_node node(m_node);
    // When there is no such attribute, pugixml gets a null one and removes nothing.
    node.remove_attribute(findAttribute(node, name.view()));
}

void XmlElement::setText(const XmlText& text) const {
    if (!m_node) return;
    // Drops all indexes, not just that of this element: elements below it may have their own, and
    // they go as well.
    m_tree->forgetIndexes();
    pugi::xml_node(m_node).remove_children();
    appendText(text);
}

void XmlElement::remove() const {
    if (!m_node) return;
    const pugi::xml_node node(m_node);
    // Before the removal, which frees the node. This element and those below it must not be used
    // afterwards.
    m_tree->forgetIndexes();
    node.parent().remove_child(node);
}

QString XmlResult::message() const {
    if (!line) return reason;
    return QStringLiteral("%1 (line %2, column %3)").arg(reason).arg(line).arg(column);
}

XmlDocument::XmlDocument() : m_tree(std::make_shared<XmlTree>()) {}

std::size_t XmlDocument::maxFileSize() {
    // Five bytes of text can make two nodes of 64.
    constexpr std::size_t growth = 40;
    // That is 128 bytes of nodes for five of text, about 26 times as much, and 40 leaves room for
    // more. With 8 GiB of memory the limit is about 205 MiB.
    return physicalMemory() / growth;
}

namespace {

/// Whatever the file had: the texts are UTF-8 now, and are written so.
void declareUtf8(const pugi::xml_document& document) {
    const pugi::xml_node first = document.first_child();
    if (first.type() != pugi::node_declaration) return;
    pugi::xml_attribute encoding = first.attribute("encoding");
    // An encoding that is already UTF-8 in other letters, such as "utf-8", stays as written. A
    // declaration without an encoding gets none.
    if (encoding && qstricmp(encoding.value(), "UTF-8") != 0) encoding.set_value("UTF-8");
}

XmlResult parseInto(XmlTree& tree, const QByteArray& bytes, pugi::xml_encoding encoding) {
    tree.clear();
    // load_buffer() parses a copy of its own, so `bytes` is still whole when the line of a fault
    // is counted below.
    const pugi::xml_parse_result parsed = tree.document.load_buffer(
        bytes.constData(), std::size_t(bytes.size()), parseFlags, encoding);
    if (parsed) {
        declareUtf8(tree.document);
        return {};
    }
    tree.clear();
    XmlResult result{parsed.status, QString::fromLatin1(parsed.description())};
    if (parsed.status != pugi::status_out_of_memory) {
        // The parser counts in its converted text, which can be longer than the bytes, as for
        // Latin-1; hence the clamp.
        const qsizetype at = std::clamp<qsizetype>(parsed.offset, 0, bytes.size());
        const QByteArrayView before = QByteArrayView(bytes).first(at);
        result.line = int(before.count('\n')) + 1;
        result.column = int(at - before.lastIndexOf('\n'));
    }
    return result;
}

/// Reads the text where it lies. After a failure it has to be parsed anew, since the place of the
/// fault can't be told from what is left of it.
bool takeText(XmlTree& tree, QByteArray&& bytes, pugi::xml_encoding encoding) {
    tree.clear();
    // The tree has to own the bytes before they are parsed, for names and values will point into
    // them. data() detaches an array that is shared, so the parser writes into no one else's copy.
    tree.text = std::move(bytes);
    if (!tree.document.load_buffer_inplace(tree.text.data(), std::size_t(tree.text.size()),
                                           parseFlags, encoding))
        return false;
    declareUtf8(tree.document);
    return true;
}

/// Of the code page that the declaration names; invalid for Unicode and Latin-1, which the parser
/// knows.
QStringDecoder findDecoder(const QByteArray& bytes) {
    if (!bytes.startsWith("<?xml")) return {};
    static const QRegularExpression named(R"(\sencoding\s*=\s*["']([\w.:-]+)["'])");
    // Without a closing bracket indexOf() gives -1, the declaration is empty and no name is found.
    const QByteArrayView declaration = QByteArrayView(bytes).first(bytes.indexOf('>') + 1);
    const QByteArray name = named.match(QString::fromLatin1(declaration)).captured(1).toLatin1();
    if (name.isEmpty() || QStringConverter::encodingForName(name)) return {};
    // Still invalid when Qt doesn't know the name; the callers then leave the bytes to the parser.
    return QStringDecoder(name);
}

struct Append : pugi::xml_writer {
    QByteArray bytes;
    void write(const void* data, std::size_t size) override {
        // Grown by itself, the array would be copied to fresh memory each time.
        const qsizetype needed = bytes.size() + qsizetype(size);
        if (needed > bytes.capacity()) bytes.reserve(2 * needed);
        bytes.append(static_cast<const char*>(data), qsizetype(size));
    }
};

struct WriteTo : pugi::xml_writer {
    explicit WriteTo(QIODevice& file) : file(file) {}
    void write(const void* data, std::size_t size) override {
        // After the first failure nothing more is written, and the flag stays false.
        isWritten =
            isWritten && file.write(static_cast<const char*>(data), qint64(size)) == qint64(size);
    }
    QIODevice& file;
    bool isWritten = true;
};

} // namespace

XmlResult XmlDocument::load(const QString& path) {
    // First of all, so that a load that fails leaves an empty document and not the former one.
    m_tree->clear();
    if (const QFileInfo info(path);
        info.exists() && (!info.isFile() || std::size_t(info.size()) > maxFileSize()))
        return {pugi::status_io_error, qt_error_string(info.isFile() ? EFBIG : EINVAL)};
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return {pugi::status_file_not_found, file.errorString()};
    QByteArray bytes = file.readAll();
    if (file.error() != QFileDevice::NoError) return {pugi::status_io_error, file.errorString()};
    if (findDecoder(bytes).isValid()) return parse(bytes);
    if (takeText(*m_tree, std::move(bytes), pugi::encoding_auto)) return {};
    // The parser has changed the bytes in place, so the file is read again for the parse that
    // finds the fault.
    file.seek(0);
    return parse(file.readAll());
}

XmlResult XmlDocument::parse(const QByteArray& bytes) {
    // The decoded text goes to the other parse(), which tells the parser that it is UTF-8; the
    // code page in the declaration no longer counts and is then rewritten.
    if (QStringDecoder decoder = findDecoder(bytes); decoder.isValid())
        return parse(QString(decoder(bytes)));
    return parseInto(*m_tree, bytes, pugi::encoding_auto);
}

XmlResult XmlDocument::parse(const QString& text) {
    if (takeText(*m_tree, text.toUtf8(), pugi::encoding_utf8)) return {};
    // Converted a second time, because the first copy was changed by the parser. This run serves
    // to report line and column.
    return parseInto(*m_tree, text.toUtf8(), pugi::encoding_utf8);
}

XmlResult XmlDocument::save(const QString& path) const {
    XmlResult result;
    // Writes straight into the new file, without the whole text in memory. When this answers
    // false, saveFile() leaves the old file in place.
    const auto write = [this](QIODevice& file) {
        WriteTo writer(file);
        writeXml(m_tree->document, writer);
        return writer.isWritten;
    };
    if (!saveFile(path, write, &result.reason)) result.code = pugi::status_io_error;
    return result;
}

QByteArray XmlDocument::toUtf8() const {
    Append written;
    writeXml(m_tree->document, written);
    return written.bytes;
}

QString XmlDocument::toText() const { return QString::fromUtf8(toUtf8()); }

// Elements don't keep the tree alive: the document, or one from XmlElement::document(), must
// outlive them.
XmlElement XmlDocument::root() const { return {m_tree->document.internal_object(), m_tree.get()}; }

XmlElement XmlDocument::documentElement() const {
    return root().made(m_tree->document.document_element().internal_object());
}

} // namespace platform
