#pragma once

#include "engine/vectorize/read/LitSvgStyles.h"
#include "engine/vectorize/read/LitVectorImageLoader.h"

#include <QXmlStreamReader>

/// Reads groups, paths, the basic shapes and texts of an SVG file, with gradients as flat colours.
/// Other elements are skipped with their content. Coordinates stay as they are written: sizes,
/// view boxes and units aren't read. Only malformed XML fails.
class CLitVectorImageLoaderSVG : public CLitVectorImageLoader {
public:
    /// Groups that lie deeper are skipped.
    static constexpr int MAX_DEPTH = 200;

    /// Without a server, texts have no glyphs.
    explicit CLitVectorImageLoaderSVG(CLitVectorFontServer* fonts) : m_pFonts(fonts) {}

    LitRef<CLitVectorGroup> Load(const QString& path) override;

private:
    /// Of the instruction "xml-stylesheet".
    void ReadStyleSheetInstruction(const QString& svgPath);

    /// Each begins at the start of an element and ends at its end
    /// @{
    void ReadElement(CLitVectorGroup& group, int depth);
    void ReadGroup(CLitVectorGroup& parent, int depth);
    void ReadStyleElement();
    void ReadGradient();
    void ReadShape(const QString& name, CLitVectorGroup& group);
    void ReadText(CLitVectorGroup& group);
    /// All text inside.
    QString ReadCharacters();
    /// @}

    /// The group, or a new one in it for the transform of the current element.
    CLitVectorGroup& PlaceByTransform(CLitVectorGroup& group) const;
    /// Of the current element, in lower case and without prefix.
    QString GetName() const { return m_xml.name().toString().toLower(); }

    CLitVectorFontServer* const m_pFonts;
    QXmlStreamReader m_xml;
    CLitSvgStyles m_styles;
};
