#pragma once

#include "engine/vectorize/LitVectorStyle.h"

#include <QBrush>
#include <QXmlStreamAttributes>

#include <array>
#include <map>
#include <vector>

/// What an element refers to, by ids. Empty without one.
struct LitSvgLinks {
    /// Elements inside take these over
    /// @{
    /// At the first, the inner and the last nodes of lines.
    std::array<QString, 3> m_markers = {};
    /// A gradient or a pattern.
    QString m_fill = {};
    /// No id: the "fill-rule" of shapes in clip paths.
    QString m_clipRule = {};
    /// @}
    QString m_clipPath = {};
    QString m_mask = {};
    /// What a drawing inside another one has beside its page is seen.
    bool m_bOverflows = false;
};

/// Turns the styling of SVG elements into styles, with the rules and gradients of the file. They
/// may stand behind what they style: so they are added before any style is read.
class CLitSvgStyles {
public:
    /// Sets what the element states. Its "style" comes before the rules that apply to it, these
    /// come before its presentation attributes. The name is in lower case. False if the element is
    /// hidden, with all that is in it.
    bool ReadStyle(const QString& name, const QXmlStreamAttributes& attributes,
                   CLitVectorStyle& style, LitSvgLinks* links = nullptr) const;
    /// The styles read from now on, until it is closed, are of elements inside this one.
    void Open(const QString& name, const QXmlStreamAttributes& attributes) {
        m_open.emplace_back(name, attributes);
    }
    void Close() { m_open.pop_back(); }
    /// Keeps the rules for classes, ids and elements, also inside others.
    void ParseStyleSheet(const QString& text);
    /// The stops of a gradient, in ascending order. The rules for them are known before.
    QGradientStops ReadStops(const std::vector<QXmlStreamAttributes>& stops) const;
    /// A gradient is the colour of its middle stop, with the mean opacity of all; without stops,
    /// that of the one it refers to. Of several with the same id, the first one counts.
    void AddGradient(const QXmlStreamAttributes& gradient, const QGradientStops& stops);
    /// What a pattern fills has no colour of its own.
    void AddPattern(const QString& id) { AddPaint(id, {CLitColor(0, 0, 0, 0), {}}); }
    /// A keyword, "rgb(...)", "rgba(...)", "hsl(...)", "hsla(...)", "url(#gradient)", "#rgb",
    /// "#rgba", "#rrggbb" or "#rrggbbaa"; of "light-dark(...)" the first.
    std::optional<CLitColor> ParseColor(const QString& text) const;

private:
    using Declarations = std::map<QString, QString>;

    struct Gradient {
        std::optional<CLitColor> m_color;
        /// The gradient to take the colour from instead.
        QString m_reference;
    };

    /// What rules ask for. What is empty in a rule fits all.
    struct Element {
        Element() = default;
        Element(const QString& name, const QXmlStreamAttributes& attributes);
        bool Has(const Element& asked) const;

        QString m_name, m_id;
        QStringList m_classes;
    };
    /// An element around another one.
    struct Surrounding {
        Element m_element;
        /// Directly around it.
        bool m_bParent = false;
    };
    struct Rule {
        Element m_element;
        /// The innermost first.
        std::vector<Surrounding> m_around;
        QString m_declarations;
        /// How many ids, classes and names it asks for.
        std::array<int, 3> m_specificity{};
        std::size_t m_nOrder = 0;
    };

    void AddRule(QString selector, const QString& declarations);
    /// Whether the open elements are those that a rule asks for.
    bool IsInside(const std::vector<Surrounding>& around) const;
    /// In lower case, but for references, and without quotes. Of several that state the same, the
    /// last one counts, but the important ones come first. Paints that can't be read leave the
    /// place to those that are stated elsewhere.
    Declarations ParseDeclarations(const QString& text) const;
    /// A function or a form of colour that ParseColor doesn't know.
    bool IsUnknownPaint(const QString& name, const QString& value) const;
    /// All that the element states, in its order of precedence.
    Declarations CollectDeclarations(const QString& name,
                                     const QXmlStreamAttributes& attributes) const;
    QString GetRuleDeclarations(const QString& name, const QXmlStreamAttributes& attributes) const;
    void SetProperty(QStringView name, const QString& value, CLitVectorStyle& style) const;
    static void SetLink(QStringView name, const QString& value, LitSvgLinks& links);
    void SetPaint(const QString& text, std::optional<LitPaintMode>& mode,
                  std::optional<CLitColor>& color) const;
    void AddPaint(const QString& id, const Gradient& paint);
    std::optional<CLitColor> FindGradient(const QString& id) const;

    /// By "#id", ".class" or the name of the element; those for all elements by an empty text.
    std::map<QString, std::vector<Rule>> m_rules;
    std::size_t m_nRules = 0;
    /// The outermost first.
    std::vector<Element> m_open;
    /// By their ids in lower case.
    std::map<QString, Gradient> m_gradients;
};
