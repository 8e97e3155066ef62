/*
 * Keeps the gradients of a drawing by id and turns one into a brush for a given shape. References
 * between gradients are followed only when a brush is made, so all must be added before, in
 * whatever order. The brush's transform puts the gradient on the shape.
 */
#include "engine/vectorize/read/LitSvgGradient.h"

#include "engine/vectorize/LitVectorMesh.h"
#include "engine/vectorize/read/LitSvgGeometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

void CLitSvgGradients::Add(const QString& name, const QXmlStreamAttributes& gradient,
                           const QGradientStops& stops) {
    // The first gradient with an id stays; a later one with the same id is dropped.
    m_gradients.try_emplace(gradient.value("id").toString(),
                            Gradient{name == u"radialgradient", gradient, stops});
}

std::shared_ptr<const QBrush> CLitSvgGradients::Make(const QString& id, const QSizeF& drawing,
                                                     const CLitBBox& shape) const {
    auto found = m_gradients.find(id);
    if (found == m_gradients.end() || shape.isEmpty()) return nullptr;
    const bool isRadial = found->second.m_bRadial;
    QXmlStreamAttributes stated;
    QGradientStops stops;
    // They may refer to each other in a circle.
    for (std::size_t step = 0; step < m_gradients.size() && found != m_gradients.end(); ++step) {
        // A lookup by name finds the first entry, so what the nearer gradient states has to come
        // before what it refers to.
        stated += found->second.m_attributes;
        if (stops.isEmpty()) stops = found->second.m_stops;
        found = m_gradients.find(ReadSvgReference(found->second.m_attributes));
    }
    if (stops.isEmpty()) return nullptr;

    const bool isShare = stated.value("gradientUnits") != u"userSpaceOnUse";
    const QSizeF whole = isShare ? QSizeF(1, 1) : drawing;
    const QXmlStreamAttributes own = ResolveSvgPercentages(stated, whole);
    const auto read = [&own](const char* name, double otherwise) {
        return double(ReadSvgNumber(own.value(name), float(otherwise)));
    };
    QGradient gradient =
        QLinearGradient(read("x1", 0), read("y1", 0), read("x2", whole.width()), read("y2", 0));
    if (isRadial) {
        const double diagonal = std::hypot(whole.width(), whole.height()) / std::numbers::sqrt2;
        const QPointF center(read("cx", whole.width() / 2), read("cy", whole.height() / 2));
        gradient = QRadialGradient(center, read("r", diagonal / 2),
                                   QPointF(read("fx", center.x()), read("fy", center.y())));
    }
    // Of two at one place, which are a sharp border, the toolkit would drop the first.
    constexpr double APART = 1e-6;
    // Each stop moves by its index, capped so that the later ones still fit up to 1: 0.5, 0.5, 1
    // become 0.5, 0.500001, 1, and 1, 1 become 0.999999, 1.
    for (qsizetype i = 0, count = stops.size(); i < count; ++i)
        stops[i].first =
            std::min(stops[i].first + double(i) * APART, 1 - double(count - 1 - i) * APART);
    gradient.setStops(stops);
    const QStringView spread = own.value("spreadMethod");
    if (spread == u"reflect") gradient.setSpread(QGradient::ReflectSpread);
    if (spread == u"repeat") gradient.setSpread(QGradient::RepeatSpread);
    QTransform place = LitToPaintTransform(
        ReadSvgTransform(own.value("gradientTransform")).value_or(sglMatrixf()));
    const sglVec3f size = shape.GetSize();
    // "gradientTransform" acts first, on shares of the shape, which are then stretched to its box:
    // with a left edge at 10 and a width of 40, x = 0.5 lands at 30.
    if (isShare) place *= QTransform(size.x, 0, 0, size.y, shape.min.x, shape.min.y);
    const auto brush = std::make_shared<QBrush>(gradient);
    brush->setTransform(place);
    return brush;
}
