/*
 * Reads an SVG file into a tree of groups, in two passes. The first one gathers style sheets,
 * gradients, patterns and markers, which may stand behind what refers to them; the second one
 * builds the tree through ReadElement, ReadChild and ReadKnown. References to other elements are
 * only noted meanwhile, in m_uses and m_clipped. Once the file is read without an error, FillUses
 * puts the referenced elements in, and Clip comes after it, as it needs them in their place.
 * Functions that read an element leave the reader at its end, which the loop in ReadElement relies
 * on.
 */
#include "engine/vectorize/read/LitVectorImageLoaderSVG.h"

#include "engine/geometry/mesh/LitFilledPolygon.h"
#include "engine/render/images/LitImage.h"
#include "engine/storage/io/LitIO.h"
#include "engine/storage/io/LitStyleSheets.h"
#include "engine/vectorize/read/LitSvgGeometry.h"
#include "engine/vectorize/read/LitSvgMask.h"
#include "engine/vectorize/read/LitSvgText.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"
#include "platform/Xml.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QImageReader>
#include <QLocale>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QScopeGuard>
#include <QtMath>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <ranges>
#include <span>
#include <utility>

namespace {

constexpr int TEXT_PARSE_ERROR = 82700, TEXT_NO_DRAWING = 82701;

/// Documents name these files: no device, no pipe, and nothing that won't fit into the memory.
bool OpenPlainFile(QFile& file) {
    // A file that doesn't exist isn't refused here but by open(), which sets the error text that
    // Read shows.
    const QFileInfo info(file);
    if (info.exists() &&
        (!info.isFile() || std::size_t(info.size()) > platform::XmlDocument::maxFileSize()))
        return false;
    return file.open(QIODevice::ReadOnly);
}

QString DescribeParseError(const QString& path, int code, const QString& reason, qint64 line,
                           qint64 column) {
    return platform::text(TEXT_PARSE_ERROR, {path, QString::number(code, 16).toUpper(), reason,
                                             QString::number(line), QString::number(column)});
}

// What child elements take over through m_font. All other properties stay unset, so a property of
// text that is to reach the elements inside needs a line here.
CLitVectorStyle GetFontOf(const CLitVectorStyle& style) {
    CLitVectorStyle font;
    font.m_fontFamily = style.m_fontFamily;
    font.m_bBold = style.m_bBold;
    font.m_bItalic = style.m_bItalic;
    font.m_fontSize = style.m_fontSize;
    font.m_fBaseline = style.m_fBaseline;
    font.m_textAnchor = style.m_textAnchor;
    font.m_rightToLeft = style.m_rightToLeft;
    return font;
}

/// Null when the reference leads to no picture that belongs to the drawing.
LitRef<CLitImage> LoadSvgPicture(const QString& drawing, const QString& reference) {
    const auto image = LitMake<CLitImage>();
    if (!reference.startsWith(u"data:", Qt::CaseInsensitive)) {
        const QString file = LitFindPictureOfDrawing(drawing, reference);
        return !file.isEmpty() && image->LoadFile(file, false, true) ? image : nullptr;
    }
    // The head ends before the comma, and the text begins with it, hence the mid(1):
    // "data:image/png;base64,AAAA" gives "AAAA". Without a comma, left(-1) is the whole reference
    // and no data remains. Percent signs are decoded first, since a "=" of the base64 text may be
    // written as "%3D".
    const QStringView head = QStringView(reference).left(reference.indexOf(u','));
    const QByteArray text = reference.sliced(head.size()).toLatin1();
    QByteArray data = head.endsWith(u";base64", Qt::CaseInsensitive)
                          ? QByteArray::fromBase64(QByteArray::fromPercentEncoding(text.mid(1)))
                          : QByteArray::fromPercentEncoding(text.mid(1));
    QBuffer buffer(&data);
    QImageReader picture(&buffer);
    picture.setAutoTransform(true);
    // A drawing could name any file in its turn.
    if (picture.format().startsWith("svg")) return nullptr;
    return image->LoadFromBitmap(picture.read(), QString()) ? image : nullptr;
}

/// The corners of the unit squares that a convex shape covers. None if they are too many.
std::vector<sglVec3f> ListCoveredSquares(std::span<const sglVec3f> shape, std::size_t most) {
    // Of squares that are only touched, numbers are too coarse to tell.
    constexpr float MARGIN = 0.001f;
    CLitBBox box(true);
    for (const sglVec3f& point : shape)
        box.ExtendBy(point);
    const sglVec3f size = box.GetSize();
    std::vector<sglVec3f> squares;
    // Written as a negation so that sizes that aren't numbers end here, too. This comes before any
    // conversion to int, which such sizes or huge ones would make undefined.
    if (!((size.x + 1) * (size.y + 1) < float(most))) return squares;
    // A shape that starts at 2.9995 begins with row 3, not with row 2, which it hardly touches.
    // The limit on the row below ends the loop even where coordinates are so large that adding 1
    // to a float changes nothing.
    const float top = std::floor(box.min.y + MARGIN);
    for (int row = 0; top + float(row) < box.max.y - MARGIN && row <= int(size.y) + 1; ++row) {
        const float y = top + float(row);
        CLitBBox covered(true);
        // Each row is cut out of the shape on its own, so that a slanted shape gets only the
        // squares near it and not all those of its box.
        const CLitVectorWindow line(CLitBBox({box.min.x, y, 0}, {box.max.x, y + 1, 0}, true));
        for (const std::vector<sglVec3f>& piece : line.CutShape(shape))
            for (const sglVec3f& point : piece)
                covered.ExtendBy(point);
        if (covered.isEmpty()) continue;
        // A piece from 0.2 to 2.5 gives the columns 0, 1 and 2. At least one is kept, even if the
        // margins leave nothing of a narrow piece.
        const float left = std::floor(covered.min.x + MARGIN);
        const int count = std::max(int(std::ceil(covered.max.x - MARGIN - left)), 1);
        for (int column = 0; column < count; ++column)
            squares.push_back({left + float(column), y, 0});
    }
    return squares;
}

/// A list with a language of the reader's, or none at all. "en" stands for "en-GB", too.
bool IsUnderstood(const QString& languages) {
    if (languages.isEmpty()) return true;
    const QStringList known = QLocale().uiLanguages();
    // The hyphens make whole parts of the names match: "en-US" in the file suits a reader with
    // "en", as "en-US-" starts with "en-", but "eng" doesn't.
    return std::ranges::any_of(languages.split(u','), [&](const QString& language) {
        return std::ranges::any_of(known, [&](const QString& each) {
            return QString(language.trimmed() + u'-')
                .startsWith(QString(each + u'-'), Qt::CaseInsensitive);
        });
    });
}

/// Whether each blank of a text counts; unless the element says so itself, as around it.
bool KeepsSpace(const QXmlStreamAttributes& attributes, bool around) {
    const QStringView space = attributes.value("xml:space");
    return space.isEmpty() ? around : space == u"preserve";
}

sglMatrixf ReadCorner(const QXmlStreamAttributes& attributes, float em) {
    return sglMatrixf::translation(
        {ReadSvgLength(attributes.value("x"), em), ReadSvgLength(attributes.value("y"), em), 0});
}

} // namespace

