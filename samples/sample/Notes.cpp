/*
 * Builds the notes that views of the motor can show: numbered callouts, free labels and main
 * dimensions. Callouts and labels take the same path: the text gets its geode, Attach hooks it to
 * the outermost vertex of a part, the caller sets contents and colours, and Enter records that
 * state and hides the text. Enter therefore has to come last. Dimensions go through a Surveyor
 * instead, which receives faces picked by coordinates along the motor's x axis. Each public method
 * returns raw pointers, so that the caller can show the notes later.
 */
#include "samples/sample/Notes.h"

#include "engine/annotations/callouts/LitCallout.h"
#include "engine/annotations/callouts/LitCalloutManager.h"
#include "engine/annotations/labels/LitDrawTextToCofG.h"
#include "engine/annotations/text/LitTextMultiplePoints.h"
#include "engine/bom/LitKBOMManager.h"
#include "engine/document/core/LitVornic.h"
#include "engine/document/scenemanager/LitSceneManager.h"
#include "engine/geometry/mesh/LitGeoSetArrays.h"
#include "engine/measurements/arcs/LitQuotationDiameter.h"
#include "engine/measurements/distances/LitQuotationPlanes.h"
#include "engine/scene/anchors/LitAnchor.h"
#include "engine/scene/drawn/LitPub.h"
#include "engine/scene/group/LitKAssyRoot.h"
#include "engine/selection/LitFamily.h"
#include "engine/viewport/LitViewportManager.h"
#include "Fennix/property/LitPropColor.h"
#include "Fennix/property/LitPropEnum.h"
#include "Fennix/property/LitPropNumerical.h"
#include "Fennix/property/LitPropString.h"
#include "Fennix/property/LitPropVect.h"
#include "samples/sample/Surveyor.h"
#include "samples/sample/Values.h"
#include "sgl/nodes/sglGeode.h"

#include <limits>
#include <set>

namespace {

/// In the part's coordinates; the direction is in the world's.
sglVec3f FindFarthestVertex(const CLitActor& part, const sglVec3f& direction) {
    // Turning the direction once into the part's frame saves turning each vertex into the world's;
    // the result then needs no conversion for the anchor either.
    const sglVec3f along = part.GetWorldFrame().VectorToLocal(direction);
    sglVec3f farthest;
    // Not min(), which is the smallest positive float: a part whose vertices all lie on the
    // negative side would then yield none.
    float reach = std::numeric_limits<float>::lowest();
    for (const auto& drawable : part.GetDrawables()) {
        const auto& set = dynamic_cast<const sglGeoSet&>(*drawable);
        for (std::size_t i = 0, count = geoset::CountVertices(set); i < count; ++i) {
            const sglVec3f vertex = set.getVertices().getPoint<float>(i);
            // With `<=` the first of several equally far vertices wins: of reaches 3, 5 and 5, the
            // second vertex is kept.
            if (vertex.dot(along) <= reach) continue;
            reach = vertex.dot(along);
            farthest = vertex;
        }
    }
    return farthest;
}

} // namespace

void Notes::Attach(CLitText& text, CLitActor& part, const sglVec3f& side, const QString& name) {
    // The counter runs on through callouts and labels alike, so internal names are unique within
    // one Notes object; the display name needn't be.
    text.SetName(QStringLiteral("Text%1").arg(++m_nTexts));
    // The text becomes a child of the root, not of the part; what ties it to the part is the
    // anchor's owner.
    m_core.GetSceneManager()->GetAssyRoot()->AddChild(&text);
    text.SetDisplayName(name);
    const auto anchor = LitMake<CLitAnchor3D>();
    anchor->m_nId = LIT_ANCHOR_TARGET;
    anchor->m_bDraggable = true;
    anchor->SetOwner(&part);
    // The origin is in the coordinates of the owner set just before, which is what
    // FindFarthestVertex returns.
    anchor->SetOrigin(FindFarthestVertex(part, side));
    text.AddAnchor(anchor.get());
    text.UpdateFromAnchors();
    SetValue<CLitPropEnum>(text, u"Text.DrawAnchor", LIT_ATTACH_SIMPLE);
}

void Notes::Enter(CLitText& text) {
    // Properties set after this call would be missing from the neutral set, so callers finish the
    // text first.
    text.CaptureNeutralSet();
    LitActorList taken;
    m_core.GetSceneManager()->TakeIn({&text}, taken);
    m_core.GetViewportManager()->SetActorVisibilityMode(&text, LIT_MODE_HIDDEN);
    text.SetVisibilityState(LIT_INVISIBLE, false);
}

