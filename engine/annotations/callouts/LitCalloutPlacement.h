#pragma once

#include "engine/annotations/callouts/LitDepthMap.h"
#include "engine/annotations/labels/LitTextAlignment.h"
#include "sgl/sglVec.h"

#include <QMarginsF>
#include <QRectF>

#include <array>
#include <span>
#include <vector>

/// One text that is placed automatically. Points are pixels from the target's top left corner.
struct LitCalloutPlacement {
    LitTextAlignment m_nLayout;
    sglVec2f m_anchorPoint;
    /// Width of the text and height of one of its lines.
    sglVec2f m_size;
    /// Height of the text, in lines.
    float m_fLines = 1;
    /// The result: where the middle of the label goes.
    sglVec2f m_placedPoint{};
};

/// Which point each anchor of a layout has got. Finding it is the costly part of a placement, so it
/// is kept while anchors and points stay.
struct LitCalloutPairing {
    std::vector<sglVec2f> m_anchors, m_points;
    std::vector<std::int32_t> m_pointOfAnchor;
};

/// Texts of a group get equal room. The first group chooses first.
enum LitCalloutGroup : std::uint8_t {
    /// Nothing of the kind has room beside them.
    LIT_WIDE_CALLOUTS,
    LIT_ORDINARY_CALLOUTS,
    LIT_CALLOUT_GROUP_COUNT
};
using LitCalloutPairings =
    std::array<std::array<LitCalloutPairing, LIT_ALIGN_LAYOUT_COUNT>, LIT_CALLOUT_GROUP_COUNT>;

/// Gives every text a point of its layout within the region, one where nothing is drawn and no text
/// of another layout stands while there are such points, and pairs texts and points so that the
/// leaders of a layout's group don't cross. The margins are for what stands beside the labels.
void FindPositions(std::span<LitCalloutPlacement> texts, const QRectF& region, LitDepthMap depth,
                   LitCalloutPairings& pairings, const QMarginsF& margins = {});