LitRef<CLitVectorGroup> CLitVectorImageLoaderSVG::Load(const QString& path) {
    QString failure;
    LitRef<CLitVectorGroup> root = Read(path, failure);
    if (!root) platform::tell(failure);
    return root;
}

LitRef<CLitVectorGroup> CLitVectorImageLoaderSVG::Read(const QString& path, QString& failure) {
    m_path = path;
    QFile file(path);
    if (!OpenPlainFile(file)) {
        failure = DescribeParseError(path, QFileDevice::OpenError, file.errorString(), 0, 0);
        return nullptr;
    }
    // The sheets beside the drawing are parsed before the file's own "style" elements, which
    // ReadDefinitions adds; the order of the rules depends on it.
    for (const QString& sheet : LitListStyleSheets(path))
        if (QFile rules(sheet); !CLitIO::IsImageFileExtension(sheet) && OpenPlainFile(rules))
            m_styles.ParseStyleSheet(QString::fromLocal8Bit(rules.readAll()));
    m_xml.setDevice(&file);
    ReadDefinitions();
    // Setting the device again resets the reader, along with an error of the first pass. The
    // second pass then meets that error itself, and it is reported below.
    file.seek(0);
    m_xml.setDevice(&file);
    LitRef<CLitVectorGroup> root;
    CLitBBox page;
    while (!m_xml.atEnd()) {
        m_xml.readNext();
        if (!m_xml.isStartElement()) continue;
        root = LitMake<CLitVectorGroup>();
        m_size = ReadSvgSize(m_xml.attributes(), {});
        page = FitSvgDrawing(m_xml.attributes(),
                             ReadSvgPlace(m_xml.attributes(), m_font.GetFontSize(), {}))
                   .m_page;
        if (!ReadElement(*root, 0)) root->ReplaceChildren({});
    }
    if (!m_xml.hasError()) {
        FillUses();
        if (root) Clip(*root, page);
        return root;
    }
    // A file that ends before its first element has no place worth naming, so it gets a text of
    // its own.
    failure = !root && m_xml.error() == QXmlStreamReader::PrematureEndOfDocumentError
                  ? platform::text(TEXT_NO_DRAWING)
                  : DescribeParseError(path, m_xml.error(), m_xml.errorString(), m_xml.lineNumber(),
                                       m_xml.columnNumber());
    return nullptr;
}

