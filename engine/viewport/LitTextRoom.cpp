/*
 * Finds how much smaller the sheet has to be drawn, and how far moved, so that texts of fixed
 * pixel size fit into the window with it. Update measures each text as an anchor in paper units
 * plus margins in pixels, and a judge passed by Note, NoteAsIn, Follow or TakeInAll decides
 * whether it counts as whole. Fit then searches for a scale at which the sheet and the whole texts
 * have room. The texts must have been noted before, as Fit works from m_texts alone.
 */
#include "engine/viewport/LitTextRoom.h"

#include "engine/document/core/LitVornic.h"
#include "engine/viewport/LitCamera.h"
#include "engine/viewport/LitICallouts.h"
#include "engine/viewport/LitIPaper.h"
#include "engine/viewport/LitViewport.h"
#include "engine/viewport/LitViewportManager.h"

#include <QPolygonF>
#include <QStringList>

#include <algorithm>
#include <cmath>

namespace {

/// So many times smaller than without texts the model may get.
constexpr double MOST_ROOM = 2;
/// The same when the user wants to see everything that was seen.
constexpr double MOST_ROOM_FOR_ALL = 64;

// Scales about the origin, so positions grow with sizes. Areas therefore have to be given from the
// middle of the sheet.
QRectF Enlarge(const QRectF& area, double scale) {
    return {area.topLeft() * scale, area.size() * scale};
}

/// In pixels from its middle.
QRectF GetSheet(const CLitViewport& viewport, double scale) {
    const QSizeF paper = viewport.GetPaper()->GetPaperSize();
    return Enlarge({{-paper.width() / 2, -paper.height() / 2}, paper}, scale);
}

/// Pixels in a paper unit when the sheet fills the window.
double GetFullScale(const CLitViewport& viewport, const QSize& window) {
    const QSizeF paper = viewport.GetPaper()->GetPaperSize();
    // The tighter direction decides: paper of 200 by 100 in a window of 800 by 600 gives min(4, 6)
    // = 4.
    return std::min(window.width() / paper.width(), window.height() / paper.height());
}

double GetFullScale(const CLitViewport& viewport) {
    return GetFullScale(viewport, viewport.GetSize());
}

// Compares sizes alone; an area off to one side is brought into the window by the pan that Fit
// returns.
bool HasRoom(const CLitViewport& viewport, const QRectF& area) {
    return area.width() <= viewport.GetSize().width() &&
           area.height() <= viewport.GetSize().height();
}

/// In pixels. Empty when some of it lies behind the eye.
QRectF GetModel(const CLitViewport& viewport) {
    const CLitCamera* const camera = viewport.GetCamera();
    const CLitBBox box = viewport.GetManager()->ComputeSceneBox();
    if (!camera || box.isEmpty()) return {};
    const sglWindow& window = camera->GetFrustum();
    const QSizeF size = viewport.GetSize();
    std::vector<sglVec3f> corners;
    box.GetCorners(corners);
    QPolygonF pixels;
    for (const sglVec3f& corner : corners) {
        const sglVec3f point = camera->GetFrame().PointToLocal(corner);
        // Such a corner has no place in the picture, and dividing by its depth would mirror it or
        // fail. Update then leaves the model out.
        if (camera->IsPerspective() && point.z >= 0) return {};
        const double scale = camera->IsPerspective() ? camera->GetNear() / -point.z : 1;
        // A fraction of the window, 0 to 1 from the upper left corner; the size in pixels comes in
        // at the end.
        pixels << QPointF((point.x * scale - window.left) / (window.right - window.left),
                          (window.top - point.y * scale) / (window.top - window.bottom));
    }
    const QRectF model = pixels.boundingRect();
    return {model.x() * size.width(), model.y() * size.height(), model.width() * size.width(),
            model.height() * size.height()};
}

} // namespace

// A window of 1600 by 900 at a pixel ratio of 2, with zoom 1.5 and no pan, becomes "800 450 1.5 0
// 0". At a ratio of 1, FromText makes 800 by 450 of it.
QString LitWindowRoom::ToText(double pixelRatio) const {
    constexpr int DIGITS = 9;
    if (m_window.isEmpty()) return {};
    QStringList numbers;
    for (const double number :
         {m_window.width() / pixelRatio, m_window.height() / pixelRatio, double(m_shown.m_fZoom),
          double(m_shown.m_pan[0]), double(m_shown.m_pan[1])})
        numbers << QString::number(number, 'g', DIGITS);
    return numbers.join(' ');
}

