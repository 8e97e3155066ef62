/*
 * Pushes a new actor together with its fade-in as one composite command, and works out where new
 * things go. LitPlaceSideBySide builds a grid from two calls of Arrange, one for the columns and
 * one for the rows, and LitGetSeenRoom finds a room for such a grid.
 */
#include "engine/interaction/LitAddAnnotation.h"

#include "engine/commands/edit/LitCmdChangeActors.h"
#include "engine/commands/history/LitCmdComposite.h"
#include "engine/commands/history/LitCommandManager.h"
#include "engine/commands/views/LitCmdFade.h"
#include "engine/document/core/LitVornic.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"

#include <algorithm>
#include <array>
#include <cmath>

// The actor must belong to a document already, as its history takes the step.
void AddAnnotationWithFade(CLitActor& actor, bool joinsLastStep) {
    CLitVornic& core = *actor.GetVornic();
    const auto step = LitMake<CLitCmdComposite>();
    step->SetChained(joinsLastStep);
    const auto add = LitMake<CLitCmdChangeActors>(&core);
    add->AddActors({&actor});
    step->AddCommand(add);
    actor.CaptureNeutralSet();
    AppendFadeIn(*step, core, std::array{&actor}, false);
    core.GetCommandManager()->PushCommand(step);
    core.RedrawAll();
}

namespace {

/// Places along one axis.
struct Line {
    double m_start, m_step;
};

// Three things of length 50 around 100 in a room from 0 to 400 get the step 55 and start at 45,
// 100 and 155. In a room of 120 only 70 is free: the step shrinks to 35, and they start at 0, 35
// and 70.
Line Arrange(std::size_t count, double place, double length, double room, double roomLength) {
    constexpr double STEP = 1.1; // of the length
    const double gaps = count > 1 ? double(count - 1) : 0;
    const double free = std::max(roomLength - length, 0.0);
    const double step = gaps > 0 ? std::min(STEP * length, free / gaps) : 0;
    // The last start from which the whole row still ends inside the room.
    const double end = room + free - gaps * step;
    return {std::max(std::min(place - gaps * step / 2, end), room), step};
}

} // namespace

std::vector<QRectF> LitPlaceSideBySide(const QRectF& place, std::size_t count, const QRectF& room) {
    // Five things make 3 columns and 2 rows. Without things there are no columns, and the rows
    // can't be divided by them.
    const auto columns = std::size_t(std::ceil(std::sqrt(double(count))));
    const std::size_t rows = count > 0 ? (count + columns - 1) / columns : 0;
    const Line across = Arrange(columns, place.left(), place.width(), room.left(), room.width());
    const Line down = Arrange(rows, place.top(), place.height(), room.top(), room.height());
    std::vector<QRectF> places;
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t row = i / columns, column = i % columns;
        places.emplace_back(QPointF(across.m_start + double(column) * across.m_step,
                                    down.m_start + double(row) * down.m_step),
                            place.size());
    }
    return places;
}

QRectF LitGetSeenRoom(const CLitViewport& viewport, const QSizeF& size) {
    const QRectF window({}, viewport.GetSize());
    if (!viewport.GetPaper()) return window;
    // A visible part that can't hold a single thing gives way to the whole sheet.
    const QRectF sheet = viewport.GetPaper()->GetPaperExtent(viewport), seen = sheet & window;
    return seen.width() < size.width() || seen.height() < size.height() ? sheet : seen;
}