void CLitVectorImageLoaderSVG::ReadDefinitions() {
    struct Gradient {
        QString m_name;
        QXmlStreamAttributes m_attributes;
        std::vector<QXmlStreamAttributes> m_stops;
    };
    // Kept until the whole file has been seen. The attributes are copied before ReadStops runs,
    // because that moves the reader on to the end of the gradient.
    std::vector<Gradient> gradients;
    while (!m_xml.atEnd()) {
        m_xml.readNext();
        if (!m_xml.isStartElement()) continue;
        const QString name = GetName();
        if (name == u"style")
            ReadStyleElement();
        else if (name == u"lineargradient" || name == u"radialgradient") {
            const QXmlStreamAttributes attributes = m_xml.attributes();
            gradients.push_back({name, attributes, ReadStops()});
        } else if (name == u"pattern") {
            const QXmlStreamAttributes attributes = m_xml.attributes();
            const QString id = attributes.value("id").toString();
            m_styles.AddPattern(id);
            m_patterns.try_emplace(id, attributes);
        } else if (name == u"marker")
            m_markers.try_emplace(m_xml.attributes().value("id").toString(), m_xml.attributes());
    }
    // The rules for their stops may stand behind them.
    for (const auto& [name, attributes, stops] : gradients) {
        const QGradientStops read = m_styles.ReadStops(stops);
        m_styles.AddGradient(attributes, read);
        m_gradients.Add(name, attributes, read);
    }
}

void CLitVectorImageLoaderSVG::FillUses() {
    std::vector<Use*> open;
    // Uses of unknown ids are dropped here, and so are those that lie inside the very element they
    // refer to: a use with number 7 can't show an element that spans the numbers 5 to 9.
    for (Use& use : m_uses) {
        const auto used = m_symbols.find(use.m_id);
        if (used != m_symbols.end() &&
            (use.m_nNumber < used->second.m_nFirst || use.m_nNumber >= used->second.m_nEnd))
            open.push_back(&use);
    }
    // The innermost first. Those that use each other in a circle stay open, and empty.
    for (int depth = 0; depth < MAX_USE_DEPTH; ++depth) {
        std::vector<Use*> outer;
        for (Use* const use : open) {
            Symbol& symbol = m_symbols.at(use->m_id);
            // A use has to wait while what it shows still contains an open one. If use 2 shows the
            // elements 5 to 9 and use 7 is among them, the first round fills 7 and the second one
            // 2. The search needs ascending numbers; m_uses grows in that order, and the outer
            // ones keep it.
            const auto inside =
                std::ranges::lower_bound(open, symbol.m_nFirst, {}, &Use::m_nNumber);
            if (inside != open.end() && (*inside)->m_nNumber < symbol.m_nEnd)
                outer.push_back(use);
            else
                FillUse(*use, symbol);
        }
        open = std::move(outer);
    }
}

void CLitVectorImageLoaderSVG::FillUse(Use& use, Symbol& symbol) {
    // Counted once, at the first use; zero means not yet, as an element counts at least itself.
    // The uses inside are already filled by now, so their sizes are known: 10 elements with two
    // uses of 100 each make 210.
    if (!symbol.m_nElements) {
        symbol.m_nElements = symbol.m_nEnd - symbol.m_nFirst;
        for (auto inner = std::ranges::lower_bound(m_uses, symbol.m_nFirst, {}, &Use::m_nNumber);
             inner != m_uses.end() && inner->m_nNumber < symbol.m_nEnd; ++inner)
            symbol.m_nElements += inner->m_nElements;
    }
    // Nested uses multiply: ten levels with ten uses each would make ten thousand million
    // elements. A use that would pass the limit stays empty, while smaller ones after it may still
    // fit.
    if (m_nElements + symbol.m_nElements > MAX_ELEMENTS) return;
    m_nElements += use.m_nElements = symbol.m_nElements;
    CLitVectorGroup* place = use.m_group.get();
    if (!symbol.m_drawing.empty()) {
        const auto view = LitMake<CLitVectorGroup>();
        Fit(*view, QStringLiteral("symbol"), symbol.m_drawing, use.m_place);
        place->AddChild(view);
        place = view.get();
    }
    place->AddChild(symbol.m_element);
}

