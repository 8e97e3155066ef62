/*
 * Equips the finished motor with a cutting plane, notes, named views, a camera film and a
 * clickable hot spot. AddViews first makes the plane and the notes, then hands them to the
 * photographer's views, which pick the objects to show, ghost or hide. The times are those of the
 * takedown animation, and the hot spot finds its view by name, so both have to be kept in step by
 * hand.
 */
#include "engine/actors/cutting/LitCuttingPlane.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/scene/actor/LitActor.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropIDServer.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "samples/sample/GearMotor.h"
#include "samples/sample/HotSpots.h"
#include "samples/sample/Notes.h"
#include "samples/sample/Photographer.h"
#include "samples/sample/Values.h"

#include <initializer_list>

namespace {

using Nodes = std::vector<GearMotor::Node>;

// Puts lists end to end, keeping order and duplicates. Single parts need braces of their own to
// count as a list, as with the plate and the output seal below.
Nodes Join(std::initializer_list<Nodes> lists) {
    Nodes all;
    for (const Nodes& list : lists)
        all.insert(all.end(), list.begin(), list.end());
    return all;
}

/// Upright through the axis of the shafts. It is hidden until a view shows it.
LitRef<CLitCuttingPlane> AddLengthwisePlane(CLitVornic& core) {
    const LitRef<CLitCuttingPlane> plane = CLitCuttingPlane::Create(core);
    plane->SetName(QStringLiteral("CuttingPlane1"));
    core.GetSceneManager()->GetAssyRoot()->AddChild(plane.get());
    // The frame is set directly, not through SetValue, so the location must be made a value of
    // rest by hand in the next line. For the other properties SetValue does this itself.
    plane->SetLocalFrame(CLitFrame({}, {1, 0, 0}, {0, 0, 1}));
    plane->AddNeutralProperty(CLitPropIDServer::Instance().GetID(u"Actor.Location"));
    SetValue<CLitPropString>(*plane, u"Actor.Name", QStringLiteral("Cutting plane 1"));
    SetValue<CLitPropColor>(*plane, u"Actor.Color", CLitColor(90, 140, 210));
    SetValue<CLitPropUChar>(*plane, u"Actor.Alpha", 16);
    SetValue<CLitPropColor>(*plane, u"CuttingPlane.Capping.Color", CLitColor(235, 170, 90));
    SetValue<CLitProp<bool>>(*plane, u"CuttingPlane.Capping.ActorColor", true);
    SetValue<CLitPropNumerical<std::uint32_t>>(*plane, u"CuttingPlane.Hatch", 200);
    SetValue<CLitPropUChar>(*plane, u"CuttingPlane.CuttingLineThickness", 1);
    LitActorList taken;
    // The plane is handed over once it is in the tree and has its values, the same order that
    // Surveyor keeps for measurements.
    core.GetSceneManager()->TakeIn({plane.get()}, taken);
    // Hiding takes both calls: one sets the mode in the viewport manager, the other the state of
    // the plane itself.
    core.GetViewportManager()->SetActorVisibilityMode(plane.get(), LIT_MODE_HIDDEN);
    plane->SetVisibilityState(LIT_INVISIBLE, false);
    return plane;
}

} // namespace