std::vector<CLitActor*> Notes::AddCallouts(const std::vector<CLitActor*>& parts,
                                           const sglVec3f& side) {
    m_core.GetCalloutManager()->SetCalloutAutoSize(true);
    std::vector<CLitActor*> callouts;
    std::set<QString> numbered;
    for (CLitActor* const part : parts) {
        // One callout for each distinct number: parts numbered 1, 2, 1 give two callouts, on the
        // first two parts. The result can thus be shorter than the list passed in.
        if (!numbered.insert(part->GetBomId()).second) continue;
        const auto callout = LitMake<CLitCallout>(&m_core);
        callout->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawText>().get()).get());
        Attach(*callout, *part, side, QStringLiteral("Callout %1").arg(part->GetBomId()));
        // People read under the pointer what the number stands for.
        SetValue<CLitPropString>(*callout, u"Actor.LinkedToolTipPropertyName",
                                 QStringLiteral("Label String"));
        // A throwaway item holding just this part, made to obtain the description that the bill of
        // materials would give it.
        LitValue<CLitBOMItem> line;
        line->Add(part);
        SetValue<CLitPropString>(*callout, u"Actor.ToolTip",
                                 m_core.GetBOMManager()->GetItemDescription(&*line));
        callout->SetLinkedPropertyName(QStringLiteral("Actor.BomId"));
        callout->SetCalloutAlignment(LIT_ALIGN_BOTTOM_TOP);
        SetValue<CLitPropEnum>(*callout, u"Text.Bk", LIT_BACKGROUND_CIRCLE);
        SetValue<CLitPropColor>(*callout, u"Actor.Color", CLitColor(255, 255, 255));
        Enter(*callout);
        callouts.push_back(callout.get());
    }
    return callouts;
}

CLitActor* Notes::AddLabel(const GearMotor::Node& part, const QString& text, const sglVec3f& side,
                           const sglVec3f& offset) {
    // As the label tool makes them.
    const auto label = LitMake<CLitTextMultiplePoints>(&m_core);
    label->SetGeode(MakeAnnotationGeode(sglMake<CLitDrawTextToCofG>().get()).get());
    Attach(*label, *part->AsActor(), side, QStringLiteral("Label %1").arg(part->GetDisplayName()));
    label->SetString(text);
    label->SetPosition(offset);
    SetValue<CLitPropColor>(*label, u"Actor.Color", CLitColor(255, 250, 215));
    Enter(*label);
    return label.get();
}

std::vector<CLitActor*> Notes::AddMainDimensions(const GearMotor& motor) {
    constexpr sglVec3f AXIS{1, 0, 0};
    // Positions along x that repeat heights from Parts.cpp: the fan cover's back, the output
    // housing's front plate, the end of its boss and the shaft's end. Change both together.
    // Overall length is 97 + 153.5 = 250.5.
    constexpr float BACK = -153.5f, FLANGE = 44, SHOULDER = 65, SHAFT_END = 97;
    const auto face = [&](const GearMotor::Node& part, float x, float z = 0) {
        return Surveyor::Face(part.get(), {x, 0, z}, AXIS);
    };
    // The inner lambda copies radius and fit, because it runs after this call has returned. A
    // radius of 9.5 stands for a diameter of 19.
    const auto diameter = [](float radius, const char* fit) {
        return [=](CLitQuotationCircle& circle) {
            circle.SetRadius(radius);
            circle.SetPreSymbol(LIT_SYMBOL_DIAMETER);
            circle.SetSymbolString(LIT_SYMBOL_MIDDLE, QLatin1String(fit));
            auto& drawable = *circle.GetDrawableAs<CLitDrawQuotationCircle>();
            drawable.m_nAttachType = LIT_CIRCLE_SIMPLE;
            drawable.m_bShowConstruction = false;
        };
    };
    const auto onFaces = [](CLitQuotation& distance) {
        distance.m_radii = {LIT_ON_FACE, LIT_ON_FACE, 0};
    };
    Surveyor surveyor(m_core);
    // At z = 55 the point lies on solid metal, between the outermost air inlets, which end at 45,
    // and the cover's edge at 58.5.
    surveyor.Add<CLitQuotationBetweenPlanes>(
        "Overall length", {face(motor.m_fanCover, BACK, 55), face(motor.m_carrier, SHAFT_END)},
        {(BACK + SHAFT_END) / 2, 0, 110}, onFaces);
    surveyor.Add<CLitQuotationBetweenPlanes>(
        "Shaft end", {face(motor.m_outputHousing, SHOULDER, -24), face(motor.m_carrier, SHAFT_END)},
        {(SHOULDER + SHAFT_END) / 2, 0, -75}, onFaces);
    surveyor.Add<CLitQuotationDiameter>("Flange", {face(motor.m_outputHousing, FLANGE)},
                                        {FLANGE - 15, 25, -85}, diameter(60, ""));
    // One millimetre before the end the shaft still has its full radius of 9.5; from there the
    // chamfer narrows it to 8.7.
    surveyor.Add<CLitQuotationDiameter>("Shaft", {face(motor.m_carrier, SHAFT_END - 1)},
                                        {SHAFT_END + 45, 0, 40}, diameter(9.5f, " k6"));
    return surveyor.HideNew();
}