void CLitVectorImageLoaderSVG::Clip(CLitVectorGroup& root, const CLitBBox& page) {
    std::map<QString, CLitVectorWindow> windows;
    for (const auto& [group, id] : m_clipped) {
        const auto path = m_symbols.find(id);
        // A reference to nothing, or to something without extent, adds no window here.
        if (path == m_symbols.end() || path->second.m_element->GetBound().isEmpty()) continue;
        auto window = windows.find(id);
        // Several groups may refer to the same id, so its triangles are made only once.
        if (window == windows.end())
            window =
                windows
                    .emplace(id, ListSeenTriangles(*path->second.m_element, path->second.m_bFades))
                    .first;
        group->m_windows.push_back(window->second);
    }
    // The inner ones first: the others copy them.
    CLitSvgMasks masks;
    // The reversal puts inner groups first because ClipLater notes a group before those of its
    // children.
    for (const auto& [group, id] : m_clipped | std::views::reverse)
        if (const auto mask = m_symbols.find(id); mask != m_symbols.end()) {
            if (mask->second.m_bFades)
                group->m_style.m_opacity *= masks.GetLight(*mask->second.m_element);
            masks.Apply(*group, *mask->second.m_element);
        }
    if (!page.isEmpty()) root.m_windows.emplace_back(page);
    root.Clip();
}

bool CLitVectorImageLoaderSVG::ReadElement(CLitVectorGroup& group, int depth) {
    if (depth > MAX_DEPTH) {
        m_xml.skipCurrentElement();
        return false;
    }
    const QXmlStreamAttributes attributes = m_xml.attributes();
    // The transform goes to the left of what the caller has set, so it applies last: the corner of
    // a nested "svg" or the matrix of a marker acts inside it.
    if (const auto matrix = ReadSvgTransform(attributes.value("transform")))
        group.m_matrix = *matrix * group.m_matrix;
    group.m_style = m_font;
    LitSvgLinks links = m_links;
    const bool isShown = m_styles.ReadStyle(GetName(), attributes, group.m_style, &links);
    const QScopedValueRollback font(m_font, GetFontOf(group.m_style));
    // Only these three pass on to the elements inside. A clip path or a mask acts on the group as
    // a whole and would otherwise be applied again to each child.
    const QScopedValueRollback inherited(
        m_links, LitSvgLinks{links.m_markers, links.m_fill, links.m_clipRule});
    const QScopedValueRollback space(m_bKeepsSpace, KeepsSpace(attributes, m_bKeepsSpace));
    ClipLater(group, links);
    // Only after the element's own style is read, or rules for elements inside it would fit the
    // element itself. The guard closes it on every way out, to keep the list of open elements in
    // step with the nesting.
    m_styles.Open(GetName(), attributes);
    const auto close = qScopeGuard([this] { m_styles.Close(); });
    // Of the children of a "switch", the first is meant that the program knows and the reader
    // understands, if there is one.
    bool isChosen = false;
    const bool isChoice = GetName() == u"switch";
    while (m_xml.readNextStartElement()) {
        const bool fits =
            !isChoice || IsUnderstood(m_xml.attributes().value("systemLanguage").toString());
        // While nothing fits, the first child is drawn as a stopgap and further ones that don't
        // fit are skipped. For an English reader and children for "de", for "fr" and without a
        // language, "de" is drawn, "fr" skipped, and the third one replaces "de" and ends the
        // choice.
        if (isChosen || (isChoice && (GetName() == u"foreignobject" ||
                                      (!fits && !group.GetChildren().empty())))) {
            m_xml.skipCurrentElement();
            continue;
        }
        isChosen = isChoice && fits;
        if (isChosen) group.ReplaceChildren({});
        ReadChild(group, depth + 1);
    }
    return isShown;
}

void CLitVectorImageLoaderSVG::ReadChild(CLitVectorGroup& parent, int depth) {
    const QXmlStreamAttributes attributes = m_xml.attributes();
    const QString id = attributes.value("id").toString();
    const bool isFitted = GetName() == u"symbol" && attributes.hasAttribute("viewBox");
    static const QRegularExpression byOpacity(QStringLiteral("mask-type\\s*:\\s*alpha"));
    const bool fades = GetName() == u"mask" && attributes.value("mask-type") != u"alpha" &&
                       !attributes.value("style").contains(byOpacity);
    // The number taken here and the count after reading enclose all that lies inside the element.
    // FillUses finds the uses in it by this range. ReadUse relies on the number being the last one
    // given out.
    const std::size_t count = parent.GetChildren().size(), number = m_nElements++;
    LitRef<CLitVectorElement> element = ReadKnown(parent, depth);
    const auto drawn = std::span(parent.GetChildren()).subspan(count);
    // A shape may have left several children in the parent, such as a pattern fill, the path and
    // its markers. A group holds them together, so that a use of the id shows them all.
    if (!id.isEmpty() && !element && !drawn.empty()) {
        const auto all = LitMake<CLitVectorGroup>();
        for (const LitRef<CLitVectorElement>& each : drawn)
            all->AddChild(each);
        element = all;
    }
    if (!id.isEmpty() && element)
        m_symbols.try_emplace(id, Symbol{element, number, m_nElements,
                                         isFitted ? attributes : QXmlStreamAttributes(), fades});
}