LitWindowRoom LitWindowRoom::FromText(const QString& text, double pixelRatio) {
    constexpr double LARGEST = 1e5;
    const QStringList parts = text.split(' ');
    std::array<double, 5> numbers{};
    if (std::size_t(parts.size()) != numbers.size()) return {};
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        numbers[i] = parts[qsizetype(i)].toDouble();
        // Written as a negation so that a NaN is turned down, too. A part that is no number reads
        // as 0, which the limits below refuse for the sizes and the zoom.
        if (!(std::abs(numbers[i]) <= LARGEST)) return {};
    }
    const auto [width, height, zoom, x, y] = numbers;
    // The zoom has the range that the public Fit can return.
    if (width < 1 || height < 1 || zoom < 1 || zoom > MOST_ROOM) return {};
    return {(QSizeF(width, height) * pixelRatio).toSize(), {float(zoom), {float(x), float(y)}}};
}

QRectF LitTextRoom::Place::GetBox(double scale) const {
    // An anchor at (10,10) without size and margins of 50 to the right and 20 below take (40,40)
    // to (90,60) at scale 4, but (20,20) to (70,40) at scale 2: the place moves, the size stays.
    return Enlarge(m_anchor, scale) + m_margins;
}

bool LitTextRoom::Place::IsLike(const Place& other, double scale) const {
    constexpr double PIXELS = 2;
    const QRectF box = GetBox(scale), otherBox = other.GetBox(scale);
    const QPointF begin = box.topLeft() - otherBox.topLeft();
    const QPointF end = box.bottomRight() - otherBox.bottomRight();
    return std::max({std::abs(begin.x()), std::abs(begin.y()), std::abs(end.x()),
                     std::abs(end.y())}) < PIXELS;
}

// Rebuilds m_texts from what the viewport shows now. The former map is moved out first, so texts
// that are no longer found are dropped, and an early return leaves nothing noted, for which Fit
// answers with the plain sheet.
template <class Judge>
void LitTextRoom::Update(const CLitViewport& viewport, const Judge& judge) {
    const std::unordered_map<const CLitActor*, Place> former = std::exchange(m_texts, {});
    const CLitVornic* const core = viewport.GetVornic();
    const auto* const callouts = core ? core->GetInterface<CLitICallouts>() : nullptr;
    if (!callouts || !viewport.GetPaper() || !viewport.WasPainted() || LitShowsPaper(viewport))
        return;
    const QRectF sheet = viewport.GetPaper()->GetPaperExtent(viewport);
    // Pixels in a paper unit in the present picture.
    const double scale = sheet.width() / viewport.GetPaper()->GetPaperSize().width();
    const QRectF window({}, viewport.GetSize());
    std::vector<LitSeenText> texts = callouts->FindFreeTexts(viewport);
    const QRectF model = texts.empty() ? QRectF() : GetModel(viewport);
    // Anchor and box are the same, so the model gets no margins and shrinks fully with the sheet.
    if (!model.isEmpty()) texts.push_back({nullptr, model, model});
    for (const LitSeenText& text : texts) {
        const bool isWhole = window.adjusted(-1, -1, 1, 1).contains(text.m_box);
        // A whole text may stick out of the window by the pixel tolerated above; cutting that off
        // keeps it from asking for more room than there is. The model isn't cut, as that would
        // give it margins.
        const QRectF anchor = text.m_anchor,
                     box = isWhole && text.m_pText ? text.m_box & window : text.m_box;
        // With the middle of the sheet at (400,300) and scale 4, an anchor at (480,340) is kept as
        // (20,10).
        const Place place{Enlarge(anchor.translated(-sheet.center()), 1 / scale),
                          {anchor.left() - box.left(), anchor.top() - box.top(),
                           box.right() - anchor.right(), box.bottom() - anchor.bottom()},
                          isWhole};
        const auto known = former.find(text.m_pText);
        m_texts.emplace(text.m_pText,
                        judge(place, known == former.end() ? nullptr : &known->second, scale));
    }
}

