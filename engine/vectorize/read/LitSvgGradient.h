#pragma once

#include "engine/geometry/math/LitBBox.h"

#include <QBrush>
#include <QSizeF>
#include <QXmlStreamAttributes>

#include <map>
#include <memory>

/// The gradients of a drawing as a painter shows them. Elsewhere they are flat colours.
class CLitSvgGradients {
public:
    /// `name` is that of the element, in lower case.
    void Add(const QString& name, const QXmlStreamAttributes& gradient,
             const QGradientStops& stops);
    /// For a shape in a drawing of that size, in the shape's coordinates. Null for an unknown id.
    std::shared_ptr<const QBrush> Make(const QString& id, const QSizeF& drawing,
                                       const CLitBBox& shape) const;

private:
    struct Gradient {
        bool m_bRadial;
        /// What it doesn't state comes from the one that it refers to.
        QXmlStreamAttributes m_attributes;
        QGradientStops m_stops;
    };

    std::map<QString, Gradient> m_gradients;
};