// Returns an element only if it isn't drawn where it stands; the others are added to the parent
// and give null. ReadChild then collects these from the parent's new children.
LitRef<CLitVectorElement> CLitVectorImageLoaderSVG::ReadKnown(CLitVectorGroup& parent, int depth) {
    const QString name = GetName();
    // Those in shares of what they clip aren't looked at.
    const QXmlStreamAttributes attributes = m_xml.attributes();
    const bool isWindow =
        (name == u"clippath" && attributes.value("clipPathUnits") != u"objectBoundingBox") ||
        (name == u"mask" && attributes.value("maskContentUnits") != u"objectBoundingBox");
    if (name == u"g" || name == u"a" || name == u"switch" || name == u"svg") {
        ReadGroup(parent, depth);
    } else if (name == u"defs" || name == u"symbol" || name == u"marker" || name == u"pattern" ||
               isWindow) {
        // Only drawn, or cut off, where others refer to them.
        const auto hidden = LitMake<CLitVectorGroup>();
        const QScopedValueRollback size(m_size);
        if (name == u"symbol") m_size = ReadSvgSize(m_xml.attributes(), m_size);
        if (name == u"marker") hidden->m_matrix = ReadSvgMarkerMatrix(m_xml.attributes());
        // The result is ignored on purpose of the definition: even if its own style hides it, its
        // content is kept for those that refer to it.
        ReadElement(*hidden, depth);
        return hidden;
    } else if (name == u"use") {
        ReadUse(parent);
    } else if (name == u"text") {
        ReadText(parent);
    } else if (name == u"image") {
        ReadPicture(parent);
    } else {
        ReadShape(name, parent);
    }
    return nullptr;
}

void CLitVectorImageLoaderSVG::ReadUse(CLitVectorGroup& parent) {
    const QXmlStreamAttributes attributes = GetAttributes();
    const float em = m_font.GetFontSize();
    const auto group = LitMake<CLitVectorGroup>();
    if (LitSvgLinks links; m_styles.ReadStyle(GetName(), attributes, group->m_style, &links)) {
        // The corner is moved by the transform, too: with "scale(2)" and an "x" of 10, the content
        // starts at 20.
        group->m_matrix = ReadSvgTransform(attributes.value("transform")).value_or(sglMatrixf()) *
                          ReadCorner(attributes, em);
        parent.AddChild(group);
        // The number that ReadChild has just given to this element. With another one, FillUses
        // would look for the use in the wrong range.
        m_uses.push_back({group, ReadSvgReference(attributes), m_nElements - 1,
                          ReadSvgPlace(attributes, em, m_size)});
        ClipLater(*group, links);
    }
    m_xml.skipCurrentElement();
}

void CLitVectorImageLoaderSVG::ReadGroup(CLitVectorGroup& parent, int depth) {
    const auto group = LitMake<CLitVectorGroup>();
    group->m_id = m_xml.attributes().value("id").toString();
    const QScopedValueRollback size(m_size);
    if (GetName() == u"svg") {
        const QXmlStreamAttributes attributes = GetAttributes();
        const float em = m_font.GetFontSize();
        group->m_matrix = ReadCorner(attributes, em);
        // The place of a nested drawing, with its percentages, goes by the size around it; only
        // its children go by its own. So m_size changes after this, and the rollback restores it
        // for the siblings.
        Fit(*group, GetName(), attributes, ReadSvgPlace(attributes, em, m_size));
        m_size = ReadSvgSize(m_xml.attributes(), m_size);
    }
    parent.AddChild(group);
    // The content of a hidden group is read before it is dropped, since elements in it may have
    // ids that others use.
    if (!ReadElement(*group, depth)) group->ReplaceChildren({});
}

QXmlStreamAttributes CLitVectorImageLoaderSVG::GetAttributes() const {
    return ResolveSvgPercentages(m_xml.attributes(), m_size);
}

CLitVectorGroup& CLitVectorImageLoaderSVG::AddPlace(CLitVectorGroup& group) const {
    const auto place = LitMake<CLitVectorGroup>();
    const QXmlStreamAttributes attributes = m_xml.attributes();
    place->m_matrix = ReadSvgTransform(attributes.value("transform")).value_or(sglMatrixf());
    group.AddChild(place);
    return *place;
}

