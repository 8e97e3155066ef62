/*
 * Places raster pictures and copies vector backgrounds into the document. Pictures are saved as
 * side files by WriteSidePicture, and the document merely refers to them; m_nImages numbers them.
 * WriteImage fits a picture to four corners with a matrix, whereas WriteMaskedImage keeps it
 * upright and adds a mask for its opacity. WriteBackground reads another SVG file and takes over
 * its regions under one group that carries the transform.
 */
#include "engine/geometry/mesh/LitMaterial.h"
#include "engine/render/images/LitImage.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/vectorize/write/LitSvgFormat.h"
#include "engine/vectorize/write/LitVectoWriterSVG.h"
#include "platform/Prompts.h"
#include "platform/Texts.h"

#include <QDir>
#include <QFileInfo>
#include <QImage>

// Pictures with their side files, and backgrounds.

namespace {

constexpr int TEXT_SAVE_FAILED = 10541, TEXT_XML_ERROR = 82703;
constexpr int SIDE_FILE_QUALITY = 90;

// An SVG mask shows what is white and hides what is black, so opacity can serve directly as grey:
// alpha 128 becomes grey 128. The second step relabels the same bytes, which works because both
// formats use 8 bits for a pixel.
QImage GetOpacityAsGrey(const QImage& picture) {
    QImage mask = picture.convertToFormat(QImage::Format_Alpha8);
    mask.reinterpretAsFormat(QImage::Format_Grayscale8);
    return mask;
}

/// Of a style that begins with "fill:#rrggbb".
std::optional<CLitColor> ReadRegionColor(const QString& style) {
    constexpr int START = 6, DIGITS = 6;
    // First tells whether the style is long enough, then whether the digits were hexadecimal.
    // "fill:#ff8000" gives 255, 128, 0.
    bool read = style.size() >= START + DIGITS;
    const uint rgb = read ? style.mid(START, DIGITS).toUInt(&read, 16) : 0;
    if (!read) return {};
    return CLitColor(std::uint8_t(rgb >> 16), std::uint8_t(rgb >> 8), std::uint8_t(rgb));
}

// Compares hue, lightness and saturation, with more room for the hue: differences of 8, 1 and 0
// still match, while 0, 2 and 0 don't.
bool IsBackgroundShade(const CLitColor& color, const CLitColor& background) {
    std::uint8_t a[3], b[3];
    color.GetHLS(a[0], a[1], a[2]);
    background.GetHLS(b[0], b[1], b[2]);
    return std::abs(a[0] - b[0]) <= 10 && std::abs(a[1] - b[1]) <= 1 && std::abs(a[2] - b[2]) <= 1;
}

} // namespace

QString CLitVectoWriterSVG::WriteSidePicture(const QImage& picture, const QString& kind,
                                             int number) const {
    const QString folder = QStringLiteral("ImagesFolder");
    // Relative to the document, so the SVG file and its folder can be moved together. The first
    // picture gets "image_0" after the document's id.
    const QString reference =
        QStringLiteral("%1/%2_%3_%4.jpg").arg(folder, m_documentId, kind).arg(number);
    const QDir beside = QFileInfo(m_path).dir();
    // The result is ignored, since it is also false when the folder is already there.
    beside.mkdir(folder);
    picture.save(beside.filePath(reference), "JPEG", SIDE_FILE_QUALITY);
    return reference;
}

QString CLitVectoWriterSVG::FormatMatrix(const sglVec3f& xAxis, const sglVec3f& yAxis,
                                         const sglVec3f& origin) const {
    QStringList values;
    // SVG expects the matrix column by column. The axes are directions and go through
    // TransformVector; the origin is a place and goes through TransformPoint.
    for (const sglVec3f& column :
         {TransformVector(xAxis), TransformVector(yAxis), TransformPoint(origin)})
        values << svg::Number(column.x) << svg::Number(column.y);
    return "matrix(" + values.join(u',') + u')';
}

void CLitVectoWriterSVG::SetRect(const platform::XmlElement& element, const QRectF& rect) const {
    const sglVec3f corner = TransformPoint({float(rect.x()), float(rect.y()), 0});
    element.setAttribute("x", svg::Number(corner.x));
    element.setAttribute("y", svg::Number(corner.y));
    element.setAttribute("height", svg::Number(ScaleLength(float(rect.height()))));
    element.setAttribute("width", svg::Number(ScaleLength(float(rect.width()))));
}

