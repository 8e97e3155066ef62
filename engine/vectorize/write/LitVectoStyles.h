#pragma once

#include "engine/geometry/mesh/LitFilledPolygon.h"
#include "Fennix/values/LitColor.h"
#include "sgl/sglVec.h"

#include <QString>

#include <optional>
#include <vector>

/// The stroke of a line, as a writer receives it.
struct CLitVectoLineStyle {
    /// Between these lie the kinds 1 to 6 of ClassifyStipplePattern.
    static constexpr int SOLID = 0, DASH_ARRAY = -1;

    CLitColor m_color{0, 0, 0};
    float m_fWidth = 1;
    int m_nDashKind = SOLID;
    /// Dashes and gaps in turn, for DASH_ARRAY.
    std::vector<float> m_dashes = {};
};

/// The inside and the border of a closed shape; each may be absent.
struct LitVectoPaint {
    std::optional<CLitColor> m_fill = {};
    std::optional<CLitVectoLineStyle> m_stroke = {};
    LitFillRule m_fillRule = LitFillRule::LIT_ODD;
};

/// One line of text, as a writer receives it.
struct LitVectoText {
    /// The left end of the base line.
    sglVec3f m_position;
    QString m_text;
    CLitColor m_color{0, 0, 0};
    /// Used only when the text can't be fitted to the target width.
    float m_fFontSize = 8;
    QString m_family = {};
    bool m_bBold = false;
    bool m_bItalic = false;
    float m_fTargetWidth = 0;
    /// How words of both directions follow each other.
    bool m_bRightToLeft = false;
};

/// A group that a writer opens.
struct CLitVectoGroupInfo {
    QString m_name = {};
    /// Of a line of the bill of materials, its identifier.
    QString m_key = {};
    QString m_id = {};
    QString m_class = {};
    std::optional<sglVec3f> m_offset = {};
    /// For lines in the group that have none of their own.
    std::optional<CLitVectoLineStyle> m_lineStyle = {};
    bool m_bVisible = true;
    std::optional<float> m_opacity = {};
    std::optional<float> m_scale = {};
};
