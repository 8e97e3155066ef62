#pragma once

#include <QByteArray>
#include <QString>

#include <array>
#include <cstdint>
#include <iterator>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace pugi {
struct xml_node_struct;
}

namespace platform {

struct XmlTree;
class XmlDocument;

/// A text handed to the XML functions: a literal or other UTF-8 text as it stands, or a QString.
class XmlText {
public:
    XmlText(const char* text) : m_text(text) {}
    XmlText(std::string_view text) : m_text(text.data() ? text : std::string_view("")) {}
    XmlText(const std::string& text) : m_text(text) {}
    XmlText(const QByteArray& text) : m_text(text.constData(), std::size_t(text.size())) {}
    XmlText(const QString& text)
        : m_buffer(text.toUtf8()), m_text(m_buffer.constData(), std::size_t(m_buffer.size())) {}
    XmlText(const XmlText&) = delete;
    XmlText& operator=(const XmlText&) = delete;

    std::string_view view() const { return m_text; }

private:
    QByteArray m_buffer;
    std::string_view m_text;
};

/// An element name that is looked up often: prepared once, found fast.
class XmlName {
public:
    explicit XmlName(const XmlText& name);
    std::string_view view() const { return m_name; }
    std::uint32_t hash() const { return m_hash; }

private:
    std::string m_name;
    std::uint32_t m_hash;
};

enum class XmlType {
    None,
    Document,
    Element,
    Text,
    CData,
    Comment,
    Instruction,
    Declaration,
    Doctype
};

/// A node of an XML document, nearly always an element. It is a plain handle: cheap to copy, valid
/// as long as an XmlDocument of its tree lives and the node isn't removed. An empty one answers
/// every question with nothing and ignores changes.
class XmlElement {
public:
    XmlElement() = default;

    explicit operator bool() const { return m_node; }
    bool operator==(const XmlElement& other) const { return m_node == other.m_node; }

    /// Keep it to keep the tree alive.
    XmlDocument document() const;

    XmlType type() const;
    bool isElement() const { return type() == XmlType::Element; }
    /// With its prefix.
    QString name() const;
    std::string_view rawName() const;
    /// Without its prefix.
    QString baseName() const;
    /// The text of the node and of everything below it; for an instruction what follows its name.
    QString text() const;

    bool hasAttribute(const XmlText& name) const { return rawAttribute(name); }
    /// Empty when there is no such attribute.
    QString attribute(const XmlText& name) const;
    /// In UTF-8 with a closing NUL; null when there is no such attribute. Gone when it changes.
    const char* rawAttribute(const XmlText& name) const { return valueOf(name.view()); }
    template <std::size_t N>
    const char* rawAttribute(const char (&name)[N]) const {
        return valueOf({name, N - 1});
    }
    /// Several at once, fastest in the order in which they were written.
    template <std::size_t N>
    std::array<const char*, N> rawAttributes(const std::array<std::string_view, N>& names) const {
        std::array<const char*, N> values{};
        valuesOf(names.data(), values.data(), N);
        return values;
    }
    std::vector<QString> attributeNames() const;

    XmlElement parent() const;
    XmlElement firstChild() const;
    XmlElement nextSibling() const;
    /// The first child element of that name, from an index that look-ups make as they go.
    XmlElement child(const XmlText& name) const;
    XmlElement child(const XmlName& name) const;
    /// All child elements of that name.
    std::vector<XmlElement> children(const XmlText& name) const;

    /// Appends after the last child. An invalid name gives an empty element and changes nothing.
    XmlElement appendElement(const XmlText& name) const;
    /// The same in the given name space, which is declared where it differs from the parent's.
    XmlElement appendElement(const XmlText& name, const XmlText& nameSpace) const;
    XmlElement appendText(const XmlText& text) const;
    XmlElement appendCData(const XmlText& text) const;
    /// "xml" makes the declaration, whose attributes can be set.
    XmlElement appendInstruction(const XmlText& name, const XmlText& text = "") const;
    /// Copies a node with everything below it, also from another document.
    XmlElement appendCopy(const XmlElement& other) const;

    /// Adds the attribute or replaces its value.
    void setAttribute(const XmlText& name, const XmlText& value) const;
    void removeAttribute(const XmlText& name) const;
    /// Replaces everything below the element by the text.
    void setText(const XmlText& text) const;
    /// Takes the node out of its document and destroys it with everything below it.
    void remove() const;

    /// for (const XmlElement& child : element) visits the child nodes of every kind.
    class Iterator;
    Iterator begin() const;
    Iterator end() const;

private:
    friend class XmlDocument;
    XmlElement(pugi::xml_node_struct* node, XmlTree* tree) : m_node(node), m_tree(tree) {}
    XmlElement made(pugi::xml_node_struct* node) const {
        return node ? XmlElement(node, m_tree) : XmlElement();
    }
    const char* valueOf(std::string_view name) const;
    void valuesOf(const std::string_view* names, const char** values, std::size_t count) const;

    pugi::xml_node_struct* m_node = nullptr;
    XmlTree* m_tree = nullptr;
};

class XmlElement::Iterator {
public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = XmlElement;
    using difference_type = std::ptrdiff_t;
    using pointer = const XmlElement*;
    using reference = const XmlElement&;

    Iterator() = default;
    explicit Iterator(const XmlElement& node) : m_node(node) {}
    reference operator*() const { return m_node; }
    pointer operator->() const { return &m_node; }
    Iterator& operator++() {
        m_node = m_node.nextSibling();
        return *this;
    }
    Iterator operator++(int) {
        Iterator old = *this;
        ++*this;
        return old;
    }
    bool operator==(const Iterator& other) const { return m_node == other.m_node; }

private:
    XmlElement m_node;
};

inline XmlElement::Iterator XmlElement::begin() const { return Iterator(firstChild()); }
inline XmlElement::Iterator XmlElement::end() const { return Iterator(); }

/// How loading or saving a document went: true when it did. Line and column count from 1 and are 0
/// when the text isn't at fault.
struct XmlResult {
    int code = 0;
    QString reason;
    int line = 0;
    int column = 0;

    explicit operator bool() const { return code == 0; }
    /// The reason with its place.
    QString message() const;
};

/// An XML document. Copies share one tree, which lives as long as one of them.
class XmlDocument {
public:
    /// An empty document.
    XmlDocument();

    /// These replace what the document held, also when they fail; elements taken before are gone.
    XmlResult load(const QString& path);
    XmlResult parse(const QByteArray& bytes);
    XmlResult parse(const QString& text);

    /// A larger file isn't loaded, nor a device or a pipe: its tree might not fit into the memory.
    static std::size_t maxFileSize();

    /// Writes the file without indentation, as UTF-8, beside the old one and then replaces it.
    XmlResult save(const QString& path) const;
    QByteArray toUtf8() const;
    QString toText() const;

    /// The node that holds the document element and what stands beside it.
    XmlElement root() const;
    /// Empty when there is none.
    XmlElement documentElement() const;

private:
    friend class XmlElement;
    explicit XmlDocument(std::shared_ptr<XmlTree> tree) : m_tree(std::move(tree)) {}

    std::shared_ptr<XmlTree> m_tree;
};

} // namespace platform