void CLitVectorImageLoaderSVG::Fit(CLitVectorGroup& group, const QString& name,
                                   const QXmlStreamAttributes& drawing, const QSizeF& place) const {
    const LitSvgFit fit = FitSvgDrawing(drawing, place);
    group.m_matrix = group.m_matrix * fit.m_matrix;
    CLitVectorStyle style;
    LitSvgLinks links;
    m_styles.ReadStyle(name, drawing, style, &links);
    if (!fit.m_page.isEmpty() && !links.m_bOverflows) group.m_windows.emplace_back(fit.m_page);
}

// Clip paths and masks share one list, in the order of reading. They are resolved only in Clip,
// because the element with the id may come later in the file.
void CLitVectorImageLoaderSVG::ClipLater(CLitVectorGroup& group, const LitSvgLinks& links) {
    for (const QString& id : {links.m_clipPath, links.m_mask})
        if (!id.isEmpty()) m_clipped.emplace_back(&group, id);
}

void CLitVectorImageLoaderSVG::AddPatternFill(CLitVectorGroup& group,
                                              const CLitVectorElementPath& shape,
                                              const QString& id) {
    // What a pattern doesn't state, it has from the one that it refers to. The last one has
    // content.
    QXmlStreamAttributes pattern;
    QString content;
    auto found = m_patterns.find(id);
    // The attributes of the nearest pattern come first in the list, and a lookup by name finds the
    // first entry: so what a pattern states itself wins over what it refers to. The limit also
    // ends references that go in a circle.
    for (int depth = 0; depth < MAX_USE_DEPTH && found != m_patterns.end(); ++depth) {
        content = found->first;
        pattern += found->second;
        found = m_patterns.find(ReadSvgReference(found->second));
    }
    const CLitBBox box = shape.GetBound();
    if (content.isEmpty() || box.isEmpty()) return;
    const LitSvgTiles tiles = ReadSvgTiles(pattern, m_size, box);
    sglMatrixf toTiles;
    if (!tiles.m_bUsable || !InvertMatrix4x4(toTiles, tiles.m_matrix)) return;
    // In the space of the tiles, each tile is a unit square. The room left is worked out anew at
    // each call, as every tile added below counts towards the limit; the min keeps the unsigned
    // difference from wrapping.
    const auto listTiles = [&](std::vector<sglVec3f> piece) {
        for (sglVec3f& point : piece)
            point = TransformVec4(point, 1.0f, toTiles).xyz();
        return ListCoveredSquares(piece, MAX_ELEMENTS - std::min(m_nElements, MAX_ELEMENTS));
    };
    const std::vector<sglVec3f> all =
        listTiles({box.min, {box.max.x, box.min.y, 0}, box.max, {box.min.x, box.max.y, 0}});
    // Also empty if the box would need more tiles than the limit leaves; the shape then gets no
    // pattern.
    if (all.empty()) return;
    std::vector<std::vector<sglVec3f>> pieces;
    if (all.size() == 1) {
        // A photo stays in one piece.
        pieces.push_back(ListSeenTriangles(shape, false));
    } else {
        const std::vector<sglVec3f> triangles = TessellateContours(
            shape.GetSubpaths(), shape.m_style.m_fillRule.value_or(LitFillRule::LIT_NON_ZERO));
        // ListCoveredSquares needs convex shapes, which triangles are. Each one becomes a window
        // with the tiles it covers, so a tile that reaches over two triangles is added once in
        // each.
        for (std::size_t i = 0; i + 2 < triangles.size(); i += 3)
            pieces.push_back({triangles[i], triangles[i + 1], triangles[i + 2]});
    }
    const auto fill = LitMake<CLitVectorGroup>();
    // The tiles stand beside the path, not inside it, so they need its opacity here: 0.5 for the
    // shape and 0.5 for its fill make 0.25.
    fill->m_style.m_opacity = shape.m_style.m_opacity * shape.m_style.m_fillOpacity.value_or(1);
    group.AddChild(fill);
    const CLitVectorWindow square =
        CLitVectorWindow(CLitBBox({0, 0, 0}, {1, 1, 0}, true)).MovedInto(tiles.m_content);
    for (const std::vector<sglVec3f>& piece : pieces) {
        const auto window = LitMake<CLitVectorGroup>();
        window->m_windows.emplace_back(piece);
        fill->AddChild(window);
        for (const sglVec3f& corner : all.size() == 1 ? all : listTiles(piece)) {
            const auto tile = LitMake<CLitVectorGroup>();
            tile->m_matrix = tiles.m_matrix * sglMatrixf::translation(corner) * tiles.m_content;
            tile->m_windows.push_back(square);
            window->AddChild(tile);
            // A tile is filled like a use. Its number lies in the range of the elements around the
            // shape, so a pattern whose own shapes are filled with it is recognised by FillUses as
            // a circle and stays empty there.
            m_uses.push_back({tile, content, m_nElements++});
        }
    }
}

