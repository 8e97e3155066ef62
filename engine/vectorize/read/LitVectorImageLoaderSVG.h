#pragma once

#include "engine/vectorize/read/LitSvgGradient.h"
#include "engine/vectorize/read/LitSvgStyles.h"
#include "engine/vectorize/read/LitVectorImageLoader.h"

#include <QSizeF>
#include <QXmlStreamReader>

#include <map>
#include <vector>

class CLitVectorFontServer;

/// Reads groups, paths, the basic shapes, texts and pictures of an SVG file, with gradients as flat
/// colours, patterns, the markers of lines, drawings inside others, and what the file uses again.
/// Other elements are skipped with their content. What lies beside the page of its drawing, or
/// outside of a clip path or a mask, is cut off; texts and markers stay whole. Only malformed XML
/// fails.
class CLitVectorImageLoaderSVG : public CLitVectorImageLoader {
public:
    /// Groups, and pieces of a text, that lie deeper are skipped.
    static constexpr int MAX_DEPTH = 200;
    /// Uses that would exceed these are left out.
    static constexpr int MAX_USE_DEPTH = 5;
    static constexpr std::size_t MAX_ELEMENTS = 1'000'000;

    /// Without a server, texts have no glyphs.
    explicit CLitVectorImageLoaderSVG(CLitVectorFontServer* fonts) : m_pFonts(fonts) {}

    LitRef<CLitVectorGroup> Load(const QString& path) override;
    /// The same without a message: `failure` gets what it would say.
    LitRef<CLitVectorGroup> Read(const QString& path, QString& failure);

private:
    /// What "use" can refer to. Elements are numbered as they stand in the file.
    struct Symbol {
        LitRef<CLitVectorElement> m_element;
        std::size_t m_nFirst = 0, m_nEnd = 0;
        /// Of a "symbol" with a "viewBox", which fills the place of each use.
        QXmlStreamAttributes m_drawing = {};
        /// A mask that fades by its brightness.
        bool m_bFades = false;
        /// With what it uses itself; 0 as long as nobody has counted.
        std::size_t m_nElements = 0;
    };
    struct Use {
        /// Empty at first.
        LitRef<CLitVectorGroup> m_group;
        QString m_id;
        std::size_t m_nNumber = 0;
        /// What such a "symbol" fills.
        QSizeF m_place = {};
        /// What it has been filled with.
        std::size_t m_nElements = 0;
    };

    /// Gradients, patterns, rules and the attributes of markers, wherever they stand.
    void ReadDefinitions();
    /// Once all elements are known.
    /// @{
    void FillUses();
    void Clip(CLitVectorGroup& root, const CLitBBox& page);
    /// @}
    void FillUse(Use& use, Symbol& symbol);

    /// Each begins at the start of an element and ends at its end
    /// @{
    /// False if the element is hidden: then only others may use what is in it.
    bool ReadElement(CLitVectorGroup& group, int depth);
    /// Keeps the child for later uses, if it has an id.
    void ReadChild(CLitVectorGroup& parent, int depth);
    /// By the element's name. Returns what isn't drawn where it stands.
    LitRef<CLitVectorElement> ReadKnown(CLitVectorGroup& parent, int depth);
    void ReadGroup(CLitVectorGroup& parent, int depth);
    void ReadUse(CLitVectorGroup& parent);
    void ReadStyleElement();
    /// Of a gradient.
    std::vector<QXmlStreamAttributes> ReadStops();
    void ReadShape(const QString& name, CLitVectorGroup& group);
    void ReadText(CLitVectorGroup& parent);
    /// A crossed frame stands where there is no picture.
    void ReadPicture(CLitVectorGroup& parent);
    /// All text inside.
    QString ReadCharacters();
    /// @}

    /// A new one in the group, with the transform of the current element.
    CLitVectorGroup& AddPlace(CLitVectorGroup& group) const;
    /// Gives the group, at the corner of the place, the scale and the page of a drawing that fills
    /// it: an "svg" or a "symbol".
    void Fit(CLitVectorGroup& group, const QString& name, const QXmlStreamAttributes& drawing,
             const QSizeF& place) const;
    /// Once all elements are known, by the clip path and the mask, if there are any.
    void ClipLater(CLitVectorGroup& group, const LitSvgLinks& links);
    /// The tiles of the pattern in place of the shape's fill. Of those that would exceed
    /// MAX_ELEMENTS, none.
    void AddPatternFill(CLitVectorGroup& group, const CLitVectorElementPath& shape,
                        const QString& pattern);
    /// Those of the current element, which is drawn in that style.
    void AddMarkers(CLitVectorGroup& group, const CLitVectorStyle& line,
                    const std::array<QString, 3>& markers);
    /// Of the current element, without percentages.
    QXmlStreamAttributes GetAttributes() const;
    /// Of the current element, in lower case and without prefix.
    QString GetName() const { return m_xml.name().toString().toLower(); }

    CLitVectorFontServer* const m_pFonts;
    QString m_path;
    QXmlStreamReader m_xml;
    CLitSvgStyles m_styles;
    CLitSvgGradients m_gradients;
    /// Of the innermost drawing around the current element, in its units.
    QSizeF m_size;
    /// The font of the current group; the rest is unset.
    CLitVectorStyle m_font;
    /// Each blank of the texts in the current group counts.
    bool m_bKeepsSpace = false;
    /// What the elements in the current group take over.
    LitSvgLinks m_links;
    std::map<QString, QXmlStreamAttributes> m_markers;
    std::map<QString, QXmlStreamAttributes> m_patterns;
    /// Groups with the ids of what clips their children.
    std::vector<std::pair<LitRef<CLitVectorGroup>, QString>> m_clipped;
    std::map<QString, Symbol> m_symbols;
    /// By their numbers.
    std::vector<Use> m_uses;
    /// Read so far, then with what is used again.
    std::size_t m_nElements = 0;
};
