/*
 * Serialises a pugixml tree to a writer without indentation, gathering small pieces in a fixed
 * buffer so that the target sees few, large writes. The walk in writeXml goes through the nodes in
 * document order; Output writes each start and end tag, escapes text and attribute values by one
 * lookup table, and leaves the remaining node kinds to pugixml. appendAsText stores a whole
 * document as ready markup in a nameless instruction, which Output later copies out unescaped.
 */
#include "platform/XmlOutput.h"

#include "platform/Xml.h"

#include <pugixml.hpp>

#include <array>
#include <cstdint>
#include <cstring>

namespace platform {
namespace {

enum Place : std::uint8_t { InText = 1, InAttribute = 2 };

/// Where a character can't stand as it is; the NUL ends every text.
constexpr auto escapedIn = [] {
    std::array<std::uint8_t, 256> places{};
    for (std::size_t control = 0; control < ' '; ++control)
        places[control] = InText | InAttribute;
    // Overrides the loop above, so these stay literal in text. In an attribute a parser would turn
    // a raw tab or line feed into a space.
    places['\t'] = places['\n'] = places['\r'] = places['"'] = InAttribute;
    places['&'] = places['<'] = InText | InAttribute;
    // Text must not contain "]]>".
    places['>'] = InText;
    return places;
}();

class Output {
public:
    explicit Output(pugi::xml_writer& target) : m_target(target) {}
    // The last bytes reach the target only here, so the target must outlive this object.
    ~Output() { flush(); }
    Output(const Output&) = delete;
    Output& operator=(const Output&) = delete;

    /// Answers whether the node's children and its end are still to be written.
    bool begin(const pugi::xml_node& node) {
        const pugi::xml_node_type type = node.type();
        if (type == pugi::node_pcdata) {
            putEscaped(node.value(), InText);
        } else if (type == pugi::node_pi && !*node.name()) {
            // The text of appendAsText: files can't hold such an instruction.
            put(node.value());
        } else if (type == pugi::node_element) {
            put('<');
            put(node.name());
            for (auto at = node.first_attribute(); at; at = at.next_attribute()) {
                put(' ');
                put(at.name());
                put("=\"");
                putEscaped(at.value(), InAttribute);
                put('"');
            }
            if (node.first_child()) {
                put('>');
                return true;
            }
            put("/>");
        } else {
            // print writes straight to the target, so what is buffered has to go first to keep the
            // order.
            flush();
            node.print(m_target, "", pugi::format_raw, pugi::encoding_utf8);
        }
        return false;
    }

    void end(const pugi::xml_node& element) {
        put("</");
        put(element.name());
        put('>');
    }

private:
    void put(char c) {
        if (m_size == m_buffer.size()) flush();
        m_buffer[m_size++] = c;
    }

    void put(const char* text) { put(text, std::strlen(text)); }

    void put(const char* text, std::size_t size) {
        if (size > m_buffer.size() - m_size) flush();
        // Too big for the buffer even when empty; the flush above has already sent what precedes
        // it.
        if (size > m_buffer.size()) return m_target.write(text, size);
        std::memcpy(m_buffer.data() + m_size, text, size);
        m_size += size;
    }

    void putEscaped(const char* text, Place place) {
        for (;; ++text) {
            const char* const plain = text;
            // Stops at the closing NUL at the latest, as its entry has both bits. The cast keeps
            // bytes above 127 from becoming negative indexes.
            while (!(escapedIn[std::uint8_t(*text)] & place))
                ++text;
            put(plain, std::size_t(text - plain));
            switch (*text) {
            case 0:
                return;
            case '&':
                put("&amp;");
                break;
            case '<':
                put("&lt;");
                break;
            case '>':
                put("&gt;");
                break;
            case '"':
                put("&quot;");
                break;
            default:
                put("&#");
                // Only control characters below 32 get here, so two digits suffice: a line feed,
                // 10, gives "&#10;", a tab "&#09;".
                put(char('0' + *text / 10));
                put(char('0' + *text % 10));
                put(';');
            }
        }
    }

    void flush() {
        if (m_size) m_target.write(m_buffer.data(), m_size);
        m_size = 0;
    }

    pugi::xml_writer& m_target;
    std::array<char, 16 << 10> m_buffer;
    std::size_t m_size = 0;
};

} // namespace

void appendAsText(const XmlElement& parent, const XmlDocument& other) {
    parent.appendInstruction("", other.toUtf8());
    // Empties the other document, after its text was taken. The first child is fetched anew
    // because a removed node's handle is no longer valid.
    for (XmlElement node = other.root().firstChild(); node; node = other.root().firstChild())
        node.remove();
}

void writeXml(const pugi::xml_document& document, pugi::xml_writer& target) {
    Output output(target);
    // Without recursion: files can be of any depth.
    pugi::xml_node node = document.first_child();
    while (node) {
        if (output.begin(node)) {
            node = node.first_child();
            continue;
        }
        // Climbs from a last child, closing each parent on the way. For <a><b/></a>, b has no
        // sibling, so "</a>" is written, then the document is reached, which has no sibling either
        // and ends the walk.
        while (node != document && !node.next_sibling()) {
            node = node.parent();
            if (node != document) output.end(node);
        }
        node = node.next_sibling();
    }
}

} // namespace platform