void AddViews(CLitVornic& core, const GearMotor& motor) {
    // At 595 the planet bushes have made the last move of their chapter, and the next one begins
    // at 600. At 960 all moves are over, the last ending at 955. If the takedown is timed anew,
    // these and the times of the film must follow.
    constexpr int STAGE_APART = 595, ALL_APART = 960;
    const Nodes gears = Join({{motor.m_sunGear, motor.m_planetStage, motor.m_ringGear}});
    // These are ghosted in the view of the inside. The screws, bolts, plate and output seal are
    // hidden there instead.
    const Nodes shells{motor.m_housing,   motor.m_endShield, motor.m_fanCover,
                       motor.m_motorSide, motor.m_ringGear,  motor.m_outputHousing,
                       motor.m_clearCover};
    // Shared by the still views and the film, so that the film begins on the side of "Whole
    // machine" and ends on that of "All parts".
    constexpr sglVec3f front{0.8f, 1, 0.6f}, along{0.45f, 1, 0.4f};
    Photographer photographer(core);
    const LitRef<CLitCuttingPlane> plane = AddLengthwisePlane(core);
    Notes notes(core);
    // The texts name properties instead of repeating values; Meta.PartNumber is the one that
    // Workshop sets on each part. The ratio, however, is plain text: it holds while the ring has
    // three times the teeth of the sun, and does not follow a change of the gears.
    const std::vector gearLabels{
        notes.AddLabel(motor.m_key, QStringLiteral("$(Meta.PartNumber)"), {0, 1, 0}, {0, 14, -32}),
        notes.AddLabel(motor.m_planetGears[0], QStringLiteral("$(Actor.Name)\n$(Meta.PartNumber)"),
                       {1, 0.5f, 0.3f}, {0, 14, 34}),
        notes.AddLabel(motor.m_ringGear, QStringLiteral("$(Actor.Name)\nFixed: ratio 4:1"),
                       {1, -0.5f, 0.5f}, {0, -50, 12})};
    CLitActor* const glandLabel =
        notes.AddLabel(motor.m_cableGland, QStringLiteral("$(Meta.PartNumber)\nTighten to 4 Nm"),
                       {0.3f, -1, 0.8f}, {-6, 0, 12});
    const std::vector<CLitActor*> dimensions = notes.AddMainDimensions(motor);
    // The callouts are added at the time and for the side of the "All parts" view that shows them.
    // The labels and dimensions above are made before this step.
    photographer.GoTo(ALL_APART);
    const std::vector<CLitActor*> callouts = notes.AddCallouts(photographer.GetParts(), along);

    // The fields of a view must be named in the order in which its struct declares them, or the
    // call won't compile.
    photographer.Take({.m_name = "Whole machine", .m_side = front});
    photographer.Take({.m_name = "Inside",
                       .m_side = {0.5f, 1, 0.35f},
                       .m_ghosts = shells,
                       .m_hidden = Join({motor.m_coverScrews,
                                         motor.m_housingBolts,
                                         motor.m_tieBolts,
                                         {motor.m_plate, motor.m_outputSeal}})});
    // The rotor is shown along with the gears but is not part of the subject.
    photographer.Take({.m_name = "Gear train",
                       .m_side = {1, 0.45f, 0.35f},
                       .m_subject = gears,
                       .m_shown = Join({gears, {motor.m_rotor}}),
                       .m_notes = gearLabels});
    photographer.Take({.m_name = "Planet stage",
                       .m_side = {0.6f, 1, 0.5f},
                       .m_nTime = STAGE_APART,
                       .m_subject = {motor.m_planetStage},
                       .m_shown = {motor.m_planetStage}});
    // The lid and its screws are hidden here, as this view names no time at which they are taken
    // off. The name is also the target of the hot spot below.
    photographer.Take({.m_name = "Terminal box",
                       .m_side = {0.5f, 0.8f, 1},
                       .m_subject = {motor.m_terminalBox},
                       .m_hidden = Join({{motor.m_terminalLid}, motor.m_lidScrews}),
                       .m_notes = {glandLabel}});
    photographer.Take(
        {.m_name = "All parts", .m_side = along, .m_nTime = ALL_APART, .m_notes = callouts});
    // The only view that is given the cutting plane.
    photographer.Take(
        {.m_name = "Section", .m_side = {0.3f, 1, 0.3f}, .m_pCuttingPlane = plane.get()});
    photographer.Take({.m_name = "Dimensions", .m_side = {0.35f, 1, 0.15f}, .m_notes = dimensions});
    // The camera draws back before the parts need the room.
    photographer.Film({{0, front, 0},
                       {240, front, 0},
                       {310, front, 345},
                       {385, front, 390},
                       {435, front, 445},
                       {630, front, 645},
                       {690, along, 765},
                       {820, along, 815},
                       {860, along, ALL_APART}});
    // Comes after the last view and the film have been given.
    photographer.Finish();
    // The link repeats the name of the view letter by letter, so renaming one means renaming the
    // other. Both the lid and the cable gland carry the hot spot.
    AddHotSpot(core, QStringLiteral("Wiring"), QStringLiteral("Click to open the terminal box"),
               QStringLiteral("view://Terminal box"),
               {motor.m_terminalLid.get(), motor.m_cableGland.get()});
}
