#include "sgl/draw/sglCullDrawablePool.h"

#include "sgl/draw/sglCapabilities.h"
#include "sgl/draw/sglDepthSplit.h"
#include "sgl/draw/sglDrawTogether.h"
#include "sgl/draw/sglEntryPoints.h"
#include "sgl/draw/sglFrameStats.h"
#include "sgl/geosets/sglDrawable.h"
#include "sgl/state/sglMaterial.h"
#include "sgl/state/sglStateCache.h"
#include "sgl/state/sglStateTable.h"
#include "sgl/state/sglTransformStatelet.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <tuple>

bool sgl::s_draw_unsorted = true;
bool sgl::s_draw_sorted = true;
bool (*sgl::s_draw_interrupt_test)() = nullptr;
void (*sgl::s_after_unsorted_hook)(void* data) = nullptr;
void* sgl::s_after_unsorted_hook_data = nullptr;

namespace {

const sglStatelet& stateletOf(const sglDrawItem& item, int type) {
    return type == sglStateletType::Transform ? *item.transform : *item.table->statelets[type];
}

/// Equal for interchangeable statelets. Addresses come after all indices.
std::uintptr_t groupOf(const sglStatelet& statelet) {
    return statelet.getIndex() == sglStatelet::UniqueIndex
               ? reinterpret_cast<std::uintptr_t>(&statelet)
               : std::uintptr_t(statelet.getIndex());
}

/// Thinner surfaces look nearly the same in any order, and cost less without one.
bool coversOthers(const sglDrawItem& item) {
    constexpr float LEAST_OPACITY = 0.3f;
    return item.drawable->getPrimitiveClass() == SGL_POLYGONS &&
           item.table->get<sglMaterial>(sglStateletType::Material).getAlpha() >= LEAST_OPACITY;
}

/// Broken matrices and bounds give no number, and still need a place in the order.
float getNumber(float value) { return std::isnan(value) ? 0 : value; }

/// What is new among the next items gets its buffers together.
template <typename Iterator>
void prepareFrom(Iterator item, Iterator end, sglStateCache& cache) {
    constexpr std::size_t LOOK_AHEAD = 512;
    std::vector<sglGeoDrawer::Coming> coming;
    for (std::size_t i = 0; i < LOOK_AHEAD && item != end; ++i, ++item)
        if (cache.needsPreparing(*item)) coming.push_back({item->drawable, item->stateSet});
    cache.prepare(coming);
}

/// Draws items until the time is up. That is asked about twenty times a list, and every fifty
/// drawables in long ones.
template <typename Items, typename Draw>
void drawInTime(const Items& items, sglStateCache& cache, Draw draw) {
    const std::size_t pause = std::min<std::size_t>(items.size() / 20, 50);
    std::size_t counter = 0;
    for (auto item = items.begin(); item != items.end(); ++item) {
        if (counter == 0 && sgl::s_draw_interrupt_test && sgl::s_draw_interrupt_test()) return;
        if (cache.needsPreparing(*item)) prepareFrom(item, items.end(), cache);
        draw(*item);
        counter = counter > pause ? 0 : counter + 1;
    }
}

} // namespace

void sglCullDrawablePool::setSortTypes(std::vector<int> types) {
    // These two put a drawable into the lists by distance.
    std::erase(types, sglStateletType::Transparency);
    std::erase(types, sglStateletType::OcclusionCull);
    m_sortTypes = std::move(types);
    clear();
}

void sglCullDrawablePool::clear() {
    m_grouped.clear();
    m_front.clear();
    m_back.clear();
    m_groupedSorted = m_depthSorted = true;
}

void sglCullDrawablePool::addGrouped(const sglDrawItem& item) {
    if (!sgl::s_draw_unsorted) return;
    const std::uintptr_t group =
        m_sortTypes.empty() ? 0 : groupOf(stateletOf(item, m_sortTypes.front()));
    // Mostly the traversal meets the groups one after the other, and nothing is left to sort.
    if (m_sortTypes.size() > 1 || (!m_grouped.empty() && group < m_grouped.back().group))
        m_groupedSorted = false;
    m_grouped.push_back({item, group, std::uint32_t(m_grouped.size())});
}

void sglCullDrawablePool::addByDistance(const sglDrawItem& item, bool backToFront,
                                        const sglVec3f& place) {
    if (!sgl::s_draw_sorted) return;
    const sglBoxBound& box = item.drawable->getLastBound();
    const sglVec3f size = box.max - box.min;
    auto& items = backToFront ? m_back : m_front;
    items.push_back({item, item.drawable->sortsLast(), getNumber(-place.z),
                     getNumber(size.dot(size)), getNumber(place.x), getNumber(place.y),
                     std::uint32_t(items.size())});
    m_depthSorted = false;
}

bool sglCullDrawablePool::isBefore(const GroupedItem& a, const GroupedItem& b) const {
    if (a.group != b.group) return a.group < b.group;
    for (std::size_t i = 1; i < m_sortTypes.size(); ++i) {
        const std::uintptr_t groupA = groupOf(stateletOf(a, m_sortTypes[i]));
        const std::uintptr_t groupB = groupOf(stateletOf(b, m_sortTypes[i]));
        if (groupA != groupB) return groupA < groupB;
    }
    return a.order < b.order;
}

