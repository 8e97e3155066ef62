#pragma once

#include "engine/vectorize/LitVectorStyle.h"

#include <QXmlStreamAttributes>

#include <map>

/// Turns the styling of SVG elements into styles, with the rules and gradients of the file. They
/// may stand behind what they style: so they are added before any style is read.
class CLitSvgStyles {
public:
    /// Sets what the element states. Its "style" comes before the rules of its id, its classes and
    /// its name, which is in lower case; these come before its presentation attributes. False if
    /// the element is hidden, with all that is in it.
    bool ReadStyle(const QString& name, const QXmlStreamAttributes& attributes,
                   CLitVectorStyle& style) const;
    /// Keeps the rules for classes, ids and elements.
    void ParseStyleSheet(const QString& text);
    /// A gradient is the colour of its middle stop; without stops, that of the one it refers to. Of
    /// several with the same id, the first one counts. The rules for its stops are known before.
    void AddGradient(const QXmlStreamAttributes& gradient,
                     const std::vector<QXmlStreamAttributes>& stops);
    /// What a pattern fills stays open.
    void AddPattern(const QString& id) { AddPaint(id, {CLitColor(0, 0, 0, 0), {}}); }
    /// A keyword, "rgb(...)", "rgba(...)", "url(#gradient)", "#rgb" or "#rrggbb"; of
    /// "light-dark(...)" the first.
    std::optional<CLitColor> ParseColor(const QString& text) const;

private:
    using Declarations = std::map<QString, QString>;

    struct Gradient {
        std::optional<CLitColor> m_color;
        /// The gradient to take the colour from instead.
        QString m_reference;
    };

    /// In lower case and without quotes. Paints that can't be read leave the place to those that
    /// are stated elsewhere.
    Declarations ParseDeclarations(const QString& text) const;
    /// A function or a form of colour that ParseColor doesn't know.
    bool IsUnknownPaint(const QString& name, const QString& value) const;
    /// All that the element states, in its order of precedence.
    Declarations CollectDeclarations(const QString& name,
                                     const QXmlStreamAttributes& attributes) const;
    QString GetRuleDeclarations(const QString& name, const QXmlStreamAttributes& attributes) const;
    void SetProperty(QStringView name, const QString& value, CLitVectorStyle& style) const;
    void SetPaint(const QString& text, std::optional<LitPaintMode>& mode,
                  std::optional<CLitColor>& color, std::optional<float>& opacity) const;
    void AddPaint(const QString& id, const Gradient& paint);
    std::optional<CLitColor> FindGradient(const QString& id) const;

    /// By ".class", "#id" or the name of the element.
    std::map<QString, QStringList> m_rules;
    /// By their ids in lower case.
    std::map<QString, Gradient> m_gradients;
};