void CLitVectorImageLoaderSVG::AddMarkers(CLitVectorGroup& group, const CLitVectorStyle& line,
                                          const std::array<QString, 3>& markers) {
    if (std::ranges::none_of(markers, [&](const QString& id) { return m_markers.contains(id); }))
        return;
    // Reads from the start tag again, so the caller must not have moved the reader on yet.
    const std::vector<LitSvgNode> nodes = ReadSvgNodes(GetName(), GetAttributes());
    const auto add = [&](const LitSvgNode& node, const QString& id, bool isStart) {
        const auto found = m_markers.find(id);
        if (found == m_markers.end() || m_nElements >= MAX_ELEMENTS) return;
        const QStringView turn = found->second.value("orient");
        // Both "auto" and "auto-start-reverse" follow the line; anything else is read as degrees.
        // At the start of a line that runs at angle 0, the latter turns the marker by half a
        // circle, to point away from the line.
        double angle = turn.startsWith(u"auto") ? double(node.m_fAngle)
                                                : qDegreesToRadians(double(ReadSvgNumber(turn)));
        if (isStart && turn == u"auto-start-reverse") angle += std::numbers::pi;
        const auto marker = LitMake<CLitVectorMarker>();
        marker->m_style = line;
        marker->m_matrix =
            sglMatrixf::translation(node.m_point) * MatrixFromAxisAngle({0, 0, 1}, angle);
        marker->m_bGrowsWithLine = found->second.value("markerUnits") != u"userSpaceOnUse";
        group.AddChild(marker);
        m_uses.push_back({marker, id, m_nElements++});
    };
    for (const LitSvgNode& node : nodes) {
        // On a line with a single node that node is both, and gets the first and the last marker.
        const bool isFirst = &node == &nodes.front(), isLast = &node == &nodes.back();
        if (isFirst) add(node, markers[0], true);
        if (!isFirst && !isLast) add(node, markers[1], false);
        if (isLast) add(node, markers[2], false);
    }
}

void CLitVectorImageLoaderSVG::ReadStyleElement() {
    const QXmlStreamAttributes attributes = m_xml.attributes();
    const QStringView type = attributes.value("type");
    // Moves the reader past the element, so its type has to be taken from the copy above.
    const QString text = ReadCharacters();
    if (type.isEmpty() || type == u"text/css") m_styles.ParseStyleSheet(text);
}

std::vector<QXmlStreamAttributes> CLitVectorImageLoaderSVG::ReadStops() {
    std::vector<QXmlStreamAttributes> stops;
    while (m_xml.readNextStartElement()) {
        if (GetName() == u"stop") stops.push_back(m_xml.attributes());
        m_xml.skipCurrentElement();
    }
    return stops;
}

void CLitVectorImageLoaderSVG::ReadShape(const QString& name, CLitVectorGroup& group) {
    const QXmlStreamAttributes attributes = GetAttributes();
    const LitRef<CLitVectorElementPath> path = ReadSvgShape(name, attributes);
    LitSvgLinks links = m_links;
    if (path && m_styles.ReadStyle(name, attributes, path->m_style, &links)) {
        // The usual shape goes straight into the parent. A transform, clip path or mask needs a
        // group of its own, as it must also act on the pattern fill and the markers.
        const bool isPlain = !attributes.hasAttribute("transform") && links.m_clipPath.isEmpty() &&
                             links.m_mask.isEmpty();
        CLitVectorGroup& place = isPlain ? group : AddPlace(group);
        // The order is that of painting: the pattern lies under the path, whose line stays visible
        // on it, and the markers come on top.
        AddPatternFill(place, *path, links.m_fill);
        path->m_gradient = m_gradients.Make(links.m_fill, m_size, path->GetBound());
        place.AddChild(path);
        AddMarkers(place, path->m_style, links.m_markers);
        ClipLater(place, links);
    }
    m_xml.skipCurrentElement();
}