void LitTextRoom::Note(const CLitViewport& viewport) {
    Update(viewport, [](const Place& place, const Place* former, double scale) {
        // The former entry outlasts shifts below two pixels, together with its m_bWhole. A text
        // that the window cuts off now thus still counts as whole if it was so when it came to
        // this place.
        return former && former->IsLike(place, scale) ? *former : place;
    });
}

// Places come from the present picture, but wholeness is judged by the former window, rebuilt
// around the middle of the sheet. For the paper of 200 by 100, a window of 800 by 600 with zoom 2
// has scale 4 / 2 = 2, and a pan of 20 puts its middle at 40 pixels. The 2 extra pixels allow for
// rounding, one on each side.
void LitTextRoom::NoteAsIn(const LitWindowRoom& former, const CLitViewport& viewport) {
    Update(viewport, [&](Place place, const Place*, double) {
        const double scale = GetFullScale(viewport, former.m_window) / former.m_shown.m_fZoom;
        const auto [x, y] = former.m_shown.m_pan;
        QRectF window({}, QSizeF(former.m_window) + QSizeF(2, 2));
        window.moveCenter(QPointF(x, y) * scale);
        place.m_bWhole = window.contains(place.GetBox(scale));
        return place;
    });
}

void LitTextRoom::Follow(const CLitViewport& viewport) {
    Update(viewport, [](Place place, const Place* former, double) {
        // Positions are new, wholeness is inherited; a text that wasn't known before starts as not
        // whole.
        place.m_bWhole = former && former->m_bWhole;
        return place;
    });
}

LitSheetPart LitTextRoom::TakeInAll(const CLitViewport& viewport) {
    Update(viewport, [&viewport](Place place, const Place* former, double) {
        const double least = GetFullScale(viewport) / MOST_ROOM;
        // A text that wasn't whole is taken in if it fits together with the sheet at half the full
        // scale. Farther ones would make the model too small.
        place.m_bWhole = (former && former->m_bWhole) ||
                         HasRoom(viewport, GetSheet(viewport, least) | place.GetBox(least));
        return place;
    });
    return Fit(viewport, MOST_ROOM_FOR_ALL);
}

LitSheetPart LitTextRoom::Fit(const CLitViewport& viewport) const {
    return Fit(viewport, MOST_ROOM);
}

LitSheetPart LitTextRoom::Fit(const CLitViewport& viewport, double mostRoom) const {
    constexpr int STEPS = 20;
    // Nothing noted means no demands: zoom 1 and no pan.
    if (m_texts.empty()) return {};
    const auto getExtent = [&](double scale) {
        QRectF extent = GetSheet(viewport, scale);
        for (const auto& [text, place] : m_texts)
            if (place.m_bWhole) extent |= place.GetBox(scale);
        return extent;
    };
    const double full = GetFullScale(viewport);
    // The search keeps `scale` on the side that fits and `tooLarge` on the other. With a full
    // scale of 4 and room for 2, it tries 3; if that fits, 3.5 is next.
    double scale = full / mostRoom, tooLarge = full;
    // If even the smallest scale is too large, shrinking so far gains nothing, and the search
    // starts from the usual limit instead.
    if (!HasRoom(viewport, getExtent(scale))) scale = full / MOST_ROOM;
    // Both ends are now equal, so the steps below change nothing.
    if (HasRoom(viewport, getExtent(full))) scale = full;
    for (int step = 0; step < STEPS; ++step) {
        const double middle = (scale + tooLarge) / 2;
        (HasRoom(viewport, getExtent(middle)) ? scale : tooLarge) = middle;
    }
    // The sheet stays in the middle as far as that goes, and where there is too little room anyway.
    const QRectF extent = getExtent(scale);
    // The pan closest to 0 with which the window, reaching half its length to each side, covers
    // the extent. For -300 to 450 in 800 pixels it lies between 50 and 100, so 50 is taken, which
    // is 25 paper units at scale 2.
    const auto getPan = [scale](double from, double to, double length) {
        if (to - from > length) return 0.0f;
        return float(std::min(std::max(0.0, to - length / 2), from + length / 2) / scale);
    };
    return {float(full / scale),
            {getPan(extent.left(), extent.right(), viewport.GetSize().width()),
             getPan(extent.top(), extent.bottom(), viewport.GetSize().height())}};
}