void CLitVectoWriterSVG::WriteImage(const CLitImage* image,
                                    const std::array<sglVec3f, 4>& corners) {
    const QImage picture = image ? image->ToBitmap() : QImage();
    if (picture.isNull()) return;
    const auto& [c0, c1, c2, c3] = corners;
    // Maps the unit square onto the corners, taking the mean of opposite edges as axes. Corners
    // (10,50), (50,50), (50,20), (10,20) give the axes (40,0) and (0,-30) from the origin (10,50),
    // before the writer's transform.
    const platform::XmlElement placed = svg::Add(
        m_group, "g",
        {{"transform", FormatMatrix((c1 - c0 + c2 - c3) * 0.5f, (c3 - c0 + c2 - c1) * 0.5f, c0)}});
    // Turns y into 1 - y. The origin is the bottom left corner, but SVG draws a picture from its
    // top downwards; without the flip it would stand on its head.
    const platform::XmlElement flipped =
        svg::Add(placed, "g", {{"transform", "matrix(1.0,0.0,0.0,-1.0,0.0,1.0)"}});
    // Without the last attribute a picture that isn't square wouldn't fill the unit square.
    svg::Add(flipped, "image",
             {{"x", "0.0"},
              {"y", "0.0"},
              {"height", "1.0"},
              {"width", "1.0"},
              {"xlink:href", WriteSidePicture(picture, "image", m_nImages++)},
              {"preserveAspectRatio", "none"}});
}

void CLitVectoWriterSVG::WriteMaskedImage(const CLitImage* image, const QRectF& rect) {
    const QImage picture = image ? image->ToBitmap() : QImage();
    if (picture.isNull()) return;
    // Taken once, so that the picture, its mask file and the mask's id share a number.
    const int number = m_nImages++;
    const auto addImage = [&](const platform::XmlElement& parent, const QString& reference) {
        const platform::XmlElement element = parent.appendElement("image");
        SetRect(element, rect);
        element.setAttribute("xlink:href", reference);
        return element;
    };
    const platform::XmlElement element =
        addImage(m_group, WriteSidePicture(picture, "image", number));
    // JPEG holds no opacity, hence the second file for pictures that have some.
    if (!picture.hasAlphaChannel()) return;

    const QString id = QStringLiteral("mask%1").arg(number);
    element.setAttribute("mask", QStringLiteral("url(#%1)").arg(id));
    // The percentages refer to the box of the masked picture. The image inside gets the same
    // rectangle as the picture, so the two coincide point by point.
    addImage(svg::Add(m_definitions, "mask",
                      {{"id", id}, {"x", "0"}, {"y", "0"}, {"height", "100%"}, {"width", "100%"}}),
             WriteSidePicture(GetOpacityAsGrey(picture), "mask", number));
}

void CLitVectoWriterSVG::WriteBackground(const CLitObject* owner, const QString& path,
                                         const CLitColor& background, bool skipBackground) {
    if (!QFileInfo::exists(path)) return;
    platform::XmlDocument source;
    if (!source.load(path)) return platform::tell(platform::text(TEXT_XML_ERROR));
    const platform::XmlElement regions = source.documentElement();
    // A source with fewer than two nodes under its root adds nothing, not even a group.
    if (!regions.firstChild().nextSibling()) return;

    // The path data is copied as text, so the writer's transform has to act through this matrix.
    const platform::XmlElement group =
        svg::Add(m_group, "g", {{"transform", FormatMatrix({1, 0, 0}, {0, 1, 0}, {0, 0, 0})}});
    if (const auto* const actor = dynamic_cast<const CLitActor*>(owner)) {
        CLitMaterial material;
        const int alpha = actor->GetMaterial(material).m_diffuse.m_nAlpha;
        // An alpha of 0 counts as opaque here; 51 gives 0.2.
        group.setAttribute("opacity", svg::Number(alpha ? alpha / 255.0 : 1));
    }
    for (const platform::XmlElement& region : regions) {
        const QString style = region.attribute("style"), data = region.attribute("d");
        if (style.isEmpty() || data.isEmpty()) continue;
        const std::optional<CLitColor> color = ReadRegionColor(style);
        // A colour that can't be read ends the copying, and the regions added so far stay in the
        // document.
        if (!color)
            return platform::tell(platform::text(TEXT_SAVE_FAILED), platform::PromptIcon::None);
        if (!skipBackground || !IsBackgroundShade(*color, background))
            svg::Add(group, "path", {{"style", style}, {"d", data}});
    }
}
