#pragma once

#include "platform/Xml.h"

#include <array>
#include <random>
#include <string>
#include <vector>

/// Makes well-formed documents that no program would write from one that a program wrote: values
/// are extreme, wrong or missing, references lead elsewhere or in circles, elements are doubled,
/// moved, renamed or gone.
class DocumentSpoiler {
public:
    /// The same seed does the same to the same document.
    explicit DocumentSpoiler(unsigned seed) : m_random(seed) {}

    QByteArray Spoil(const QByteArray& xml) {
        const platform::XmlDocument document = [&] {
            platform::XmlDocument parsed;
            parsed.parse(xml);
            return parsed;
        }();
        // Mostly a few changes: the rest of the document still has to make use of them.
        for (int changes = 1 + Draw(1 << Draw(7)); changes > 0; --changes)
            Change(document.documentElement());
        return document.toUtf8();
    }

private:
    using Element = platform::XmlElement;

    int Draw(int below) { return int(m_random() % unsigned(below)); }
    template <class List>
    const auto& Choose(const List& list) {
        return list[std::size_t(Draw(int(std::size(list))))];
    }

    static void ListElements(const Element& parent, std::vector<Element>& list) {
        for (const Element& child : parent)
            if (child.isElement()) {
                list.push_back(child);
                ListElements(child, list);
            }
    }
    /// Few elements hold most of the others: half of the time each branch has the same chance.
    Element ChooseElement(const Element& root) {
        if (Draw(2)) return Choose(m_elements);
        for (Element place = root;;) {
            std::vector<Element> children;
            for (const Element& child : place)
                if (child.isElement()) children.push_back(child);
            if (children.empty() || (place != root && !Draw(4))) return place;
            place = Choose(children);
        }
    }

    QString DrawIdentifier() {
        for (int i = 0; i < 1000; ++i)
            if (const QString found = Choose(m_elements).attribute("Ident"); !found.isEmpty())
                return found;
        return {};
    }
    QString DrawValue(const QString& before) {
        static constexpr std::array VALUES{
            "",        "0",          "1",           "-1",         "2",       "7",     "255",
            "65536",   "2147483647", "-2147483648", "4294967295", "1e-30",   "1e9",   "1e30",
            "-3.4e38", "nan",        "inf",         "-inf",       "1.5;abc", "../..", "%s%n#"};
        bool isNumber = false;
        const double number = before.toDouble(&isNumber);
        switch (Draw(isNumber ? 8 : 4)) {
        case 0:
            return DrawIdentifier();
        case 1:
            return isNumber ? QString::number(-number) : before + u'#' + DrawIdentifier() + u'#';
        case 2:
            return isNumber ? QString::number(number * 1000) : before.repeated(Draw(200));
        default:
            return QString(Choose(VALUES));
        }
    }

    /// A copy below `parent`, under another name.
    static void CopyAs(const QString& name, const Element& element, const Element& parent) {
        const Element copy = parent.appendElement(name);
        for (const QString& attribute : element.attributeNames())
            copy.setAttribute(attribute, element.attribute(attribute));
        for (const Element& child : element)
            copy.appendCopy(child);
    }

    void Change(const Element& root) {
        m_elements.clear();
        ListElements(root, m_elements);
        constexpr std::size_t LARGE = 20'000;
        if (m_elements.empty() || m_elements.size() > LARGE) return;
        const Element element = ChooseElement(root);
        const std::vector<QString> attributes = element.attributeNames();
        switch (Draw(12)) {
        case 0:
            element.remove();
            break;
        case 1:
            element.parent().appendCopy(element);
            break;
        case 2: // also into itself
            ChooseElement(root).appendCopy(element);
            break;
        case 3:
            ChooseElement(root).appendCopy(element);
            element.remove();
            break;
        case 4:
            CopyAs(Choose(m_elements).name(), element, element.parent());
            element.remove();
            break;
        case 5:
            if (!attributes.empty()) element.removeAttribute(Choose(attributes));
            break;
        default:
            if (!attributes.empty()) {
                const QString& name = Choose(attributes);
                element.setAttribute(name, DrawValue(element.attribute(name)));
            } else if (const QString text = element.text(); !text.isEmpty()) {
                element.setText(DrawValue(text));
            }
        }
    }

    std::mt19937 m_random;
    /// All below the document element.
    std::vector<Element> m_elements;
};