void sglCullDrawablePool::sortBack() {
    std::sort(m_back.begin(), m_back.end(), [](const auto& a, const auto& b) {
        return a.isLast != b.isLast ? b.isLast : a.distance > b.distance;
    });
    // Where parts lie around the same middle, rounding would give another order with each turn of
    // the model. The smaller ones lie within the others, before their far sides.
    constexpr float ROUNDING = 5e-5f;
    for (auto first = m_back.begin(); first != m_back.end();) {
        const float last = first->distance - std::abs(first->distance) * ROUNDING;
        const auto next = std::find_if(first + 1, m_back.end(), [&](const auto& item) {
            return item.isLast != first->isLast || item.distance < last;
        });
        std::sort(first, next, [](const auto& a, const auto& b) {
            // Hidden parts that come back stand elsewhere among the others.
            return std::tuple(b.size, a.x, a.y, a.order) < std::tuple(a.size, b.x, b.y, b.order);
        });
        first = next;
    }
}

void sglCullDrawablePool::sort() {
    if (!m_groupedSorted)
        std::sort(m_grouped.begin(), m_grouped.end(),
                  [this](const auto& a, const auto& b) { return isBefore(a, b); });
    if (!m_depthSorted) {
        std::sort(m_front.begin(), m_front.end(),
                  [](const auto& a, const auto& b) { return a.distance < b.distance; });
        sortBack();
    }
    m_groupedSorted = m_depthSorted = true;
}

const sglDrawItem* sglCullDrawablePool::getFirst() const {
    if (!m_grouped.empty()) return &m_grouped.front();
    if (!m_front.empty()) return &m_front.front();
    return m_back.empty() ? nullptr : &m_back.front();
}

void sglCullDrawablePool::draw(sglStateCache& cache) {
    m_numOccluded = 0;
    std::optional<sglDrawTogether> together;
    // These hooks change the state for each drawable.
    if (!sgl::s_pre_draw_hook && !sgl::s_post_draw_hook) together.emplace();
    const sglStateTable* table = nullptr;
    const auto drawItem = [&](const sglDrawItem& item) {
        if (together) together->begin(*item.drawable, item.table == table);
        table = item.table;
        cache.apply(*item.table, *item.transform);
        cache.draw(item);
    };
    const auto drawByDistance = [&](const sglDrawItem& item) {
        if (item.table->occlusionTested && sgl::s_occlusion_test) {
            sglDrawTogether::flush();
            m_numOccluded += !drawUnlessHidden(item, cache);
        } else {
            drawItem(item);
        }
    };
    const auto flush = [&cache] {
        sglDrawTogether::flush();
        cache.flush();
    };
    // Surfaces that one can see through lie around and in each other, so that no order of them is
    // right everywhere. What is seen first covers the most: it comes last in each pixel.
    const bool splits = sgl::s_depth_target && std::ranges::any_of(m_back, coversOthers) &&
                        sgl::s_depth_target->begin();
    unsigned nearest = 0;
    if (splits) {
        cache.setDepthsOnly(true);
        drawInTime(m_back, cache, [&](const sglDrawItem& item) {
            if (coversOthers(item)) drawItem(item);
        });
        flush();
        nearest = sgl::s_depth_target->end();
        cache.setDepthsOnly(false);
    }

    drawInTime(m_grouped, cache, drawItem);
    if (sgl::s_after_unsorted_hook) {
        flush();
        sgl::s_after_unsorted_hook(sgl::s_after_unsorted_hook_data);
    }
    drawInTime(m_front, cache, drawByDistance);
    if (!splits) return drawInTime(m_back, cache, drawByDistance);
    flush();
    sglDepthSplit split(nearest);
    cache.announceSurface();
    for (const bool behind : {true, false}) {
        split.keepBehind(behind);
        drawInTime(m_back, cache, [&](const sglDrawItem& item) {
            // Texts and the like draw themselves in a way of their own.
            const bool isWhole = item.drawable->getPrimitiveClass() == SGL_OTHER_PRIMITIVES;
            if (isWhole && behind) return;
            if (sglDepthSplit::isActive() == isWhole) {
                flush();
                split.setOn(!isWhole);
            }
            drawByDistance(item);
        });
        flush();
    }
}

void sglCullDrawablePool::accumulateStatistics(sglFrameStats& stats) const {
    const sglDrawItem* previous = nullptr;
    const auto add = [&](const auto& items) {
        for (const sglDrawItem& item : items) {
            stats.addItem(item, previous);
            previous = &item;
        }
    };
    add(m_grouped);
    add(m_front);
    add(m_back);
    stats.depthSortedSets += float(m_front.size() + m_back.size());
    stats.occludedSets += float(m_numOccluded);
}

/// Draws the box unseen, and the drawable when something of the box isn't hidden.
bool sglCullDrawablePool::drawUnlessHidden(const sglDrawItem& item, sglStateCache& cache) {
    cache.apply(*item.table, *item.transform);
    cache.flush();
    GLuint query = 0;
    sgl::glGenQueries(1, &query);
    glPushAttrib(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_ENABLE_BIT | GL_POLYGON_BIT);
    glDisable(GL_CULL_FACE);
    glDisable(GL_ALPHA_TEST);
    glDisable(GL_POLYGON_STIPPLE);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glDepthMask(GL_FALSE);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    sgl::glBeginQuery(GL_SAMPLES_PASSED, query);
    item.drawable->getLastBound().drawSolid();
    sgl::glEndQuery(GL_SAMPLES_PASSED);
    glPopAttrib();
    GLuint samples = 0;
    sgl::glGetQueryObjectuiv(query, GL_QUERY_RESULT, &samples);
    sgl::glDeleteQueries(1, &query);
    if (samples) cache.draw(item);
    return samples;
}
