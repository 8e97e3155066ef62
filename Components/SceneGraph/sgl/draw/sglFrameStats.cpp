/*
 * Sums up what was drawn and in which state, then averages it over frames and prints it. addItem
 * is called for each drawn item in drawing order, because transforms and state changes are found
 * by comparing neighbours. Nothing here counts the frames: the caller has to raise that number
 * before average can have an effect.
 */
#include "sgl/draw/sglFrameStats.h"

#include "sgl/draw/sglDrawItem.h"
#include "sgl/state/sglLighting.h"
#include "sgl/state/sglStateTable.h"
#include "sgl/text/sglTexturedTextSet.h"
#include "sgl/texture/sglMultiTextureStatelet.h"
#include "sgl/texture/sglTexture.h"

#include <ostream>

namespace {

struct StatsLine {
    const char* label;
    float sglFrameStats::*counter;
};

// Both average and print go through this table, so a counter added here is divided and shown
// without further code. The lights are handled apart, since they share a printed line.
constexpr StatsLine STATS_LINES[] = {
    {"# transforms", &sglFrameStats::transforms},
    {"# state changes", &sglFrameStats::stateChanges},
    {"# total gsets", &sglFrameStats::totalSets},
    {"# dlisted gsets", &sglFrameStats::listedSets},
    {"# depth sorted gsets", &sglFrameStats::depthSortedSets},
    {"# occlusion enabled gsets", &sglFrameStats::occlusionTestedSets},
    {"# occluded gsets", &sglFrameStats::occludedSets},
    {"# lit gsets", &sglFrameStats::litSets},
    {"# textured gsets", &sglFrameStats::texturedSets},
    {"# textures", &sglFrameStats::textures},
    {"ideal texture memory (bytes) ", &sglFrameStats::idealTextureMemory},
    {"likely texture memory (bytes)", &sglFrameStats::likelyTextureMemory},
    {"# text strings", &sglFrameStats::textStrings}};

} // namespace

void sglFrameStats::addItem(const sglDrawItem& item, const sglDrawItem* previous) {
    item.drawable->accumulateStatistics(*this);
    totalSets += 1;
    // Compared by address: items with the transforms A, A, B count two. The first item counts as a
    // change here, but not among the state changes below.
    if (!previous || previous->transform != item.transform) transforms += 1;
    if (item.stateSet->getDisplayListId()) listedSets += 1;
    if (item.table->occlusionTested) occlusionTestedSets += 1;
    if (item.table->get<sglLighting>(sglStateletType::Lighting).isOn()) litSets += 1;
    if (dynamic_cast<const sglTexturedTextSet*>(item.drawable)) textStrings += 1;

    for (std::size_t type = 0; type < item.table->statelets.size(); ++type) {
        const sglStatelet* statelet = item.table->statelets[type];
        // Has to come before the unwrapping below, since the previous table holds wrappers too.
        // Different objects count as a change even if their values are equal.
        if (previous && previous->table->statelets[type] != statelet) stateChanges += 1;
        if (const auto* const wrapper = dynamic_cast<const sglMultiTextureStatelet*>(statelet))
            statelet = wrapper->getStatelet();
        const auto* const texture = dynamic_cast<const sglTexture*>(statelet);
        if (!texture || !texture->isValid()) continue;
        // Counted for each texture, so a drawable with two valid ones adds 2.
        texturedSets += 1;
        addTexture(const_cast<sglTexture&>(*texture));
    }
}

void sglFrameStats::addTexture(sglTexture& texture) {
    // The set knows textures by address only and doesn't own them.
    if (!m_texturesSeen.insert(&texture).second) return;
    textures += 1;
    idealTextureMemory += float(texture.estimateMemorySize());
    likelyTextureMemory += float(texture.getInternalSize());
}

void sglFrameStats::average() {
    // Avoids a division by zero and leaves the sums as they are.
    if (frames <= 0) return;
    for (const StatsLine& line : STATS_LINES)
        this->*line.counter /= frames;
    lightsUsed /= frames;
    lightsDesired /= frames;
    for (Geometry& row : geometry)
        row = {row.sets / frames, row.primitives / frames, row.vertices / frames,
               row.triangles / frames};
    // The numbers now stand for one frame: 200 sets in 4 frames have become 50, and a second call
    // would divide by 1. Textures seen before count anew from here on.
    frames = 1;
    m_texturesSeen.clear();
}

void sglFrameStats::print(std::ostream& stream, const std::string& indent) const {
    stream << indent << "# frames = " << frames << '\n'
           << indent << "# lights (used/desired) = " << lightsUsed << '/' << lightsDesired << '\n';
    for (const StatsLine& line : STATS_LINES)
        stream << indent << line.label << " = " << this->*line.counter << '\n';
    stream << indent << "gsets\tprims\tverts\ttris\ttype\n"
           << indent << "-----\t-----\t-----\t----\t----\n";
    // Kinds with no sets, primitives or vertices are left out, to keep the table short.
    for (int kind = 0; kind < SGL_NUM_GEO_KINDS; ++kind)
        if (const Geometry& row = geometry[std::size_t(kind)];
            row.sets != 0 || row.primitives != 0 || row.vertices != 0)
            stream << indent << row.sets << '\t' << row.primitives << '\t' << row.vertices << '\t'
                   << row.triangles << '\t' << getKindName(kind) << '\n';
}
