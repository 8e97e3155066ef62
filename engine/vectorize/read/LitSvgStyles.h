#pragma once

#include "engine/vectorize/LitVectorStyle.h"

#include <QXmlStreamAttributes>

#include <map>

/// Turns the styling of SVG elements into styles, with the class rules and gradients that the file
/// has defined so far.
class CLitSvgStyles {
public:
    /// Sets what the element states. Its "style" comes before the rules of its classes, these come
    /// before its presentation attributes. False if the element is hidden, with all that is in it.
    bool ReadStyle(const QXmlStreamAttributes& attributes, CLitVectorStyle& style) const;
    /// Keeps the rules for classes.
    void ParseStyleSheet(const QString& text);
    /// A gradient is the colour of its middle stop; without stops, that of the one it refers to.
    void AddGradient(const QXmlStreamAttributes& gradient,
                     const std::vector<QXmlStreamAttributes>& stops);
    /// A keyword, "rgb(...)", "url(#gradient)", "#rgb" or "#rrggbb".
    std::optional<CLitColor> ParseColor(const QString& text) const;

private:
    using Declarations = std::map<QString, QString>;

    /// In lower case and without single quotes.
    static Declarations ParseDeclarations(const QString& text);
    QString GetClassDeclarations(QStringView classes) const;
    void SetProperty(QStringView name, const QString& value, CLitVectorStyle& style) const;
    void SetPaint(const QString& text, std::optional<LitPaintMode>& mode,
                  std::optional<CLitColor>& color) const;
    std::optional<CLitColor> FindGradient(const QString& id) const;

    std::map<QString, QStringList> m_classRules;
    /// By their ids in lower case.
    std::map<QString, CLitColor> m_gradients;
};
