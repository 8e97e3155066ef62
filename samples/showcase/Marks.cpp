/*
 * Adds curves, redlines and arrows to the showcase scene. AddMark does the common work: it makes
 * the mark, hangs it under the assembly root, gives it anchors and hands it to the scene manager.
 * The functions above it choose the type, the places and the part that holds the anchors, then set
 * properties on the mark they get back. Marks held by the block or the pin need those parts to
 * exist in the Showcase first.
 */
#include "engine/annotations/arrows/LitDrawRLArrowKinds.h"
#include "engine/annotations/arrows/LitRLArrowCircular.h"
#include "engine/annotations/arrows/LitRLArrowCorner.h"
#include "engine/annotations/arrows/LitRLArrowLinear.h"
#include "engine/annotations/curves/LitActorCurvePolylinePathAssociative.h"
#include "engine/annotations/lines/LitDrawPolyline.h"
#include "engine/annotations/redlines/LitDrawRLCircle.h"
#include "engine/annotations/redlines/LitRLCircle.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/anchors/LitPropAnchor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropString.h"
#include "samples/sample/Mesh.h"
#include "samples/sample/Values.h"
#include "samples/showcase/Showcase.h"
#include "sgl/nodes/sglGeode.h"

namespace {

using Real = CLitPropNumerical<float>;

const CLitColor MARK_RED(210, 40, 40), MARK_BLUE(30, 90, 200), MARK_GREEN(20, 140, 70),
    MARK_ORANGE(240, 150, 20);

// A frame at the point with its axes along world X and Y, for marks that lie flat.
CLitFrame MarkAt(const sglVec3f& point) { return {point, {1, 0, 0}, {0, 1, 0}}; }

/// With anchors at these places, on the owner or free. Those of curves move with the curve.
template <class Mark, class Drawable>
LitRef<Mark> AddMark(CLitVornic& core, const QString& name, const std::vector<CLitFrame>& places,
                     CLitKAssyGroup* owner = nullptr) {
    const auto mark = LitMake<Mark>(&core);
    // The object name loses its spaces, so "Cable route" becomes "CableRoute", while Actor.Name
    // below keeps the text as given. The copy is needed because remove changes the string in
    // place.
    mark->CLitObject::SetName(QString(name).remove(u' '));
    mark->SetGeode(MakeAnnotationGeode(sglMake<Drawable>().get()).get());
    core.GetSceneManager()->GetAssyRoot()->AddChild(mark.get());
    SetValue<CLitPropString>(*mark, u"Actor.Name", name);
    // A given owner holds the anchors of any mark. Without one, a polyline curve holds its own
    // anchors, and other marks, such as "Arrow 2", pass null and leave them free.
    CLitModifiable* holder = owner;
    if constexpr (std::is_base_of_v<CLitActorCurvePolyline, Mark>)
        if (!owner) holder = mark.get();
    // Ids count from 0 in the order of the places, and the same id names the anchor's property
    // below, so they must stay unique within a mark.
    std::int32_t id = 0;
    for (const CLitFrame& place : places) {
        const auto anchor = LitMake<CLitAnchor3D>();
        anchor->m_nId = id++;
        anchor->m_bDraggable = true;
        anchor->SetOwner(holder);
        anchor->SetWorldFrame(place);
        mark->AddAnchor(anchor.get());
        mark->AddNeutralProperty(CLitPropAnchor::GetIDOf(anchor->m_nId));
    }
    // Runs once all anchors are in, since the mark takes its shape from them, and before the scene
    // manager takes the mark in.
    mark->UpdateFromAnchors();
    LitActorList taken;
    core.GetSceneManager()->TakeIn({mark.get()}, taken);
    return mark;
}

// Turns the points into flat frames for AddMark, then sets the look shared by all curves here.
// Callers set their own properties afterwards, so they can override these values.
template <class Curve = CLitActorCurvePolyline>
LitRef<Curve> AddCurve(CLitVornic& core, const QString& name, const std::vector<sglVec3f>& points,
                       const CLitColor& color, CLitKAssyGroup* owner = nullptr) {
    std::vector<CLitFrame> places;
    for (const sglVec3f& point : points)
        places.push_back(MarkAt(point));
    const auto curve = AddMark<Curve, CLitDrawPolyline>(core, name, places, owner);
    SetValue<CLitPropColor>(*curve, u"ActorCurve.Line.Color", color);
    SetValue<Real>(*curve, u"ActorCurve.Line.Width", 0.6f);
    SetValue<Real>(*curve, u"ActorCurve.Extremity.Size", 4.0f);
    return curve;
}

void AddCurves(CLitVornic& core, const Showcase& showcase) {
    const auto cable = AddCurve(
        core, "Cable route",
        {{-85, 55, 10}, {-80, -10, 14}, {-30, -60, 10}, {30, -58, 20}, {75, -50, 5}}, MARK_BLUE);
    SetValue<CLitProp<bool>>(*cable, u"ActorCurve.Smooth", true);
    SetValue<CLitProp<bool>>(*cable, u"Text.StayOnTop", false);
    SetValue<CLitProp<bool>>(*cable, u"ActorCurve.UseHiddenStyle", true);
    // The back line is thinner than the 0.6 that AddCurve gives the line itself, and has the same
    // blue.
    SetValue<Real>(*cable, u"ActorCurve.BackLine.Width", 0.4f);
    SetValue<CLitPropColor>(*cable, u"ActorCurve.BackLine.Color", MARK_BLUE);
    SetValue<CLitPropEnum>(*cable, u"ActorCurve.Extremity.Start", LIT_END_ROUND);
    SetValue<CLitPropEnum>(*cable, u"ActorCurve.Extremity.End", LIT_END_BOLD_ARROW);

    const float top = Showcase::HEIGHT;
    // Four corners of a rectangle 24 by 56 on the top of the block. The first corner isn't
    // repeated at the end.
    const auto area =
        AddCurve(core, "Sealing face",
                 {{28, -28, top}, {52, -28, top}, {52, 28, top}, {28, 28, top}}, MARK_GREEN);
    SetValue<CLitProp<bool>>(*area, u"ActorCurve.Fill", true);
    SetValue<CLitPropColor>(*area, u"Actor.Color", MARK_GREEN);
    // The value is one byte, so 70 of 255 lets a little over a quarter of the colour through.
    SetValue<CLitPropUChar>(*area, u"ActorArrow.Bg.Opacity", 70);

    const auto weld = AddCurve(core, "Weld seam", {{-55, 40, 0}, {55, 40, 0}}, MARK_ORANGE);
    SetValue<CLitProp<bool>>(*weld, u"ActorCurve.Motif.Enable", true);
    SetValue<CLitPropEnum>(*weld, u"ActorCurve.Motif.Choice.1", LIT_END_THIN_ARROW);
    SetValue<Real>(*weld, u"ActorCurve.Motif.Size", 3.0f);

    // The ends differ by 40, 40 and 25 along X, Y and Z, so a path that keeps to the world axes
    // has to bend between them.
    const auto supply = AddCurve<CLitActorCurvePolylinePath>(
        core, "Oil supply", {{100, 50, 0}, {60, 10, 25}}, MARK_RED);
    SetValue<CLitPropEnum>(*supply, u"ActorCurvePath.Mode", LIT_PATH_WORLD_AXES);
    SetValue<CLitPropEnum>(*supply, u"ActorCurve.Extremity.End", LIT_END_ARROW);

    // A single place, 10 above the top of the block. The pin holds its anchor, so the curve's own
    // fallback in AddMark doesn't apply.
    const auto lift = AddCurve<CLitActorCurvePolylinePathAssociative>(
        core, "Way of the pin", {{0, 0, top + 10}}, CLitColor(60, 60, 60), showcase.m_pin.get());
    SetValue<CLitProp<bool>>(*lift, u"ActorCurvePath.Full", true);
    SetValue<CLitPropEnum>(*lift, u"ActorCurve.Line.Type", 3u);
}

void AddRedlines(CLitVornic& core, const Showcase& showcase) {
    // X points to -X of the world and Y points up, so their cross product is +Y: the frame faces
    // out of the side at half the depth, and drawing isn't mirrored for someone looking at that
    // side.
    const CLitFrame side({-30, Showcase::DEPTH / 2, 22}, {-1, 0, 0}, {0, 0, 1});
    const auto scratch =
        AddMark<CLitRedline, CLitDrawPolyline>(core, "Scratch", {side}, showcase.m_block.get());
    // Draws 61 points of a widening loop. A full turn is reached at i = 54, where the half width
    // has grown from 14 to about 17.1, so the line misses its start; the last six steps run 40
    // degrees past it.
    for (int i = 0; i <= 60; ++i) {
        const float turn = float(i) * PI / 27;
        GetPolylineDrawable(*scratch)->AddPoint2D((14 + turn / 2) * std::cos(turn),
                                                  7 * std::sin(turn));
    }

    // Half the length and half the depth reach a corner of a block centred on the origin.
    const sglVec3f corner{Showcase::LENGTH / 2, Showcase::DEPTH / 2, Showcase::HEIGHT};
    const auto circle = AddMark<CLitRLCircle, CLitDrawRLCircle>(core, "Circle 1", {MarkAt(corner)},
                                                                showcase.m_block.get());
    SetValue<Real>(*circle, u"Actor.Radius", 10.0f);
    SetValue<Real>(*circle, u"ActorCurve.Line.Width", 0.6f);
    SetValue<CLitPropUChar>(*circle, u"Actor.Alpha", 255);
}

// The look shared by the three arrows. Thickness2 goes through a double property, unlike the float
// sizes around it, and the type has to fit the property behind the key.
void StyleArrow(CLitRLArrow& arrow, const CLitColor& color) {
    SetValue<CLitPropEnum>(arrow, u"ActorArrow.AspectRatio", LIT_SIZING_WORLD);
    SetValue<CLitPropNumerical<double>>(arrow, u"Actor.Thickness2", 5.0);
    SetValue<CLitPropColor>(arrow, u"Actor.Color", color);
    SetValue<CLitPropUChar>(arrow, u"Actor.Alpha", 230);
    SetValue<Real>(arrow, u"ActorArrow.Border.Width", 0.25f);
}

void AddArrows(CLitVornic& core, const Showcase& showcase) {
    // The straight arrow takes two anchors, one on top of the block and one above and outside it;
    // the other two arrows take one.
    const auto push = AddMark<CLitRLArrowLinear, CLitDrawRLArrowLinear>(
        core, "Arrow 1", {MarkAt({-45, -20, Showcase::HEIGHT}), MarkAt({-60, -25, 85})},
        showcase.m_block.get());
    StyleArrow(*push, MARK_RED);
    SetValue<CLitProp<bool>>(*push, u"Actor.Gradient", true);

    // X runs along -Y and Y along +X, which is a quarter turn about Z, so the arrow still lies
    // flat. No owner is given, so its anchor is free.
    const auto slide = AddMark<CLitRLArrowCorner, CLitDrawRLArrowCorner>(
        core, "Arrow 2", {CLitFrame({-72, 55, 0}, {0, -1, 0}, {1, 0, 0})});
    StyleArrow(*slide, MARK_ORANGE);
    SetValue<Real>(*slide, u"Length", 12.0f);
    SetValue<Real>(*slide, u"Actor.Length2", 45.0f);

    // Stands 14 above the block and belongs to the pin, so its anchor is held by the part it
    // describes. The angle makes three quarters of a circle.
    const auto turn = AddMark<CLitRLArrowCircular, CLitDrawRLArrowCircular>(
        core, "Arrow 3", {MarkAt({0, 0, Showcase::HEIGHT + 14})}, showcase.m_pin.get());
    StyleArrow(*turn, MARK_BLUE);
    SetValue<Real>(*turn, u"Actor.Radius", 25.0f);
    SetValue<Real>(*turn, u"Actor.Angle", 270.0f);
    SetValue<CLitProp<bool>>(*turn, u"Actor.Flat", false);
    SetValue<CLitProp<bool>>(*turn, u"Text.StayOnTop", false);
}

} // namespace

// The order of the calls is also the order in which the marks become children of the assembly
// root.
void AddMarks(CLitVornic& core, const Showcase& showcase) {
    AddCurves(core, showcase);
    AddRedlines(core, showcase);
    AddArrows(core, showcase);
}