void CLitVectorImageLoaderSVG::ReadPicture(CLitVectorGroup& parent) {
    QXmlStreamAttributes attributes = GetAttributes();
    CLitVectorStyle style;
    LitSvgLinks links;
    if (m_styles.ReadStyle(GetName(), attributes, style, &links)) {
        const LitRef<CLitImage> image = LoadSvgPicture(m_path, ReadSvgLink(attributes).toString());
        const float em = m_font.GetFontSize();
        const QSizeF pixels = image ? QSizeF(image->GetWidth(), image->GetHeight()) : QSizeF();
        const QSizeF place = ReadSvgPlace(attributes, em, pixels);
        const auto fitted = LitMake<CLitVectorGroup>();
        fitted->m_matrix = ReadCorner(attributes, em);
        if (image) {
            // It fills its place as a drawing of that size would.
            attributes.append(QStringLiteral("viewBox"),
                              QStringLiteral("0 0 %1 %2").arg(pixels.width()).arg(pixels.height()));
            // The picture is measured in pixels: one of 640 by 480 in a place of 320 by 240 is
            // shown at half its size.
            Fit(*fitted, GetName(), attributes, place);
            const auto picture = LitMake<CLitVectorElementPicture>(image);
            picture->m_style = style;
            fitted->AddChild(picture);
        } else {
            // Where no picture could be loaded, its place shows as a frame with both diagonals.
            // For 20 by 10 the path is "M0 0H20V10H0V0L20 10M20 0L0 10".
            const auto frame = LitMake<CLitVectorElementPath>();
            ReadSvgPathData(QStringLiteral("M0 0H%1V%2H0V0L%1 %2M%1 0L0 %2")
                                .arg(place.width())
                                .arg(place.height()),
                            *frame);
            frame->m_style.m_fillMode = LitPaintMode::LIT_NONE;
            frame->m_style.m_strokeMode = LitPaintMode::LIT_COLOR;
            fitted->AddChild(frame);
        }
        CLitVectorGroup& group = AddPlace(parent);
        group.AddChild(fitted);
        ClipLater(group, links);
    }
    m_xml.skipCurrentElement();
}

QString CLitVectorImageLoaderSVG::ReadCharacters() {
    // The toolkit's own function for this recurses as deep as the file nests.
    QString text;
    // The depth starts at 1 for the element itself and reaches 0 at its end tag. Text of elements
    // inside is taken, too; an error in the file ends the loop early.
    for (int depth = 1; depth > 0 && !m_xml.atEnd();) {
        m_xml.readNext();
        if (m_xml.isCharacters()) text += m_xml.text();
        depth += int(m_xml.isStartElement()) - int(m_xml.isEndElement());
    }
    return text;
}

void CLitVectorImageLoaderSVG::ReadText(CLitVectorGroup& parent) {
    struct Span {
        CLitVectorStyle m_style;
        bool m_bKeepsSpace = false, m_bShown = true;
    };
    CLitVectorGroup& group = AddPlace(parent);
    LitSvgTextSetter setter(m_pFonts, group);
    // The open elements: the text itself, and what lies within each other in it.
    std::vector<Span> spans;
    const auto open = [&] {
        const QXmlStreamAttributes attributes = GetAttributes();
        // A span takes over the whole style around it, not just the font as in ReadElement: all
        // pieces go into one group, from which they couldn't get the style of a span.
        Span span = spans.empty() ? Span{m_font, m_bKeepsSpace} : spans.back();
        LitSvgLinks links;
        // Once hidden, all that lies inside stays hidden, but is still passed to the setter, since
        // it takes up room.
        span.m_bShown &= m_styles.ReadStyle(GetName(), attributes, span.m_style, &links);
        // Only those of the text itself count, because the pieces of its spans share the same
        // group.
        if (spans.empty()) ClipLater(group, links);
        span.m_bKeepsSpace = KeepsSpace(attributes, span.m_bKeepsSpace);
        m_styles.Open(GetName(), attributes);
        setter.Open(attributes, span.m_style);
        spans.push_back(std::move(span));
    };
    QString characters;
    for (open(); !spans.empty() && !m_xml.atEnd();) {
        m_xml.readNext();
        if (m_xml.isCharacters()) characters += m_xml.text();
        // The reader may deliver a text in several parts, for example around a comment. They are
        // joined until the next tag, so that they are set as one piece.
        if (!m_xml.isStartElement() && !m_xml.isEndElement()) continue;
        const Span& span = spans.back();
        // Before the tag changes the open elements: the characters read so far belong to the span
        // that was open until now, with its style and its lists of places.
        setter.Add(std::exchange(characters, {}), span.m_style, span.m_bKeepsSpace, span.m_bShown);
        if (m_xml.isEndElement()) {
            spans.pop_back();
            m_styles.Close();
            setter.Close();
        } else if (GetName() == u"title" || GetName() == u"desc" || spans.size() > MAX_DEPTH)
            m_xml.skipCurrentElement();
        else
            open();
    }
}
